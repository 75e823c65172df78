#include "platform/memory.h"

#include <windows.h>

void* platform::allocate_pages(std::size_t bytes)
{
    void* pages = ::VirtualAlloc(nullptr, bytes, MEM_RESERVE | MEM_COMMIT, PAGE_READWRITE);
    constexpr std::size_t page = 4096;
    if (pages)
        for (std::size_t i = 0; i < bytes; i += page) static_cast<volatile char*>(pages)[i] = 0;
    return pages;
}

void platform::free_pages(void* pages, std::size_t)
{
    if (pages) ::VirtualFree(pages, 0, MEM_RELEASE);
}
