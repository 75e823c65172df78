#include "common/base/random.h"

static std::atomic<std::uint32_t> rand15_state{1};

int rand15()
{
    const std::uint32_t next = rand15_state.load(std::memory_order_relaxed) * 214013u + 2531011u;
    rand15_state.store(next, std::memory_order_relaxed);
    return int(next >> 16 & 0x7fff);
}

void seed_rand15(std::uint32_t seed)
{
    rand15_state.store(seed, std::memory_order_relaxed);
}

SharedRandom GlobalRandom::shared;
