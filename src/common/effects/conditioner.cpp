/*
 * Equalises a stereo signal, sets its width, balance and level, and limits its peaks. The limiter
 * keeps four blocks in a ring along with their peaks, so that a follower can begin to turn the
 * sound down before a peak comes out. The follower's state lasts from block to block and also
 * moves on in process_controls_only. Meters decay at the start of a block and are raised as the
 * signal passes them.
 */
#include "common/effects/conditioner.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"
#include "common/effects/shared/output_stage.h"

#include <cmath>
#include <numbers>
#include <utility>

// clang-format off
constinit const EffectDescription ConditionerEffect::description = {
    .name = "conditioner",
    .parameters = {
        {bass, "Bass", ct_decibel_narrower_deactivatable, {.row = 1, .activity = Activity::on}},
        {treble, "Treble", ct_decibel_narrower_deactivatable, {.row = 1, .activity = Activity::on}},
        {width, "Width", ct_percent_bipolar, {.row = 3, .value = 1.f}},
        {balance, "Balance", ct_percent_bipolar, {.row = 3}},
        {threshold, "Threshold", ct_decibel_attenuation, {.row = 11, .value = -6.f}},
        {attack_rate, "Attack Rate", ct_percent_bipolar, {.row = 11}},
        {release_rate, "Release Rate", ct_percent_bipolar, {.row = 11}},
        {output_gain, "Gain", ct_decibel_attenuation, {.row = 13}},
    },
    .upgrades = {
        {15, bass, ParameterUpgrade::set_active, 1.f},
        {15, treble, ParameterUpgrade::set_active, 1.f},
    },
    .headings = {{"EQ", 1}, {"Stereo", 7}, {"Limiter", 13}, {"Output", 27}},
    .meters = {{EffectMeter::stereo_level, 15}, {EffectMeter::gain_reduction, 17}, {EffectMeter::stereo_level, 19}},
    .latency = [](std::span<const Parameter>, float) { return blocks_ahead * BLOCK_SIZE; },
};
// clang-format on

void ConditionerEffect::init()
{
    bass_band.restart();
    treble_band.restart();
    for (BlockAhead& block : ahead) block = {};
    oldest = 0;
    follower = {};
    for (int i : {0, 1}) meter_values[meter_input + i] = meter_values[meter_output + i] = 0.f;
    meter_values[meter_limiter] = 1.f;
}

void ConditionerEffect::process(float* left, float* right)
{
    decay_meters();
    equalise(left, right);

    // The limiter begins at a fixed level near 0.707, so a lower threshold makes the signal louder
    // instead: -6 dB gives a make-up of about 1, -12 dB about 2. Balance turns one side down and
    // leaves the other: a pan of 0.5 gives 0.5 on the left and 1 on the right.
    const float make_up = 0.5f * db_to_linear(-value(threshold)), pan = value(balance);
    width_ramp.set_target_smoothed(limited_value(width));
    left_gain.set_target_smoothed(make_up * limit_range(1.f - pan, -1.f, 1.f));
    right_gain.set_target_smoothed(make_up * limit_range(1.f + pan, -1.f, 1.f));
    output_ramp.set_target_smoothed(db_to_linear(value(output_gain)));

    scale_side(left, right, width_ramp);
    left_gain.multiply_block(left, BLOCK_QUADS);
    right_gain.multiply_block(right, BLOCK_QUADS);
    // Taken after the make-up gain, so this shows what the limiter gets.
    raise_meters(meter_input, left, right);

    limit(left, right);
    output_ramp.multiply_2_blocks(left, right, BLOCK_QUADS);
    raise_meters(meter_output, left, right);
}

void ConditionerEffect::process_controls_only()
{
    decay_meters();
    const float attack = attack_share(), release = release_share();
    float reduction = 1.f;
    for (int i = 0; i < BLOCK_SIZE; ++i) reduction = follower.next(1.f, attack, release);
    meter_values[meter_limiter] = 1.f / reduction;
}

void ConditionerEffect::equalise(float* left, float* right)
{
    static constexpr float bass_hertz = 77.78f, treble_hertz = 11840.f, octaves = 2.f;
    bass_band.set(bass_hertz, octaves, is_on(bass) ? value(bass) : 0.f, storage->dsamplerate_inv);
    treble_band.set(treble_hertz, octaves, is_on(treble) ? value(treble) : 0.f, storage->dsamplerate_inv);
    bass_band.process(left, right);
    treble_band.process(left, right);
}

// ---- Limiter

float ConditionerEffect::attack_share() const
{
    // Rates from -1 to 1 give speeds from 0.1 to 1.9, never zero, and shares from 0.00001 to
    // 0.00361 a sample.
    const float speed = 1.f + 0.9f * value(attack_rate);
    return 0.001f * speed * speed;
}

float ConditionerEffect::release_share() const
{
    const float speed = 1.f + 0.9f * value(release_rate);
    return 0.0001f * speed * speed;
}

inline float ConditionerEffect::LevelFollower::next(float level, float attack_share, float release_share)
{
    // The first stage glides towards the level. The second follows it up at once but falls at the
    // release share, and never below the first.
    attack = level * attack_share + (1.f - attack_share) * attack;
    release = std::max(attack, (1.f - release_share) * release + attack * release_share);
    return release;
}

// Each sample meets the highest level of the 128 before the newest one, itself included: the rest of the
// block that comes out now, the three blocks after it, and what has arrived of the new one.
void ConditionerEffect::limit(float* left, float* right)
{
    float highest = 0.f;
    // The slot at oldest is left out because only what remains of it counts, sample by sample.
    for (int i = 1; i < blocks_ahead; ++i)
        highest = std::max(highest, ahead[(oldest + i) % blocks_ahead].peak_from[0]);

    BlockAhead& block = ahead[oldest];
    oldest = (oldest + 1) % blocks_ahead;
    const float attack = attack_share(), release = release_share();
    alignas(16) float reduction[BLOCK_SIZE], peak[BLOCK_SIZE];
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        // A held peak of 1 makes 1.414, so the gain settles at 0.707. The floor of 1 keeps quiet
        // sound from being turned up.
        const float level = std::numbers::sqrt2_v<float> * std::max(highest, block.peak_from[i]);
        reduction[i] = follower.next(std::max(level, 1.f), attack, release);
        peak[i] = std::max(std::fabs(left[i]), std::fabs(right[i]));
        highest = std::max(highest, peak[i]);
    }
    meter_values[meter_limiter] = 1.f / reduction[BLOCK_SIZE - 1];

    for (int i = 0; i < BLOCK_SIZE; ++i) {
        const float gain = 1.f / reduction[i];
        // The sample from four blocks ago goes out and the new one takes its place, in the slot
        // that is now last in the ring.
        left[i] = gain * std::exchange(block.left[i], left[i]);
        right[i] = gain * std::exchange(block.right[i], right[i]);
    }
    highest = 0.f;
    // Backwards, so that each entry covers the samples after it too: peaks of 0.2, 0.9, 0.4 are
    // stored as 0.9, 0.9, 0.4.
    for (int i = BLOCK_SIZE - 1; i >= 0; --i) block.peak_from[i] = highest = std::max(highest, peak[i]);
}

// ---- Meters

void ConditionerEffect::decay_meters()
{
    for (int i : {meter_input + 0, meter_input + 1, meter_output + 0, meter_output + 1})
        meter_values[i] = std::min(meter_values[i] * storage->vu_falloff, 8.f);
}

// Comes after decay_meters in a block, so a new peak shows at full height.
void ConditionerEffect::raise_meters(int meter, const float* left, const float* right)
{
    meter_values[meter] = std::max<float>(meter_values[meter], get_absmax_block(left, BLOCK_QUADS));
    meter_values[meter + 1] = std::max<float>(meter_values[meter + 1], get_absmax_block(right, BLOCK_QUADS));
}
