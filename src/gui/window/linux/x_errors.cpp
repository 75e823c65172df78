#include "gui/window/linux/x_errors.h"

#include "gui/window/linux/x11.h"

static XErrorHandler handler_before = nullptr;
static std::atomic<::Display*> our_connection{nullptr};

static int handle_error(::Display* connection, XErrorEvent* error)
{
    if (connection == our_connection || !handler_before) return 0;
    return handler_before(connection, error);
}

void ignore_x_errors_of_ours(bool ignore)
{
    our_connection = ignore ? juce::XWindowSystem::getInstance()->getDisplay() : nullptr;
    // Put in once and for good: taking it out could take out another module's, or leave a ring of handlers.
    static const bool is_in = [] {
        handler_before = juce::X11Symbols::getInstance()->xSetErrorHandler(handle_error);
        return true;
    }();
    (void)is_in;
}
