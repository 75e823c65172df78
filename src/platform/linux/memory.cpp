/*
 * Maps private pages, filled in by MAP_POPULATE before the call returns; free_pages needs the same
 * byte count again.
 */
#include "platform/memory.h"

#include <sys/mman.h>

void* platform::allocate_pages(std::size_t bytes)
{
    void* pages =
        ::mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_POPULATE, -1, 0);
    return pages == MAP_FAILED ? nullptr : pages;
}

void platform::free_pages(void* pages, std::size_t bytes)
{
    if (pages) ::munmap(pages, bytes);
}
