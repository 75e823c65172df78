#pragma once

#include "common/base/random.h"
#include "common/storage/storage.h"

// For tests that listen: chance goes the same way in every run.
inline void seed_everything(std::uint32_t seed = 1)
{
    seed_rand15(seed);
    GlobalRandom::seed(seed);
}
inline void seed_everything(OvrinStorage& storage, std::uint32_t seed = 1)
{
    seed_everything(seed);
    storage.rand_engine.set_seed(seed);
    storage.engine_random.seed(33); // as in a new instance
}
