#pragma once

#include "common/dsp/block_size.h"

// Carries a control value from block to block: each new target is reached one block after it was set.
// Read value once per block, or advance once per sample.
struct LinearValueRamp
{
    float value = 0.f;
    float target = 0.f;
    float delta = 0.f;             // per sample
    float step = 1.f / BLOCK_SIZE; // share of the way for each sample
    bool first_run = true;         // the first target holds at once

    void set_target(float next)
    {
        value = first_run ? next : target;
        target = next;
        first_run = false;
        delta = (target - value) * step;
    }
    void advance() { value += delta; }
    void store_block(float* out) // and advance by it
    {
        for (int i = 0; i < BLOCK_SIZE; ++i) out[i] = value + delta * float(i);
        value += delta * float(BLOCK_SIZE);
    }
};
