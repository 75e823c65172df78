#include "platform/memory.h"

#include <sys/mman.h>

void* platform::allocate_pages(std::size_t bytes)
{
    void* pages = ::mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (pages == MAP_FAILED) return nullptr;
    ::madvise(pages, bytes, MADV_NOHUGEPAGE); // the system would clear two megabytes at the first touch
    return pages;
}

void platform::free_pages(void* pages, std::size_t bytes)
{
    if (pages) ::munmap(pages, bytes);
}
