#include "gui/window/linux/x11.h"

#include "gui/window/event_source.h"

// A click gives our window the keyboard, so the host hears of no key: it gets those that we leave, as if they
// had been typed in the window around ours.
bool give_key_to_host(juce::ComponentPeer& peer, const juce::KeyPress& key)
{
    auto* const symbols = juce::X11Symbols::getInstance();
    ::Display* const connection = juce::XWindowSystem::getInstance()->getDisplay();
    const auto ours = ::Window(peer.getNativeHandle());
    ::Window root, parent, *children = nullptr;
    unsigned count;
    if (!symbols->xQueryTree(connection, ours, &root, &parent, &children, &count)) return false;
    if (children) symbols->xFree(children);

    // JUCE keeps only the lower half of the X server's name of a key, and marks those that aren't characters.
    const int code = key.getKeyCode();
    const bool is_character = code >= ' ' && code < 0x10000000;
    const KeySym name = is_character ? KeySym(code) : KeySym(0xff00 | (code & 0xff));
    const auto modifiers = key.getModifiers();

    XEvent event{};
    event.xkey.display = connection;
    event.xkey.window = parent;
    event.xkey.root = root;
    event.xkey.time = CurrentTime;
    event.xkey.same_screen = True;
    event.xkey.keycode = symbols->xKeysymToKeycode(connection, name);
    event.xkey.state = (modifiers.isShiftDown() ? ShiftMask : 0u) |
                       (modifiers.isCtrlDown() ? ControlMask : 0u) | (modifiers.isAltDown() ? Mod1Mask : 0u);
    constexpr int pressed = 2, released = 3; // the X library's names for these are JUCE's for other things
    for (const auto& [type, mask] : {std::pair(pressed, KeyPressMask), std::pair(released, KeyReleaseMask)}) {
        event.type = type;
        symbols->xSendEvent(connection, parent, True, mask, &event);
    }
    symbols->xFlush(connection);
    return true;
}
