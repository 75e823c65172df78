#include "gui/window/view.h"

#include "gui/window/event_source.h"
#include "gui/window/look.h"
#include "gui/window/window_zoom.h"
#include "pluginterfaces/base/smartpointer.h"
#include "pluginterfaces/gui/iplugview.h"
#include "pluginterfaces/gui/iplugviewcontentscalesupport.h"

#include <atomic>
#include <cmath>
#include <cstring>

using namespace Steinberg;

namespace
{
struct JuceLife
{
    juce::ScopedJuceInitialiser_GUI juce;
    Look look;
};
JuceLife* juce_life = nullptr; // hosts that end without a word to the module leave it as it is
int open_windows = 0;

// Some hosts close the module when the process ends, after what is static in it has gone.
const struct EndOfProcess
{
    ~EndOfProcess() { juce_life = nullptr; }
} end_of_process;
}

static void begin_windows()
{
    if (!juce_life) {
        juce_life = new JuceLife;
        EventSource::begin();
    }
    juce::MessageManager::getInstance()->setCurrentThreadAsMessageThread();
}

void end_windows()
{
    if (!juce_life || open_windows > 0) return;
    EventSource::end();
    delete std::exchange(juce_life, nullptr);
}

namespace
{
// Fills the host's window, and shows the content at its zoom.
class Window final : public juce::Component, private juce::ComponentPeer::ScaleFactorListener
{
public:
    Window(WindowContent& content, juce::Point<int> size, void* parent) : content(content)
    {
        ++open_windows;
        setOpaque(true);
        addAndMakeVisible(content);
        addToDesktop(0, parent);
        getPeer()->addScaleFactorListener(this);
        setPixels(size);
        setVisible(true);
    }
    ~Window() override
    {
        getPeer()->removeScaleFactorListener(this);
        forget_mouse_buttons();
        --open_windows;
    }

    void setPixels(juce::Point<int> new_size)
    {
        pixels = new_size;
        const auto covering = [scale = pixelScale()](int length) {
            return int(std::ceil(float(length) / scale));
        };
        setSize(covering(pixels.x), covering(pixels.y)); // the host's window cuts off what is too much
        getPeer()->updateBounds();
        showContent();
    }
    juce::Point<int> sizeInPixels() const { return pixels; }
    void showContent() { content.setTransform(juce::AffineTransform::scale(content.zoom() / pixelScale())); }

    void paint(juce::Graphics& graphics) override { graphics.fillAll(juce::Colours::black); }
    bool keyPressed(const juce::KeyPress& key) override
    {
        // Without a focused component in it, the content hasn't seen the key yet.
        if (!content.hasKeyboardFocus(true) && content.keyPressed(key)) return true;
        return give_key_to_host(*getPeer(), key);
    }

private:
    // Hosts count in pixels; JUCE enlarges them on some screens.
    float pixelScale() const { return float(getPeer()->getPlatformScaleFactor()); }
    void nativeScaleFactorChanged(double) override { setPixels(pixels); }

    WindowContent& content;
    juce::Point<int> pixels;
};

class View final : public IPlugView,
                   public IPlugViewContentScaleSupport,
                   private juce::AsyncUpdater,
                   private juce::Timer
{
public:
    explicit View(ContentMaker maker) : makeContent(std::move(maker)) {}
    virtual ~View()
    {
        removed();
        closeContent();
    }

    tresult PLUGIN_API queryInterface(const TUID _iid, void** obj) override
    {
        QUERY_INTERFACE(_iid, obj, FUnknown::iid, IPlugView)
        QUERY_INTERFACE(_iid, obj, IPlugView::iid, IPlugView)
        QUERY_INTERFACE(_iid, obj, IPlugViewContentScaleSupport::iid, IPlugViewContentScaleSupport)
        *obj = nullptr;
        return kNoInterface;
    }
    uint32 PLUGIN_API addRef() override { return ++references; }
    uint32 PLUGIN_API release() override
    {
        const uint32 left = --references;
        if (left == 0) delete this;
        return left;
    }

    tresult PLUGIN_API isPlatformTypeSupported(FIDString type) override
    {
#if SMTG_OS_WINDOWS
        const char* const ours = kPlatformTypeHWND;
#else
        const char* const ours = kPlatformTypeX11EmbedWindowID;
#endif
        return type && std::strcmp(type, ours) == 0 ? kResultTrue : kResultFalse;
    }

    tresult PLUGIN_API attached(void* parent, FIDString type) override
    {
        if (!parent || window || isPlatformTypeSupported(type) != kResultTrue) return kInvalidArgument;
        begin_windows();
        events = EventSource::open(frame);
        if (!events) return kResultFalse;
        hostWindow = parent;
        window = std::make_unique<Window>(openContent(), size(), parent);
        followScreen();
        isNew = true;
        startTimer(rest_time);
        return kResultOk;
    }

    tresult PLUGIN_API removed() override
    {
        if (!window) return kResultOk;
        stopTimer();
        window.reset();
        events.reset();
        hostWindow = nullptr;
        closeContent();
        return kResultOk;
    }

    tresult PLUGIN_API getSize(ViewRect* rectangle) override
    {
        if (!rectangle) return kInvalidArgument;
        *rectangle = ViewRect(0, 0, size().x, size().y);
        return kResultOk;
    }

    tresult PLUGIN_API canResize() override
    {
        return isFixed ? kResultFalse : kResultTrue;
    }
    tresult PLUGIN_API checkSizeConstraint(ViewRect* proposed) override
    {
        if (!proposed) return kInvalidArgument;
        int width = proposed->getWidth(), height = proposed->getHeight();
        if (!openContent().constrainWindow(width, height)) return kResultFalse;
        if (size() == juce::Point(proposed->getWidth(), proposed->getHeight()))
            return kResultTrue; // as large as we asked for: rounded down
        proposed->right = proposed->left + width;
        proposed->bottom = proposed->top + height;
        return kResultTrue;
    }

    tresult PLUGIN_API onSize(ViewRect* given) override
    {
        if (!given) return kInvalidArgument;
        if (isFixed) return kResultOk; // the host keeps its window
        hostHasResized = true;
        const juce::Point<int> new_size(given->getWidth(), given->getHeight());
        if (new_size != size()) openContent().windowResized(new_size.x, new_size.y);
        if (!window) return kResultOk;
        window->setPixels(new_size);
        const auto room = new_size - size();
        hasStrip = float(std::max(room.x, room.y)) > scale && new_size != keptByHost;
        startTimer(rest_time);
        return kResultOk;
    }

    // Keys and the wheel reach the window itself.
    tresult PLUGIN_API onWheel(float) override
    {
        return kResultFalse;
    }
    tresult PLUGIN_API onKeyDown(char16, int16, int16) override
    {
        return kResultFalse;
    }
    tresult PLUGIN_API onKeyUp(char16, int16, int16) override
    {
        return kResultFalse;
    }
    tresult PLUGIN_API onFocus(TBool) override
    {
        return kResultOk;
    }
    tresult PLUGIN_API setContentScaleFactor(ScaleFactor factor) override
    {
        toldScale = factor;
        followScreen();
        return kResultOk;
    }

    tresult PLUGIN_API setFrame(IPlugFrame* new_frame) override
    {
        frame = new_frame;
        return kResultOk;
    }

private:
    WindowContent& openContent()
    {
        if (!content) {
            begin_windows();
            content = makeContent();
            content->followZoom = [this](bool resize_window) {
                if (!window) return;
                window->showContent();
                if (resize_window) triggerAsyncUpdate(); // the host may answer with calls of its own
            };
            if (scale != 1.f) content->screenScaled(scale);
        }
        return *content;
    }
    void closeContent() // last: it tells the host, which may let go of this view
    {
        cancelPendingUpdate();
        content.reset();
    }

    void followScreen()
    {
        const float now = scale_on_screen(hostWindow, toldScale);
        if (std::exchange(scale, now) != now && content) content->screenScaled(now);
    }

    juce::Point<int> size() // of the content
    {
        const auto& shown = openContent();
        return {int(float(shown.getWidth()) * shown.zoom()), int(float(shown.getHeight()) * shown.zoom())};
    }

    // Not every host tells that the window has come to another screen, or asks which sizes fit. Where the
    // user's drag has left an empty strip, it is asked to close it when the mouse has let go, once: some
    // windows can't have another size.
    void timerCallback() override
    {
        followScreen();
        if (std::exchange(isNew, false)) return allowSmallerWindow();
        if (!hasStrip || juce::ModifierKeys::getCurrentModifiersRealtime().isAnyMouseButtonDown()) return;
        hasStrip = false;
        keptByHost = window->sizeInPixels();
        handleAsyncUpdate();
    }

    // Ardour makes no window smaller than it was opened, unless it has heard of a smaller one that can't be
    // resized.
    void allowSmallerWindow()
    {
        const auto smallest = content->smallestWindow();
        if (!frame || smallest.isOrigin()) return;
        const IPtr<View> alive(this); // whatever the host does meanwhile
        ViewRect wanted(0, 0, smallest.x, smallest.y);
        isFixed = true;
        frame->resizeView(this, &wanted);
        isFixed = false;
    }

    void handleAsyncUpdate() override
    {
        if (!window || !frame) return;
        const IPtr<View> alive(this); // whatever the host does meanwhile
        ViewRect wanted(0, 0, size().x, size().y);
        hostHasResized = false;
        const bool agreed = frame->resizeView(this, &wanted) == kResultTrue;
        if (!window || hostHasResized) return;
        if (agreed) // not every host says so again
            window->setPixels({wanted.getWidth(), wanted.getHeight()});
        else // then it has to fit into the window that there is
            content->windowResized(window->sizeInPixels().x, window->sizeInPixels().y);
    }

    const ContentMaker makeContent;
    std::atomic<uint32> references{1};
    IPtr<IPlugFrame> frame;
    std::unique_ptr<EventSource> events;
    std::unique_ptr<WindowContent> content;
    std::unique_ptr<Window> window;
    void* hostWindow = nullptr;           // around ours
    float scale = 1.f;                    // of the screen
    float toldScale = 0.f;                // by the host; 0: nothing yet
    bool hostHasResized = false;          // since it was last asked to
    bool isNew = false;                   // the window
    bool isFixed = false;                 // as the host is told
    bool hasStrip = false;                // that the content leaves empty
    static constexpr int rest_time = 300; // ms, after which a drag of the window's corner has ended
    juce::Point<int> keptByHost;
};
}

IPlugView* create_view(ContentMaker maker)
{
    return new View(std::move(maker));
}
