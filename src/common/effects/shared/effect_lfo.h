#pragma once

#include "common/dsp/ramp.h"

// A slow oscillator that runs once per control update, in the shapes of the "Waveform" parameters.
// Like every ramp, output.current and depth.current lag one update behind.
class EffectLfo
{
public:
    enum Shape
    {
        sine,
        triangle,
        sawtooth,
        noise,
        sample_and_hold,
        square
    };

    BlockLinearInterpolator output; // -1 to 1; noise and sample and hold: -1 to 0
    BlockLinearInterpolator depth;

    // rate: share of a cycle for each call. At 0 the wave stands at the phase offset.
    void process_block(int shape, float rate, float depth, float phase_offset);

    // The wave at a phase of 0 to 1, for the four shapes that have no chance in them.
    static float wave(int shape, float phase);
    // How far noise moves towards its next random value in one call.
    static float noise_share(float rate) { return rate < 0.5f ? 2.f * rate : 1.f; }
    static bool is_random(int shape) { return shape == noise || shape == sample_and_hold; }

private:
    float phase = 0.f; // standing random shapes keep their step number here
    float held_random = 0.f;
};
