/*
 * Replaces the global operators new and delete, so that each call raises the count of the thread
 * that makes it.
 */
#include "memory_calls.h"

#include <cstdlib>
#include <new>

thread_local int memory_calls = 0;

void* operator new(std::size_t size)
{
    ++memory_calls;
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}

void operator delete(void* memory) noexcept
{
    ++memory_calls;
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept
{
    operator delete(memory);
}
