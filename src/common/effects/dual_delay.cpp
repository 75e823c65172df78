/*
 * Echoes a stereo signal through two delay lines. For each block update_controls moves the delay
 * times and gains; then both lines are read, clipped and filtered, and only after that written
 * with the input plus what was read. The same filtered echoes are thus heard and fed back.
 */
#include "common/effects/dual_delay.h"

#include "common/dsp/block_ops.h"

#include <cmath>

// clang-format off
constinit const EffectDescription DualDelayEffect::description = {
    .name = "dualdelay",
    .parameters = {
        {left_time, "Left", ct_envelope_time, {.row = 5, .value = -2.f}},
        {right_time, "Right", ct_delay_time_deactivatable, {.row = 5, .value = -2.f, .activity = Activity::on}},
        {feedback, "Feedback", ct_percent, {.row = 7, .value = 0.f}},
        {crossfeed, "Crossfeed", ct_percent, {.row = 7, .value = 0.f}},
        {low_cut, "Low Cut", ct_frequency_audible_deactivatable, {.row = 7, .value = -24.f, .activity = Activity::on}},
        {high_cut, "High Cut", ct_frequency_audible_deactivatable, {.row = 7, .value = 30.f, .activity = Activity::on}},
        {rate, "Rate", ct_lfo_rate, {.row = 9, .value = -2.f}},
        {depth, "Depth", ct_detuning_spread, {.row = 9, .value = 0.f}},
        {channel, "Channel", ct_percent_bipolar_stereo, {.row = -15, .value = 0.f}},
        {mix, "Mix", ct_percent, {.row = 9, .value = 1.f}},
        {width, "Width", ct_decibel_narrow, {.row = 5, .value = 0.f}},
    },
    .upgrades = {
        {15, right_time, ParameterUpgrade::set_active, 1.f},
        {15, low_cut, ParameterUpgrade::set_active, 1.f},
        {15, high_cut, ParameterUpgrade::set_active, 1.f},
    },
    .headings = {{"Input", 1}, {"Delay Time", 5}, {"Feedback/EQ", 11}, {"Modulation", 21}, {"Output", 27}},
};
// clang-format on

void DualDelayEffect::init()
{
    // reset leaves the oscillator where it is, so init sets it apart.
    phase = 0.;
    is_rising = true;
    reset();
}

void DualDelayEffect::reset()
{
    line_left.restart(storage->samplerate);
    line_right.restart(storage->samplerate);
    delay_left.restart();
    delay_right.restart();
    offset = 0.f;
    first_tempo = {};
    for (BlockLinearInterpolator* gain : {&feedback_gain, &crossfeed_gain, &pan}) gain->restart();
    cuts.restart();
    output.restart();
}

void DualDelayEffect::move_times()
{
    phase += cycles_per_block(rate);
    // The direction turns once each time the phase passes 0.5: 0.7 becomes -0.3, and 2.8, after a
    // step longer than a cycle, becomes -0.2.
    if (phase > 0.5) {
        phase -= std::ceil(phase - 0.5);
        is_rising = !is_rising;
    }
    // The depth is in semitones: 1 makes 2^(1/12) - 1, or 0.0595 samples of delay for each sample
    // of time. The leak of 0.99 keeps the offset within 100 steps at a steady depth.
    const float step = (fast_exp2(value(depth) / 12.f) - 1.f) * float(BLOCK_SIZE);
    offset = 0.99f * offset + (is_rising ? step : -step);

    if (first_tempo.arrives(storage->temposyncratio_inv)) {
        delay_left.restart();
        delay_right.restart();
    }

    const auto samples = [this](int time, float moved) {
        // The line's own latency is taken off the wanted time. An offset could push a short time
        // below zero or a long one past the end of the line, hence the limits.
        const float wanted = seconds(time) * storage->samplerate + moved - float(DelayLine::latency);
        return limit_range(wanted, 0.f, line_left.longest);
    };
    delay_left.new_value(samples(left_time, offset));
    delay_right.new_value(samples(is_on(right_time) ? right_time : left_time, -offset));
}

void DualDelayEffect::update_controls()
{
    move_times();
    const auto cubed = [this](int p) {
        // A value below zero counts as zero, so that no gain turns negative; 0.5 becomes 0.125.
        const float x = std::max(value(p), 0.f);
        return x * x * x;
    };
    feedback_gain.set_target_smoothed(cubed(feedback));
    crossfeed_gain.set_target_smoothed(cubed(crossfeed));
    pan.set_target_smoothed(limited_value(channel));
    // With the same sound on both sides, a round has the gain of feedback and crossfeed together,
    // so their sum goes in with the longer delay. move_times has to run first, as it sets the
    // delays.
    ringout = echo_ringout_blocks(cubed(feedback) + cubed(crossfeed),
                                  float(std::max(delay_left.value, delay_right.value)));

    cuts.set(value(low_cut), value(high_cut), storage->dsamplerate_inv);
    output.set(db_to_linear(value(width)), value(mix));
}

void DualDelayEffect::process(float* left, float* right)
{
    update_controls();
    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE], in_left[BLOCK_SIZE], in_right[BLOCK_SIZE];
    float delays[BLOCK_SIZE];
    delay_left.process_block(delays);
    // Has to come before delay_right fills the same buffer again.
    line_left.read_block(delays, wet_left);
    delay_right.process_block(delays);
    line_right.read_block(delays, wet_right);
    softclip_block(wet_left, BLOCK_QUADS);
    softclip_block(wet_right, BLOCK_QUADS);
    cuts.process(wet_left, wet_right, is_on(low_cut), is_on(high_cut));

    pan.pan_2_blocks(left, right, in_left, in_right, BLOCK_QUADS);
    feedback_gain.mac_2_blocks_to(wet_left, wet_right, in_left, in_right, BLOCK_QUADS);
    // The sides are swapped here: the right echo goes into the left line and the left one into the
    // right.
    crossfeed_gain.mac_2_blocks_to(wet_right, wet_left, in_left, in_right, BLOCK_QUADS);
    line_left.write_block(in_left);
    line_right.write_block(in_right);

    output.process(wet_left, wet_right, left, right);
}
