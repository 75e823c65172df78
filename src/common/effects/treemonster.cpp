/*
 * Measures how many samples lie between upward zero crossings of a filtered copy of the input and
 * turns that period into a sine that multiplies the sound, separately for left and right. The
 * filtered copy feeds the period meter alone; the envelope and what is heard come from the
 * unfiltered input. Meter, envelope and carrier phase live in Channel, so a block goes on where
 * the last one ended. init() has to run first, because it sets the envelope factors for the sample
 * rate.
 */
#include "common/effects/treemonster.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"

#include <cmath>

// clang-format off
constinit const EffectDescription TreemonsterEffect::description = {
    .name = "Treemonster",
    .parameters = {
        {threshold, "Threshold", ct_decibel_attenuation_large, {.row = 1, .value = -24.f, .is_default = true}},
        {speed, "Speed", ct_percent, {.row = 1, .value = 0.5f, .is_default = true}},
        {low_cut, "Low Cut", ct_frequency_audible_deactivatable, {.row = 1, .value = at_minimum, .activity = Activity::on}},
        {high_cut, "High Cut", ct_frequency_audible_deactivatable, {.row = 1, .value = at_maximum, .activity = Activity::on}},
        {pitch, "Pitch", ct_pitch_semitones_wide, {.row = 3, .value = 0.f}},
        {ring_modulation, "Ring Modulation", ct_percent, {.row = 3, .value = 0.5f, .is_default = true}},
        {width, "Width", ct_percent_bipolar, {.row = 5, .value = 1.f}},
        {mix, "Mix", ct_percent, {.row = 5, .value = 1.f, .is_default = true}},
    },
    .headings = {{"Pitch Detection", 1}, {"Oscillator", 11}, {"Output", 17}},
};
// clang-format on

void TreemonsterEffect::init()
{
    // Applied once per sample, the factor leaves one percent after the given time: 0.005 s at 48
    // kHz are 240 samples, and 0.01 to the power of 1/240 is about 0.981.
    const auto keep = [this](float seconds_to_one_percent) {
        return std::pow(0.01f, storage->samplerate_inv / seconds_to_one_percent);
    };
    attack = keep(0.005f);
    release = keep(0.5f);
    channels[0] = {};
    channels[1] = {};
    // The right carrier starts a quarter of a cycle ahead, so equal input on both sides still
    // gives different output.
    channels[1].phase = 0.25f;
    detection_cuts.restart();
    ring_ramp.restart();
    output.restart();
}

void TreemonsterEffect::process(float* left, float* right)
{
    alignas(16) float heard[2][BLOCK_SIZE], wet[2][BLOCK_SIZE];
    copy_block(left, heard[0], BLOCK_QUADS);
    copy_block(right, heard[1], BLOCK_QUADS);
    detection_cuts.set(value(low_cut), value(high_cut), storage->dsamplerate_inv);
    detection_cuts.process(heard[0], heard[1], is_on(low_cut), is_on(high_cut));

    // The period glides with a time constant of 208 to 24 ms.
    const float quick = limited_value(speed);
    const float keep_per_step = 0.9999f - quick * quick * quick * quick * (0.0999f / 128.f);
    // The steps per block shrink as the rate grows, 32 at 48 kHz and 16 at 96 kHz, so the glide
    // lasts equally long at both.
    const float keep = fast_exp2(1536000.f * storage->samplerate_inv * fast_log2(keep_per_step));
    // At high rates a wave has risen less by the first sample after its zero.
    const float level = db_to_linear(limited_value(threshold)) / float(line_multiple(storage->samplerate));
    for (int side : {0, 1}) {
        channels[side].meter.approach(keep);
        channels[side].meter.listen(heard[side], level);
    }

    // Between the input itself and its level, both carried by the tracked sine.
    follow_level(channels[0], left, wet[0]);
    follow_level(channels[1], right, wet[1]);
    ring_ramp.set_target_smoothed(limited_value(ring_modulation));
    ring_ramp.fade_2_blocks_to(wet[0], left, wet[1], right, wet[0], wet[1], BLOCK_QUADS);
    const float ratio = fast_exp2(value(pitch) * (1.f / 12.f));
    for (int side : {0, 1}) multiply_by_carrier(channels[side], ratio, wet[side]);

    output.set(limited_value(width), limited_value(mix));
    output.process(wet[0], wet[1], left, right);
}

// A period counts when the wave rises well above zero at its end. One that is much longer than those before
// it is a gap in the sound.
void TreemonsterEffect::PeriodMeter::listen(const float* block, float threshold)
{
    static constexpr float shortest = 16.f, longest_jump = 10.f;
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        const float x = block[i];
        // The last sample of the previous block is kept, so a crossing between two blocks counts
        // too. A crossing whose period is refused still restarts the count.
        if (previous < 0.f && x >= 0.f) {
            if (has_crossed && x > threshold && count > shortest) {
                // The first period is taken without a glide. Later, with smoothed at 100, a count
                // of 1000 is accepted, while 1001 sets latest to 100 and so holds the glide.
                if (!has_measured) smoothed = count;
                latest = count <= longest_jump * smoothed ? count : smoothed;
                has_measured = true;
            }
            has_crossed = true;
            count = 0.f;
        }
        previous = x;
        count += 1.f;
    }
}

void TreemonsterEffect::follow_level(Channel& channel, const float* input, float* envelope) const
{
    float level = channel.envelope;
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        const float x = input[i];
        // The sample keeps its sign, so the level climbs quickly to the tops of the wave and sinks
        // slowly in between.
        level = (x > level ? attack : release) * (level - x) + x;
        envelope[i] = level;
    }
    channel.envelope = level;
}

void TreemonsterEffect::multiply_by_carrier(Channel& channel, float ratio, float* block)
{
    float step = ratio / std::max(channel.meter.period(), 2.f);
    // Whole cycles per sample make no difference at the sample points, so the fraction is enough.
    step -= std::floor(step);
    f4 phase = channel.phase + step * f4(1.f, 2.f, 3.f, 4.f);
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        (f4::load(block + i) * fast_sin_2pi(phase)).store(block + i);
        phase += 4.f * step;
    }
    // The first sample of a block lies one step after the stored phase. Wrapping it once per block
    // keeps it precise.
    channel.phase += float(BLOCK_SIZE) * step;
    channel.phase -= std::floor(channel.phase);
}
