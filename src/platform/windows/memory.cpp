#include "platform/memory.h"

#include <windows.h>

void* platform::allocate_pages(std::size_t bytes)
{
    return ::VirtualAlloc(nullptr, bytes, MEM_RESERVE | MEM_COMMIT, PAGE_READWRITE);
}

void platform::free_pages(void* pages, std::size_t)
{
    if (pages) ::VirtualFree(pages, 0, MEM_RELEASE);
}
