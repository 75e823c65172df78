#pragma once

#include "common/dsp/ramp.h"

// What is switched while sound plays must not click.

inline void fade(float* left, float* right, float from, float to)
{
    BlockLinearInterpolator level;
    level.restart_at(from);
    level.set_target(to);
    level.multiply_2_blocks(left, right, BLOCK_QUADS);
}

// The first block of what goes into an empty delay line: it would come out with a step.
inline void fade_in(float* left, float* right)
{
    fade(left, right, 0.f, 1.f);
}

// For changes that only silence allows: the sound goes, the change is made, the sound comes back.
class SilentChange
{
public:
    BlockLinearInterpolator level; // the sound's

    void restart() // what is wanted first is made at once
    {
        level.restart();
        is_first = true;
    }

    // Once per block. Whether the wanted change is to be made now.
    bool is_time(bool wanted)
    {
        level.set_target_smoothed(wanted && !is_first ? 0.f : 1.f);
        const bool now = wanted && (is_first || level.target < 0.001f);
        is_first = false;
        return now;
    }

private:
    bool is_first = true;
};
