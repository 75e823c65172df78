#pragma once

#include <cstddef>

namespace platform
{
// Zeroed memory in whole pages straight from the system. It costs nothing before it is touched, and then a
// page at a time: a thread that plays can get megabytes between two blocks. Null when there is none.
void* allocate_pages(std::size_t bytes);
void free_pages(void*, std::size_t bytes);
}
