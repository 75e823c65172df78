/*
 * Distorts a block at four times the sample rate: each input sample goes four times through a high
 * cut, a waveshaper and a second high cut, and the result can be fed back to the next round.
 * process sets up the filters and ramps, equalises, applies the drive, lets shape pick the loop
 * for the model, and then brings the rate back down in two halvings. The cuts, the last output and
 * the ramps carry over between blocks. Feedback joins after the drive, so the drive doesn't
 * multiply it.
 */
#include "common/effects/distortion.h"

#include "common/dsp/approximations.h"
#include "common/dsp/tables.h"
#include "common/effects/shared/table_shaper.h"
#include "common/filters/quad_filter.h"

#include <algorithm>
#include <cmath>

// clang-format off
constinit const EffectDescription DistortionEffect::description = {
    .name = "distortion",
    .parameters = {
        {pre_gain, "Gain", ct_decibel_extendable, {.row = 1, .value = 0.f}},
        {pre_frequency, "Frequency", ct_frequency_audible, {.row = 1, .value = 0.f}},
        {pre_bandwidth, "Bandwidth", ct_bandwidth_octaves, {.row = 1, .value = 2.f}},
        {pre_high_cut, "High Cut", ct_frequency_audible_deactivatable, {.row = 1, .value = at_maximum, .activity = Activity::on}},
        {drive, "Drive", ct_decibel_narrow_extend_five, {.row = 5}},
        {feedback, "Feedback", ct_percent_bipolar, {.row = 5}},
        {post_gain, "Gain", ct_decibel_extendable, {.row = 7, .value = 0.f}},
        {post_frequency, "Frequency", ct_frequency_audible, {.row = 7, .value = 0.f}},
        {post_bandwidth, "Bandwidth", ct_bandwidth_octaves, {.row = 7, .value = 2.f}},
        {post_high_cut, "High Cut", ct_frequency_audible_deactivatable, {.row = 7, .value = at_maximum, .activity = Activity::on}},
        {output_gain, "Gain", ct_decibel_narrow, {.row = 9, .value = 0.f}},
        {model, "Model", ct_waveshaper_model, {.row = -11, .value = 0.f}},
    },
    .upgrades = {
        {11, model, ParameterUpgrade::set_value, 0.f},
        {11, pre_gain, ParameterUpgrade::set_extended, 0.f},
        {11, post_gain, ParameterUpgrade::set_extended, 0.f},
        {15, pre_high_cut, ParameterUpgrade::set_active, 1.f},
        {15, post_high_cut, ParameterUpgrade::set_active, 1.f},
    },
    .headings = {{"Pre-EQ", 1}, {"Distortion", 11}, {"Post-EQ", 19}, {"Output", 29}},
};
// clang-format on

void DistortionEffect::init()
{
    pre_band.restart();
    post_band.restart();
    pre_cut = post_cut = {};
    drive_ramp.restart();
    output_ramp.restart();
    feedback_ramp.restart();
    model_change.restart();
    last_output = 0.;
    dc_blocker.reset();
    // Set only here, from the sample rate of the moment, so a new rate needs another init.
    dc_blocker.coeff_highpass(omega_of_hertz(5., storage->dsamplerate_inv), 0.707);
    first_decimator.reset();
    second_decimator.reset();
}

void DistortionEffect::process(float* left, float* right)
{
    // The cuts run inside the oversampled loop, so they get its rate; the bands run outside it.
    const double rate_inv = storage->dsamplerate_inv / oversampling;
    pre_cut.set(is_on(pre_high_cut), hertz(pre_high_cut), rate_inv);
    post_cut.set(is_on(post_high_cut), hertz(post_high_cut), rate_inv);
    set_band(pre_band, pre_gain, pre_frequency, pre_bandwidth);
    set_band(post_band, post_gain, post_frequency, post_bandwidth);
    drive_ramp.set_target_smoothed(db_to_linear(extended_value(drive)));
    output_ramp.set_target_smoothed(db_to_linear(value(output_gain)));
    feedback_ramp.set_target_smoothed(value(feedback));

    pre_band.process(left, right);
    drive_ramp.multiply_2_blocks(left, right, BLOCK_QUADS);
    alignas(16) OversampledBlock shaped_left, shaped_right;
    // Until is_time agrees, the old model goes on shaping. The level that belongs to the change is
    // applied after the downsampling.
    if (model_change.is_time(int_value(model) != present_model)) present_model = int_value(model);
    shape(left, right, shaped_left, shaped_right);
    first_decimator.downsample_block(shaped_left, shaped_right, 4 * BLOCK_SIZE);
    second_decimator.downsample_block(shaped_left, shaped_right, 2 * BLOCK_SIZE);
    output_ramp.multiply_2_blocks_to(shaped_left, shaped_right, left, right, BLOCK_QUADS);
    model_change.level.multiply_2_blocks(left, right, BLOCK_QUADS);
    dc_blocker.process_block(left, right);
    post_band.process(left, right);
}

float DistortionEffect::extended_value(int parameter) const
{
    return slot->p[parameter].apply_extended_range(value(parameter));
}

void DistortionEffect::set_band(PeakBand& band, int gain, int frequency, int bandwidth)
{
    band.set(hertz(frequency), value(bandwidth), extended_value(gain), storage->dsamplerate_inv);
}

// ---- High cuts

// Switched off, the cut rises out of hearing.
void DistortionEffect::HighCut::set(bool is_on, float hertz, double rate_inv)
{
    // The glide is in octaves, so it treats 1 to 2 kHz like 4 to 8 kHz. Within 0.002 of an octave
    // it snaps to the target; without that it could go on creeping, with new coefficients in each
    // block, and a cut that is off might not get to the setting that passes all.
    const float wanted = fast_log2(is_on ? hertz : 60000.f), glided = octave.next(wanted);
    const float next = std::fabs(glided - wanted) < 0.002f ? wanted : glided;
    if (next == last_octave && is_on == was_on) return;
    last_octave = next;
    was_on = is_on;
    constexpr double q = 0.707;
    const double omega =
        is_on || next != wanted ? omega_of_hertz(fast_exp2(next), rate_inv) : 4.; // passes all
    coefficients = {TwoPoleCut::slope_of(omega), q, TwoPoleCut::Parts::of_high_cut(omega, q)};
}

// ---- Waveshapers

namespace
{
// The models that read a table.
struct FromTable
{
    TableShaper table;
    f4 operator()(f4 x, float) const { return table.first_two(x); }
};

// The signal is driven before it gets here, so the function's own drive stays at 1.
struct Sine
{
    WaveshaperFunction function;
    f4 operator()(f4 x, float) const { return function(x, 1.f); }
};

// Its steps grow with the drive. They lie beside zero, where they would make a buzz of the softest noise:
// what is below half a step is silence, undriven steps at most. It has no ceiling of its own, so with
// feedback it would run away.
struct Digital
{
    WaveshaperFunction function;
    f4 operator()(f4 x, float drive) const
    {
        // x already holds the drive, so it is divided out and handed over apart. At a drive of 0.5
        // the limit is 0.25 / 32, about 0.0078; from 1 up it stays at 0.031. The comparison makes
        // a mask that keeps a channel or clears it to zero.
        const float softest = std::min(drive * drive, 1.f) / 32.f; // driven
        return clamp(function(x / drive, drive), -64.f, 64.f) & (abs(x) >= f4(softest));
    }
};

// Cuts the loop open: what is fed back gets no further than the first cut, while the second one
// rings out.
struct Silence
{
    f4 operator()(f4, float) const { return f4::zero(); }
};
}

void DistortionEffect::shape(const float* left, const float* right, OversampledBlock& left_out,
                             OversampledBlock& right_out)
{
    const auto shape_with = [&](auto shaper) {
        constexpr float inaudible = 1e-5f;
        // Both ends of the ramp have to be near zero, as a feedback that fades out within this
        // block still needs the loop.
        if (std::fabs(feedback_ramp.current) < inaudible && std::fabs(feedback_ramp.target) < inaudible)
            run_loop<false>(shaper, left, right, left_out, right_out);
        else
            run_loop<true>(shaper, left, right, left_out, right_out);
    };
    const int kind = present_model, waveshaper = kind + 1;
    switch (kind) {
    case hard:
    case asymmetric:
        return shape_with(FromTable{TableShaper(waveshaper)});
    case sine:
        return shape_with(Sine{get_waveshaper_function(waveshaper)});
    case digital:
        if (is_silent(left) && is_silent(right)) return shape_with(Silence());
        return shape_with(Digital{get_waveshaper_function(waveshaper)});
    default:
        // Soft has no case of its own and ends up here, as does a number without a model.
        return shape_with(FromTable{TableShaper(soft + 1)});
    }
}

// Without feedback no sample waits for the one before it, which more than doubles the speed.
template <bool feeds_back, class Shaper>
void DistortionEffect::run_loop(Shaper shaper, const float* left, const float* right,
                                OversampledBlock& left_out, OversampledBlock& right_out)
{
    alignas(16) float gain[BLOCK_SIZE], amount[BLOCK_SIZE];
    drive_ramp.store_block(gain, BLOCK_QUADS);
    feedback_ramp.store_block(amount, BLOCK_QUADS);
    // The loop works on copies of the filters; unless they are stored back at the end, the next
    // block would start from an outdated state.
    HighCut before = pre_cut, after = post_cut;
    d2 output = last_output;

    for (int i = 0; i < BLOCK_SIZE; ++i) {
        const d2 input(left[i], right[i]);
        const d2 dither = i < BLOCK_SIZE / 2 ? -1e-8 : 1e-8; // keeps the loop out of denormal numbers
        // One input sample, gain and amount hold for four rounds: i = 3 covers j = 12 to 15.
        for (int j = oversampling * i; j < oversampling * (i + 1); ++j) {
            // Here output is still that of the round before, which for the first round lies in the
            // last block.
            const d2 x = before.process(feeds_back ? input + double(amount[i]) * output : input);
            output = after.process(to_double(shaper(to_float(x), gain[i])) + dither);
            left_out[j] = float(output.first());
            right_out[j] = float(output.second());
        }
    }

    pre_cut = before;
    post_cut = after;
    last_output = output;
}
