// What JUCE would miss of the X server's events.
#include "gui/window/linux/x11.h"

#include "gui/window/event_source.h"

#include <juce_events/native/juce_linux_EventLoopInternal.h>

static juce::X11Symbols::XNextEvent next_event = nullptr;

// JUCE knows the X server's first five buttons. The next two are a wheel that turns sideways, and it is told
// of that wheel. Those at the thumb do what the middle one does.
static void complete_buttons(XEvent& event)
{
    constexpr unsigned wheel_left = 6, wheel_right = 7, back = 8, forward = 9;
    if (event.type != ButtonPress && event.type != ButtonRelease) return;
    auto& button = event.xbutton;
    if (button.button == back || button.button == forward) button.button = Button2;
    if (event.type == ButtonRelease || (button.button != wheel_left && button.button != wheel_right)) return;

    const juce::MouseWheelDetails wheel{(button.button == wheel_left ? 50.f : -50.f) / 256.f, 0.f, false,
                                        false, false};
    const juce::Point at(float(button.x), float(button.y));
    juce::MessageManager::callAsync([wheel, at, window = button.window] {
        for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
            if (auto* peer = juce::ComponentPeer::getPeer(i); ::Window(peer->getNativeHandle()) == window) {
                peer->handleMouseWheel(juce::MouseInputSource::InputSourceType::mouse,
                                       at / float(peer->getPlatformScaleFactor()),
                                       juce::Time::currentTimeMillis(), wheel);
                return;
            }
    });
}

// Hosts may hide a window while a mouse button is held in it. The X server tells nobody of the release then,
// and JUCE would go on dragging when the window is back. But a movement says which buttons are down: when
// none is, it is turned into that release.
static int next_complete_event(::Display* connection, XEvent* event)
{
    const int result = next_event(connection, event);
    complete_buttons(*event);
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
    if (present != next_complete_event) next_event = std::exchange(present, next_complete_event);
}

// Events that the X library has read ahead, while it waited for an answer, don't make its descriptor
// readable.
void handle_late_events()
{
    if (auto* const connection = juce::XWindowSystem::getInstance()->getDisplay())
        juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd(ConnectionNumber(connection));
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
