#include "common/oscillators/oscillator.h"

#include "common/oscillators/recycled_memory.h"

void* Oscillator::operator new(std::size_t size)
{
    return recycled_memory::take(size);
}

void Oscillator::operator delete(void* memory, std::size_t size) noexcept
{
    recycled_memory::give_back(memory, size);
}
