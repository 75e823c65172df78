#include "platform/console.h"

#include <windows.h>

#include <cstdio>

void platform::open_console()
{
    if (::AllocConsole()) (void)!std::freopen("CONOUT$", "w", stdout);
}

// Whoever goes on writing needs a stream that is open.
void platform::close_console()
{
    (void)!std::freopen("NUL", "w", stdout);
    ::FreeConsole();
}
