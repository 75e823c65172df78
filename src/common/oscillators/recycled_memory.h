#pragma once

#include <cstddef>

// The memory of oscillators that have ended, kept for the next ones: voices start on the audio thread, and
// after the first notes they ask the system for nothing. Any thread may call these at any time.
namespace recycled_memory
{
void* take(std::size_t size); // at the start of a cache line
void give_back(void*, std::size_t size) noexcept;
void reserve(std::size_t size, int count); // so many can be taken at once
}
