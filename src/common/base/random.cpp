/*
 * Draws 15-bit numbers from a process-wide linear congruential sequence; a call loads the state
 * once and stores it once, however many it draws.
 */
#include "common/base/random.h"

static std::atomic<std::uint32_t> rand15_state{1};

int rand15()
{
    int number;
    rand15(&number, 1);
    return number;
}

void rand15(int* out, int count)
{
    std::uint32_t state = rand15_state.load(std::memory_order_relaxed);
    for (int i = 0; i < count; ++i) {
        state = state * 214013u + 2531011u;
        // The lowest bits repeat soonest, so higher ones are taken.
        out[i] = int(state >> 16 & 0x7fff);
    }
    rand15_state.store(state, std::memory_order_relaxed);
}

void seed_rand15(std::uint32_t seed)
{
    rand15_state.store(seed, std::memory_order_relaxed);
}

SharedRandom GlobalRandom::shared;
