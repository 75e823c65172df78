#pragma once

#include <cstddef>

namespace platform
{
// Zeroed memory in whole pages straight from the system. They are all there at once, which takes a while: a
// thread that plays would otherwise wait for each of them at its first touch. Null when there is none.
void* allocate_pages(std::size_t bytes);
void free_pages(void*, std::size_t bytes);
}
