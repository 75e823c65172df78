#pragma once

#include "common/base/random.h"

#include <cmath>

// One step of coloured noise. colour: -1 dark, 0 white, 1 bright. draw() gives a uniform value in -1..1.
template <class Draw>
float correlated_noise_step_fn(float& out_stage, float& first_stage, float colour, Draw&& draw)
{
    float b = 0.8f * std::fabs(colour);
    b = 2.f * b - b * b;
    const float k = colour > 0.f ? b : -b;
    first_stage = (1.f - b) * draw() - k * first_stage;
    out_stage = (1.f - b) * first_stage - k * out_stage;
    return out_stage / std::sqrt(1.f - b);
}

// One step of the slow random walk that drifts an oscillator's pitch, by a number of 15 bits.
inline float drift_noise_step(float& walk, int chance)
{
    walk = walk * 0.99999f + (float(chance) * (2.f / 32767.f) - 1.f) * 0.00001f;
    return walk * 316.22776602f; // 1 / sqrt (0.00001)
}

// The walk of one unison voice; last times the drift amount is its detuning in semitones.
struct DriftNoise
{
    float last = 0.f;
    float state = 0.f;

    void start(bool anywhere)
    {
        last = 0.f;
        state = anywhere ? float(rand15()) / 32767.f * 0.0005f : 0.f;
    }
    float step() { return step(rand15()); }
    float step(int chance) { return last = drift_noise_step(state, chance); }
};
