/*
 * Turns a rate, a shape and a phase offset into the next targets of two ramps, output and depth,
 * once per call. The periodic shapes are read off wave at the current position, while noise and
 * sample and hold draw a new value when a cycle begins and keep it in between.
 */
#include "common/effects/shared/effect_lfo.h"

#include "common/base/random.h"
#include "common/dsp/approximations.h"

#include <algorithm>
#include <cmath>

static float fraction(float x)
{
    return x - std::floor(x);
}

// Sawtooth and square turn over 2 % of the cycle, so that what they move doesn't click.
float EffectLfo::wave(int shape, float phase)
{
    switch (shape) {
    case triangle:
        return 2.f * std::fabs(2.f * phase - 1.f) - 1.f;
    case sawtooth:
        return phase < 0.98f ? phase / 0.98f * 2.f - 1.f : 1.f - (phase - 0.98f) * 100.f;
    case square:
        return std::clamp(std::max(50.f - 100.f * phase, 100.f * phase - 99.f), -1.f, 1.f);
    default:
        return fast_sin_2pi(phase);
    }
}

void EffectLfo::process_block(int shape, float rate, float new_depth, float phase_offset)
{
    const float offset = fraction(std::fabs(phase_offset));
    float position = offset;
    bool new_cycle = false;
    if (rate > 0.f) {
        phase = fraction(phase + rate);
        position = fraction(phase + offset);
        // A position below rate has just wrapped: at a rate of 0.25, 0.1 was 0.85 one call before.
        new_cycle = position - rate <= 0.f;
    }
    else if (is_random(shape)) { // sixteen steps over the range of the offset
        const float step = std::floor(offset * 16.f);
        new_cycle = step != phase;
        // A whole number, so fraction drops it as soon as the rate rises above 0.
        phase = step;
    }

    if (is_random(shape)) {
        if (new_cycle) held_random = float(rand15()) / 32767.f - 1.f;
        const float share = shape == noise ? noise_share(rate > 0.f ? rate : position) : 1.f;
        output.set_target(output.current + share * (held_random - output.current));
    }
    else if (shape >= sine && shape <= square)
        output.set_target(wave(shape, position));
    depth.set_target(new_depth);
}
