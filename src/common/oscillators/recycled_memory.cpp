#include "common/oscillators/recycled_memory.h"

#include <atomic>
#include <cstring>
#include <new>

namespace
{
constexpr std::align_val_t cache_line{64};

struct Block
{
    Block* next;
};

// The free blocks of one size. Whoever wants one takes the whole list for a moment and puts the rest back:
// so no other thread can follow a pointer into a block that is in use again.
class FreeBlocks
{
public:
    std::atomic<std::size_t> size{0}; // 0 as long as nobody needed this list
    std::atomic<int> count{0};

    ~FreeBlocks()
    {
        while (void* block = take()) ::operator delete(block, cache_line);
    }

    void* take()
    {
        Block* first = take_all();
        for (int patience = 1000; !first && count > 0 && patience > 0; --patience) first = take_all();
        if (!first) return nullptr;
        --count;
        if (Block* const rest = first->next) {
            Block* nothing = nullptr;
            if (!list.compare_exchange_strong(nothing, rest)) {
                Block* last = rest;
                while (last->next) last = last->next;
                put(rest, last);
            }
        }
        return first;
    }

    void give_back(void* memory)
    {
        Block* const block = new (memory) Block{nullptr};
        put(block, block);
        ++count;
    }

private:
    Block* take_all() { return list.exchange(nullptr); }
    void put(Block* first, Block* last)
    {
        last->next = list;
        while (!list.compare_exchange_weak(last->next, first)) {
        }
    }

    std::atomic<Block*> list{nullptr};
};

// One for each type of oscillator, as far as their sizes differ.
FreeBlocks lists[16];

FreeBlocks* blocks_of(std::size_t size)
{
    for (FreeBlocks& blocks : lists) {
        std::size_t found = 0;
        if (blocks.size == size || blocks.size.compare_exchange_strong(found, size) || found == size)
            return &blocks;
    }
    return nullptr;
}
}

void* recycled_memory::take(std::size_t size)
{
    FreeBlocks* const blocks = blocks_of(size);
    void* const memory = blocks ? blocks->take() : nullptr;
    return memory ? memory : ::operator new(size, cache_line);
}

void recycled_memory::give_back(void* memory, std::size_t size) noexcept
{
    if (FreeBlocks* const blocks = blocks_of(size))
        blocks->give_back(memory);
    else
        ::operator delete(memory, cache_line);
}

void recycled_memory::reserve(std::size_t size, int count)
{
    FreeBlocks* const blocks = blocks_of(size);
    while (blocks && blocks->count < count) {
        void* const memory = ::operator new(size, cache_line);
        std::memset(memory, 0, size); // the system hands out its pages now, not during the first note
        blocks->give_back(memory);
    }
}
