#pragma once

#include "common/base/random.h"
#include "common/patch/sound_context.h"

// For tests that listen: chance goes the same way in every run.
inline void seed_everything(std::uint32_t seed = 1)
{
    seed_rand15(seed);
    GlobalRandom::seed(seed);
}
inline void seed_everything(SoundContext& context, std::uint32_t seed = 1)
{
    seed_everything(seed);
    context.rand_engine.set_seed(seed);
    context.engine_random.seed(33); // as in a new instance
}
