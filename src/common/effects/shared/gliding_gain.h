#pragma once

#include "common/dsp/ramp.h"

// A gain that comes a quarter of the way nearer to its value in each block. The first value holds at once.
class GlidingGain : public BlockLinearInterpolator
{
public:
    GlidingGain() : BlockLinearInterpolator(BLOCK_SIZE) {}
    void restart() { is_first = true; }
    void restart_silent() // fades in
    {
        set_both(0.f);
        is_first = false;
    }
    void follow(float value) // once per block
    {
        if (is_first) set_both(value);
        set_target_smoothed(value);
        is_first = false;
    }

private:
    bool is_first = true;
};
