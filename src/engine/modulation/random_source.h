#pragma once

#include "common/base/random.h"
#include "engine/modulation/modulation_source.h"

// Any value from low to 1, a new one with each note.
class RandomModulationSource final : public ModulationSource
{
public:
    explicit RandomModulationSource(float low) : low(low) {}
    void set_seed(std::uint32_t seed) { random.set_seed(seed); }
    void attack() override { set_output(low + (1.f - low) * random.next_01()); }

private:
    const float low;
    MinimalStandard random;
};

// Low and 1 in turns, from note to note. The first note gets low.
class AlternateModulationSource final : public ModulationSource
{
public:
    explicit AlternateModulationSource(float low) : low(low) {}
    void attack() override
    {
        set_output(is_high ? 1.f : low);
        is_high = !is_high;
    }

private:
    const float low;
    bool is_high = false;
};
