/*
 * Gives JUCE a screen, a pointer and a window without any X server, so that its own mouse handling
 * can be driven by direct calls. A peer that accepts everything takes the place of the system
 * window, and a few functions of the X library are replaced by ones that answer from a single
 * pointer position. The window sets that position before it sends an event, so whatever JUCE asks
 * during the event agrees with it.
 */
#include "gui/window/linux/x11.h" // before whatever includes JUCE

#include "toolkit_window.h"

// Shared by all windows. It is outside any class because the replaced functions are plain function
// pointers and can't capture anything.
static juce::Point<float> pointer;

namespace
{
// Says yes to everything.
class Peer final : public juce::ComponentPeer
{
public:
    using ComponentPeer::ComponentPeer;
    using ComponentPeer::globalToLocal;
    using ComponentPeer::localToGlobal;
    void* getNativeHandle() const override { return const_cast<Peer*>(this); }
    juce::Rectangle<int> getBounds() const override { return component.getLocalBounds(); }
    // Window and screen have the same origin: 30, 40 in the window is 30, 40 on the screen, and
    // all windows lie on top of each other.
    juce::Point<float> localToGlobal(juce::Point<float> at) override { return at; }
    juce::Point<float> globalToLocal(juce::Point<float> at) override { return at; }
    bool contains(juce::Point<int> at, bool) const override
    {
        return component.getLocalBounds().contains(at);
    }
    bool isMinimised() const override { return false; }
    bool isFullScreen() const override { return false; }
    // JUCE gives a control the keyboard only in a window that has the focus.
    bool isFocused() const override { return true; }
    OptionalBorderSize getFrameSizeIfPresent() const override { return {}; }
    juce::BorderSize<int> getFrameSize() const override { return {}; }
    juce::StringArray getAvailableRenderingEngines() override { return {}; }
    void setVisible(bool) override {}
    void setTitle(const juce::String&) override {}
    void setBounds(const juce::Rectangle<int>&, bool) override {}
    void setMinimised(bool) override {}
    void setFullScreen(bool) override {}
    void setIcon(const juce::Image&) override {}
    void setAlpha(float) override {}
    bool setAlwaysOnTop(bool) override { return true; }
    void toFront(bool) override {}
    void toBehind(ComponentPeer*) override {}
    void grabFocus() override {}
    void repaint(const juce::Rectangle<int>&) override {}
    void performAnyPendingRepaintsNow() override {}
    void textInputRequired(juce::Point<int>, juce::TextInputTarget&) override {}
};
}

// What JUCE asks of the X library, which has no server here.
static void make_screen()
{
    juce::Displays::Display screen;
    screen.isMain = true;
    screen.totalArea = screen.userArea = {0, 0, 1920, 1080};
    // JUCE hands its displays out as const, and finds none by itself without a server.
    const_cast<juce::Displays&>(juce::Desktop::getInstance().getDisplays()).displays.add(screen);

    // Must come before the replacements, which loading would overwrite.
    juce::XWindowSystem::getInstance(); // loads the library
    auto& x = *juce::X11Symbols::getInstance();
    x.xDefaultScreen = [](::Display*) { return 0; };
    x.xRootWindow = [](::Display*, int) { return ::Window(); };
    x.xDefineCursor = [](::Display*, ::Window, Cursor) { return 0; };
    // Fills in the position alone, cut to whole pixels: 10.7 becomes 10.
    x.xQueryPointer = [](::Display*, ::Window, ::Window*, ::Window*, int* left, int* top, int*, int*,
                         unsigned*) {
        *left = int(pointer.x);
        *top = int(pointer.y);
        return True;
    };
    // Moves the same pointer, so that the next query finds it where JUCE has put it.
    x.xWarpPointer = [](::Display*, ::Window, ::Window, int, int, unsigned, unsigned, int left, int top) {
        pointer = {float(left), float(top)};
    };
    x.xGetWindowAttributes = [](::Display*, ::Window, XWindowAttributes* window) {
        window->map_state = IsViewable;
        return 1;
    };
    // Zero means failure, so the caller must not read the results, which are left unset.
    x.xQueryTree = [](::Display*, ::Window, ::Window*, ::Window*, ::Window**, unsigned*) { return 0; };
}

ToolkitWindow::ToolkitWindow(std::unique_ptr<juce::Component> shown) : content(std::move(shown))
{
    // Runs once per process, for the first window, and before addToDesktop needs a screen.
    [[maybe_unused]] static const bool has_screen = (make_screen(), true);
    setOpaque(true);
    setSize(content->getWidth(), content->getHeight());
    addAndMakeVisible(*content);
    setVisible(true);
    // Calls createNewPeer. Before this there is no peer for point() and turn_wheel() to send to.
    addToDesktop(0);
}

ToolkitWindow::~ToolkitWindow()
{
    // The modifiers are global: a window closed during a drag would leave its button down for the
    // next one.
    juce::ModifierKeys::currentModifiers = {}; // as our windows do
}

juce::ComponentPeer* ToolkitWindow::createNewPeer(int style, void*)
{
    // JUCE owns the peer from here on and deletes it when the window leaves the desktop.
    return new Peer(*this, style);
}

constexpr auto mouse = juce::MouseInputSource::InputSourceType::mouse;

void ToolkitWindow::point(juce::Point<float> at, juce::ModifierKeys held)
{
    pointer = at;
    // JUCE tells what happened from the change in buttons: none, then left is a press, left again
    // elsewhere a drag, and none again a release.
    juce::ModifierKeys::currentModifiers = held;
    getPeer()->handleMouseEvent(mouse, at, held, juce::MouseInputSource::defaultPressure,
                                juce::MouseInputSource::defaultOrientation, juce::Time::currentTimeMillis());
}

void ToolkitWindow::turn_wheel(juce::Point<float> at, float distance)
{
    pointer = at;
    getPeer()->handleMouseWheel(mouse, at, juce::Time::currentTimeMillis(),
                                {0.f, distance, false, false, false});
}
