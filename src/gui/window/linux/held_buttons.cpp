// Hosts may hide a window while a mouse button is held in it. The X server tells nobody of the release then,
// and JUCE would go on dragging when the window is back.
#include "gui/window/linux/x11.h"

#include "gui/window/event_source.h"

static juce::X11Symbols::XNextEvent next_event = nullptr;

// A movement says which buttons are down. When none is, it is turned into the release that nobody has told
// of.
static int next_event_or_lost_release(::Display* connection, XEvent* event)
{
    const int result = next_event(connection, event);
    const auto held = juce::ModifierKeys::currentModifiers;
    constexpr unsigned any_button = Button1Mask | Button2Mask | Button3Mask;
    if (event->type != MotionNotify || event->xmotion.state & any_button || !held.isAnyMouseButtonDown())
        return result;
    event->type = ButtonRelease; // the same record up to the button
    event->xbutton.button = held.isLeftButtonDown() ? Button1 : held.isMiddleButtonDown() ? Button2 : Button3;
    event->xbutton.same_screen = True;
    return result;
}

void find_lost_releases()
{
    juce::XWindowSystem::getInstance(); // loads the library
    auto& present = juce::X11Symbols::getInstance()->xNextEvent;
    if (present != next_event_or_lost_release)
        next_event = std::exchange(present, next_event_or_lost_release);
}

void end_hidden_drags()
{
    if (!juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown()) return;
    const auto mouse = juce::Desktop::getInstance().getMainMouseSource();
    auto* const held = mouse.getComponentUnderMouse();
    auto* const peer = held ? held->getPeer() : nullptr;
    if (!peer) return;
    XWindowAttributes window;
    juce::X11Symbols::getInstance()->xGetWindowAttributes(juce::XWindowSystem::getInstance()->getDisplay(),
                                                          ::Window(peer->getNativeHandle()), &window);
    if (window.map_state == IsViewable) return;
    forget_mouse_buttons();
    peer->handleMouseEvent(juce::MouseInputSource::InputSourceType::mouse,
                           peer->globalToLocal(mouse.getLastMouseDownPosition()),
                           juce::ModifierKeys::currentModifiers, juce::MouseInputSource::defaultPressure,
                           juce::MouseInputSource::defaultOrientation, juce::Time::currentTimeMillis());
}
