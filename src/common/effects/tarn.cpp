/*
 * Bends the wave on one side only: what goes beyond the threshold there continues with a slope of
 * 1 / ratio. process sets the targets, then shapes the sound between the resamplers, corrects its
 * level, removes the offset and mixes it with the dry input. That input stays untouched in left
 * and right until the last step.
 */
#include "common/effects/tarn.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"

namespace tarndsp
{
// clang-format off
constinit const EffectDescription TARNEffect::description = {
    .name = "TARN",
    .parameters = {
        {threshold, "Threshold", ct_decibel_attenuation_large, {.row = 1, .value = -24.f}},
        {ratio, "Ratio", ct_compression_ratio, {.row = 1, .value = 10.f}},
        {flip, "Flip", ct_toggle_flip, {.row = 1}},
        {mix, "Mix", ct_percent, {.row = 3, .value = 1.f, .is_default = true}},
    },
    .headings = {{"Truculate", 1}, {"Output", 9}},
    .latency = [](std::span<const Parameter>, float) { return LateMix::resampling; },
};
// clang-format on

void TARNEffect::init()
{
    oversampler.reset();
    log2_threshold.restart();
    log2_slope.restart();
    flipped.restart();
    make_up.restart();
    dc_blocker.reset();
    // Bending one side only shifts the average of the wave, so this high pass has to take the
    // offset out.
    dc_blocker.coeff_highpass(omega_of_hertz(5., storage->dsamplerate_inv), 0.707);
    output.restart();
}

// The threshold applies at the lower level that signals have between the resamplers.
void TARNEffect::truculate()
{
    alignas(16) float thresholds[BLOCK_SIZE], slopes[BLOCK_SIZE], flips[BLOCK_SIZE];
    flipped.store_block(flips, BLOCK_QUADS);
    log2_threshold.store_block(thresholds, BLOCK_QUADS);
    log2_slope.store_block(slopes, BLOCK_QUADS);
    // The ramps run on logarithms and are converted here, so threshold and slope glide in equal
    // ratios.
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        fast_exp2(f4::load(thresholds + i)).store(thresholds + i);
        fast_exp2(f4::load(slopes + i)).store(slopes + i);
    }

    for (int i = 0; i < BLOCK_SIZE; ++i)
        for (float* channel : {oversampler.left, oversampler.right}) {
            float* samples = channel + i * oversampler.factor;
            const f4 x = f4::load(samples), limit = thresholds[i];
            // With a limit of 0.25, a slope of 0.1 and no flip, 0.75 becomes 0.75 - 0.9 * 0.5 =
            // 0.3 while -0.75 stays. Flipped, -0.75 becomes -0.3 and 0.75 stays. Values of flip in
            // between share the effect out over both sides.
            const f4 above = max(x - limit, 0.f), below = max(-limit - x, 0.f);
            (x + (slopes[i] - 1.f) * (above - flips[i] * (above + below))).store(samples);
        }
}

void TARNEffect::process(float* left, float* right)
{
    const float threshold_db = limit_range(value(threshold), -96.f, 0.f);
    // A ratio of 1 gives a slope of 1, which leaves the wave as it is.
    const float slope = 1.f / limit_range(value(ratio), 1.f, 20.f);
    // Decibels to powers of two, 6.02 dB for each: -24 dB becomes -3.99, a threshold of 0.063.
    log2_threshold.set_target_smoothed(threshold_db * 0.166096405f);
    log2_slope.set_target_smoothed(fast_log2(slope));
    // The factor makes up for the lower level between the resamplers. A threshold of -24 dB and a
    // ratio of 10 add 1.8 - 1 = 0.8 dB.
    make_up.set_target_smoothed(oversampler.factor * db_to_linear((slope - 1.f) * threshold_db / 12.f - 1.f));
    // Smoothed like the others, so a switch glides from one side to the other instead of clicking.
    flipped.set_target_smoothed(slot->p[flip].value.b ? 1.f : 0.f);
    output.set(limited_value(mix), latency());

    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    oversampler.up(left, right);
    truculate();
    oversampler.down(wet_left, wet_right);
    make_up.multiply_2_blocks(wet_left, wet_right, BLOCK_QUADS);
    dc_blocker.process_block(wet_left, wet_right);
    output.process(wet_left, wet_right, left, right);
}
}
