/*
 * Tilts the spectrum with one first-order shelf per channel. Each block smooths the control, turns
 * it into a bass and a treble gain and designs a filter for them, then glides the coefficients
 * there sample by sample.
 */
#include "common/effects/tape/tone.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_size.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace tarndsp
{
void ShelfFilter::set_coefs(float low_gain, float high_gain, float corner)
{
    // Dividing the corner by this ratio puts the geometric mean of the two gains at the corner
    // frequency. Both gains have to be above zero.
    const float ratio = std::sqrt(high_gain / low_gain);
    const float c = corner / ratio, d = high_gain * c, scale = 1.f / (1.f + c);
    b0 = (low_gain + d) * scale;
    b1 = (low_gain - d) * scale;
    a1 = (1.f - c) * scale;
}

void TapeToneControl::prepare(double samplerate)
{
    amount.restart();
    // Depends on the rate alone, so the tangent is worked out only here: about 19.1 at 48 kHz.
    corner = float(1. / std::tan(std::numbers::pi * 800. / samplerate));
    state[0] = state[1] = 0.f;
    is_first_block = true;
}

// Up to 18 dB more on one side, 9 dB less on the other.
void TapeToneControl::process(float* left, float* right, float wanted)
{
    constexpr float octaves = 2.98973528f; // 18 dB
    const float tone = amount.next(wanted);
    // A tone of 0.5 gives -0.25 and 0.5, which is 4.5 dB less bass and 9 dB more treble.
    const float bass = std::max(-tone, -0.5f * tone), treble = std::max(tone, 0.5f * tone);

    ShelfFilter next;
    next.set_coefs(fast_exp2(octaves * bass), fast_exp2(octaves * treble), corner);
    if (is_first_block) filter = next;
    is_first_block = false;

    const float share = 1.f / BLOCK_SIZE;
    const float step_b0 = (next.b0 - filter.b0) * share, step_b1 = (next.b1 - filter.b1) * share,
                step_a1 = (next.a1 - filter.a1) * share;
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        filter.b0 += step_b0;
        filter.b1 += step_b1;
        filter.a1 += step_a1;
        // Kept because the state needs the input after the output has replaced it.
        const float l = left[i], r = right[i];
        left[i] = filter.b0 * l + state[0];
        right[i] = filter.b0 * r + state[1];
        state[0] = filter.b1 * l - filter.a1 * left[i];
        state[1] = filter.b1 * r - filter.a1 * right[i];
    }
    // Takes the exact values, so rounding in the steps doesn't build up.
    filter = next;
}
}
