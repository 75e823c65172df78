/*
 * Replaces the global operators new and delete, so that calls of them add to a counter of the
 * calling thread. The forms defined here forward to aligned new or to plain delete, where the
 * counting is done, so one call counts once.
 */
#include "memory_calls.h"

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <new>

thread_local int memory_calls = 0;

// The block that malloc gave lies around the aligned memory, with its own address just before that.
void* operator new(std::size_t size, std::align_val_t alignment)
{
    ++memory_calls;
    const auto unit = std::size_t(alignment);
    void* block = std::malloc(size + unit + sizeof(void*));
    if (!block) throw std::bad_alloc();
    // With a unit of 16 and 8-byte pointers, a block at 1008 gives (1008 + 8 + 15) / 16 * 16 =
    // 1024. The block's address then lies at 1016, still inside the block.
    void** memory =
        reinterpret_cast<void**>((std::uintptr_t(block) + sizeof(void*) + unit - 1) / unit * unit);
    memory[-1] = block;
    return memory;
}

void* operator new(std::size_t size)
{
    return operator new(size, std::align_val_t(alignof(std::max_align_t)));
}

void* operator new(std::size_t size, const std::nothrow_t&) noexcept // sanitizers bring one of their own
{
    return operator new(size);
}

void operator delete(void* memory) noexcept
{
    // Deleting null counts too, though nothing is freed.
    ++memory_calls;
    if (memory) std::free(static_cast<void**>(memory)[-1]);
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
