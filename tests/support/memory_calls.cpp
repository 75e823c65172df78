#include "memory_calls.h"

#include <cstddef>
#include <cstdlib>
#include <new>

thread_local int memory_calls = 0;

void* operator new(std::size_t size, std::align_val_t alignment)
{
    ++memory_calls;
    const auto unit = std::size_t(alignment);
    if (void* memory = std::aligned_alloc(unit, (size + unit - 1) / unit * unit)) return memory;
    throw std::bad_alloc();
}

void* operator new(std::size_t size)
{
    return operator new(size, std::align_val_t(alignof(std::max_align_t)));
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

void operator delete(void* memory, std::align_val_t) noexcept
{
    operator delete(memory);
}

void operator delete(void* memory, std::size_t, std::align_val_t) noexcept
{
    operator delete(memory);
}
