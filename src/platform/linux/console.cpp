#include "platform/console.h"

// The standard output is there, in the terminal that the host was started from.
void platform::open_console() {}
void platform::close_console() {}
