#pragma once

// A window for the standard output, on systems where programs with windows have none.
namespace platform
{
void open_console();
void close_console();
}
