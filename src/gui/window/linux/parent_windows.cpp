#include "gui/window/linux/x11.h" // before whatever includes JUCE

#include "gui/window/event_source.h"

static XErrorHandler handler_before = nullptr;

// The X library ends the whole process at any error. All errors but those of JUCE's connection go where they
// went before.
static int handle_error(::Display* connection, XErrorEvent* error)
{
    const auto* ours = juce::XWindowSystem::getInstanceWithoutCreating();
    const bool is_ours = ours && ours->getDisplay() == connection;
    return is_ours || !handler_before ? 0 : handler_before(connection, error);
}

void outlive_parent_windows()
{
    juce::XWindowSystem::getInstance(); // loads the library
    // Put in once and for good: taking it out could take out another module's, or leave a ring of handlers.
    static const bool is_in = [] {
        handler_before = juce::X11Symbols::getInstance()->xSetErrorHandler(handle_error);
        return true;
    }();
    (void)is_in;
}
