/*
 * Splits the side chain into bands, follows the level of each, and multiplies the sound of the
 * slot by these levels before it goes through its own set of band filters. Four neighbouring bands
 * share one f4, so the work runs in up to five groups whose outputs are summed and mixed with the
 * input. tune_bands() comes first in each block, since it settles how many groups run and with
 * which coefficients; it recalculates them only if the Layout has changed. The filter and follower
 * states persist in the groups between blocks.
 */
#include "common/effects/vocoder.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"

#include <algorithm>

namespace
{
constexpr float hertz_180 = -15.4693f, hertz_7500 = 49.09577f; // semitones from 440 Hz
constexpr float input_boost = 24.f;                            // dB
constexpr float highest_cycles = 0.39f; // per sample: the filters turn unstable towards half the rate
}

// clang-format off
constinit const EffectDescription VocoderEffect::description = {
    .name = "vocoder",
    .parameters = {
        {input_gain, "Gain", ct_decibel, {.row = 1, .value = 0.f}},
        {gate, "Gate", ct_decibel_attenuation_large, {.row = 1, .value = -96.f}},
        {envelope_follow, "Env Follow", ct_percent, {.row = 3, .value = 0.f}},
        {q, "Q", ct_percent_bipolar, {.row = 3, .value = 0.f}},
        {band_count, "Bands", ct_band_count, {.row = 3, .value = 20.f}},
        {lowest_frequency, "Min Frequency", ct_frequency_narrow, {.row = 3, .value = hertz_180}},
        {highest_frequency, "Max Frequency", ct_frequency_high, {.row = 3, .value = hertz_7500}},
        {modulator_input, "Input", ct_channel_mode, {.row = 5, .value = monosum}},
        {modulator_range, "Range", ct_percent_bipolar, {.row = 5, .value = 0.f}},
        {modulator_centre, "Center", ct_percent_bipolar, {.row = 5, .value = 0.f}},
        {mix, "Mix", ct_percent, {.row = 7, .value = 1.f}},
    },
    .upgrades = {
        {10, band_count, ParameterUpgrade::set_value, 20.f},
        {10, lowest_frequency, ParameterUpgrade::set_value, hertz_180},
        {10, highest_frequency, ParameterUpgrade::set_value, hertz_7500},
        {10, modulator_input, ParameterUpgrade::set_value, monosum},
        {10, modulator_range, ParameterUpgrade::set_value, 0.f},
        {10, modulator_centre, ParameterUpgrade::set_value, 0.f},
        {10, mix, ParameterUpgrade::set_value, 1.f},
    },
    .headings = {{"Input", 1}, {"Filter Bank", 7}, {"Carrier", 13}, {"Modulator", 21}, {"Output", 29}},
};
// clang-format on

void VocoderEffect::init()
{
    for (FourBands& group : groups) group = {};
    // A layout of zero bands can't equal a wanted one, which has at least four. The next block
    // therefore tunes the groups that were just cleared.
    layout = {};
    input_ramp.restart();
    mix_ramp.restart();
}

void VocoderEffect::process(float* left, float* right)
{
    tune_bands();

    const int input = int_value(modulator_input);
    alignas(16) float modulator[2][BLOCK_SIZE], wet[2][BLOCK_SIZE];
    const auto& side_chain = storage->audio_in_non_os;
    input_ramp.set_target_smoothed(db_to_linear(value(input_gain) + input_boost));
    input_ramp.multiply_2_blocks_to(side_chain[0], side_chain[1], modulator[0], modulator[1], BLOCK_QUADS);
    // The mono sum lands in the first buffer, the one that follow() reads below unless the input
    // is right_only.
    if (input == monosum) accumulate_block(modulator[1], modulator[0], BLOCK_QUADS);

    f4 bands[2][BLOCK_SIZE] = {};
    for (FourBands& group : std::span(groups, layout.bands / 4)) {
        f4 level[BLOCK_SIZE];
        follow(group.modulator_tuning, group.modulator[0], modulator[input == right_only], level);
        add_carrier(group.carrier_tuning, group.carrier[0], level, left, bands[0]);
        // Overwrites the levels of the left side, so the left carrier must have used them by now.
        // Outside stereo the right carrier shares them.
        if (input == stereo) follow(group.modulator_tuning, group.modulator[1], modulator[1], level);
        add_carrier(group.carrier_tuning, group.carrier[1], level, right, bands[1]);
    }
    for (int side : {0, 1})
        for (int i = 0; i < BLOCK_SIZE; i += 4) {
            // Adds up the lanes of four successive samples, which yields four finished samples at
            // once.
            const f4* four = bands[side] + i;
            (4.f * sums(four[0], four[1], four[2], four[3])).store(wet[side] + i);
        }

    // Until here left and right still hold the carrier that add_carrier() reads, so the mix has to
    // come last.
    mix_ramp.set_target(value(mix));
    mix_ramp.fade_2_blocks_to(left, wet[0], right, wet[1], left, right, BLOCK_QUADS);
}

// ---- Bands

// The state-variable filter  low += f band,  band += f (d x - low - d band)  with what multiplies band in one
// number, so that the next sample waits less.
VocoderEffect::BandTuning::BandTuning(f4 cycles, float sharpness) : damping(1.f / sharpness)
{
    // With a sharpness of 20 the two filters sit at 0.98 and 1.02 times the centre. The sharpness
    // is at least 10, so they are at most 4 percent off.
    const float apart = 0.4f / sharpness;
    const auto coefficient = [](f4 cycles) { return 2.f * fast_sin_2pi(0.5f * min(cycles, highest_cycles)); };
    frequency1 = coefficient(cycles * (1.f - apart));
    frequency2 = coefficient(cycles * (1.f + apart));
    // Putting the new low into the step for band gives  band (1 - f d - f f) + f (d x - low)  with
    // the old low.
    keep1 = 1.f - frequency1 * (damping + frequency1);
    keep2 = 1.f - frequency2 * (damping + frequency2);
}

inline f4 VocoderEffect::BandState::process(const BandTuning& t, f4 x)
{
    // Needs low1 from before its update below, as keep1 already accounts for that update. The
    // input is scaled by the damping, so the peak of the band has a gain of one.
    const f4 next1 = band1 * t.keep1 + t.frequency1 * (t.damping * x - low1);
    low1 += t.frequency1 * band1;
    band1 = next1;
    const f4 next2 = band2 * t.keep2 + t.frequency2 * (t.damping * band1 - low2);
    low2 += t.frequency2 * band2;
    return band2 = next2;
}

void VocoderEffect::tune_bands()
{
    const float low = limited_value(lowest_frequency);
    const float high = limited_value(highest_frequency);
    // The count is rounded down to whole groups: 22 becomes 20, and 3 becomes 0 and is then raised
    // to 4. That also keeps the division by bands - 1 below valid. Limits given in reverse order
    // are swapped.
    const Layout wanted = {.bands = std::clamp(int_value(band_count) & ~3, 4, 4 * max_groups),
                           .lowest = std::min(low, high),
                           .highest = std::max(low, high),
                           .sharpness = std::max(20.f + 10.f * value(q), 10.f),
                           .range = value(modulator_range),
                           .centre = value(modulator_centre),
                           .samplerate_inv = storage->dsamplerate_inv};
    if (wanted == layout) return;
    layout = wanted;

    const float steps = float(layout.bands - 1), half = 0.5f * (layout.highest - layout.lowest);
    // Range widens or narrows the modulator bands around their middle, and centre shifts that
    // middle. From 0 to 40 semitones half is 20; a range of -0.5 makes spread 13, and the bands
    // run from 7 to 33. With both at zero they match the carrier's.
    const float spread = half * (1.f + 0.7f * layout.range);
    const float start = layout.lowest + half * (1.f + 0.3f * layout.centre) - spread;
    const float modulator_step = std::min(2.f * spread, 60.f - start) / steps; // no band above 14 kHz
    const auto tuning = [this](f4 note) {
        return BandTuning(fast_exp2(note * (1.f / 12.f)) * (440.f * storage->samplerate_inv),
                          layout.sharpness);
    };
    f4 band(0.f, 1.f, 2.f, 3.f);
    for (FourBands& group : std::span(groups, layout.bands / 4)) {
        group.carrier_tuning = tuning(layout.lowest + band * (2.f * half / steps));
        group.modulator_tuning = tuning(start + band * modulator_step);
        band += 4.f;
    }
}

void VocoderEffect::follow(const BandTuning& tuning, Follower& follower, const float* source,
                           f4 (&level)[BLOCK_SIZE]) const
{
    // The source has already been amplified by gain and boost, so the gate is raised by the same
    // amount and keeps its meaning relative to the side chain.
    const float threshold = db_to_linear(value(input_gain) + input_boost + value(gate));
    const f4 gate_energy = threshold * threshold;
    // From 0.001 per sample at zero to 0.016 at full. Above 1 the energy would overshoot its goal.
    const f4 speed = std::min(0.001f * fast_exp2(4.f * value(envelope_follow)), 1.f);
    Follower f = follower;
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        const f4 x = f.band.process(tuning, source[i]);
        const f4 energy = min(6.f, x * x); // lets an invalid number pass, which restarts the effect
        // Lanes below the gate aim for zero, so a closing gate fades its band instead of cutting
        // it off.
        f.energy += speed * ((energy & (energy >= gate_energy)) - f.energy);
        level[i] = sqrt(f.energy);
    }
    follower = f;
}

void VocoderEffect::add_carrier(const BandTuning& tuning, BandState& state, const f4 (&level)[BLOCK_SIZE],
                                const float* input, f4 (&sum)[BLOCK_SIZE])
{
    BandState band = state;
    // The level is applied before the filter, which thus also removes what a quick change of level
    // adds outside the band. The result is added, so the caller has to clear sum first.
    for (int i = 0; i < BLOCK_SIZE; ++i) sum[i] += band.process(tuning, level[i] * input[i]);
    state = band;
}
