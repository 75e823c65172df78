/*
 * Sums both channels into one delay line and reads it back at four swinging times. A block first
 * sets its targets, then reads and filters the voices, writes a share of them back to the line
 * together with the new input, and mixes the output last. Phase, gliding delays and line contents
 * carry over between blocks. A reset leaves the phase alone, but lets the delays start at their
 * targets.
 */
#include "common/effects/chorus.h"

#include "common/dsp/block_ops.h"
#include "common/effects/shared/effect_lfo.h"

#include <cmath>

// clang-format off
constinit const EffectDescription ChorusEffect::description = {
    .name = "chorus",
    .parameters = {
        {time, "Time", ct_chorus_time, {.row = 7, .value = -6.f}},
        {rate, "Rate", ct_lfo_rate, {.row = -1, .value = -2.f}},
        {depth, "Depth", ct_percent, {.row = -1, .value = 0.3f}},
        {feedback, "Feedback", ct_percent, {.row = 3, .value = 0.5f}},
        {low_cut, "Low Cut", ct_frequency_audible_deactivatable, {.row = 5, .value = -36.f, .activity = Activity::on}},
        {high_cut, "High Cut", ct_frequency_audible_deactivatable, {.row = 5, .value = 36.f, .activity = Activity::on}},
        {mix, "Mix", ct_percent, {.row = 9, .value = 1.f}},
        {width, "Width", ct_decibel_narrow, {.row = 5, .value = 0.f}},
    },
    .upgrades = {
        {15, low_cut, ParameterUpgrade::set_active, 1.f},
        {15, high_cut, ParameterUpgrade::set_active, 1.f},
    },
    .headings = {{"Modulation", 1}, {"Delay", 7}, {"EQ", 13}, {"Output", 19}},
};
// clang-format on

void ChorusEffect::init()
{
    phase = 0.;
    reset();
}

void ChorusEffect::reset()
{
    line.restart(storage->samplerate);
    cuts.restart();
    feedback_gain.restart();
    howl_limit.restart();
    output.restart();
    is_first_block = true;
}

void ChorusEffect::turn()
{
    phase += cycles_per_block(rate);
    phase -= std::floor(phase);
}

void ChorusEffect::update_controls()
{
    turn();
    const float swing = value(depth), base = seconds(time) * storage->samplerate;
    alignas(16) float target[4];
    for (int voice = 0; voice < 4; ++voice) {
        // The voices stand a third of a cycle apart, wrapped into 0 to 1: a phase of 0.5 gives
        // 0.5, 0.83, 0.17 and 0.5. So the fourth swings together with the first, from the opposite
        // side.
        const float place = float(phase) + float(voice) / 3.f;
        const float wave = EffectLfo::wave(EffectLfo::triangle, place - std::floor(place));
        target[voice] = std::min((1.f + swing * wave) * base, line.longest);
    }
    delay_target = f4::load(target);

    const float amount = std::max(value(feedback), 0.f);
    // The cube leaves fine control at the low end: a setting of 0.5 gives a gain of 0.0625, and 1
    // gives 0.5.
    feedback_gain.set_target_smoothed(0.5f * amount * amount * amount);

    // Without this jump the delays would glide in from wherever they stood before the reset.
    if (is_first_block) delay = delay_target;
    is_first_block = false;

    cuts.set(value(low_cut), value(high_cut), storage->dsamplerate_inv);
    output.set(db_to_linear(value(width)), value(mix));
}

// Each voice has a place between the channels: from half left to half right.
void ChorusEffect::read_voices(float* left, float* right)
{
    // The squares of a voice's two gains sum to 0.25, so the voices are equally strong wherever
    // they stand.
    static constexpr float gain_left[4] = {0.5f, 0.40824829f, 0.28867513f, 0.f};
    static constexpr float gain_right[4] = {0.f, 0.28867513f, 0.40824829f, 0.5f};

    f4 now = delay;
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        f4 sum_left[4], sum_right[4];
        for (int n = 0; n < 4; ++n) {
            // The delays glide at every sample, not once per block; after 1000 samples about 37%
            // of the way to a new target is left.
            now = 0.999f * now + 0.001f * delay_target;
            const DelayLine::Places places(line, now);
            sum_left[n] = sum_right[n] = f4::zero();
            for (int voice = 0; voice < 4; ++voice) {
                const f4 x = line.read_lanes(i + n, places, voice);
                sum_left[n] += x * gain_left[voice];
                sum_right[n] += x * gain_right[voice];
            }
        }
        sums(sum_left[0], sum_left[1], sum_left[2], sum_left[3]).store(left + i);
        sums(sum_right[0], sum_right[1], sum_right[2], sum_right[3]).store(right + i);
    }
    delay = now;
}

void ChorusEffect::process(float* left, float* right)
{
    update_controls();
    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE], input[BLOCK_SIZE];
    read_voices(wet_left, wet_right);
    cuts.process(wet_left, wet_right, is_on(low_cut), is_on(high_cut));

    // Above this gain, voices that stand close together give back more than they take.
    constexpr float howling = 0.417f;
    // All eight voice gains sum to about 2.394, and 1 / 2.394 is just above 0.417. The cubed
    // setting gets there at about 0.94; below that the limit stays at 1.
    const float loudest =
        feedback_gain.target > howling ? howl_limit.next(left, right, storage->samplerate_inv) : 1.f;
    add_block(wet_left, wet_right, input, BLOCK_QUADS);
    feedback_gain.multiply_block(input, BLOCK_QUADS);
    // This must come before the input is added, for it is meant to hold down what returns and not
    // the new sound.
    for (float& x : input) x = limit_range(x, -loudest, loudest);
    accumulate_block(left, input, BLOCK_QUADS);
    accumulate_block(right, input, BLOCK_QUADS);
    line.write_block(input);

    output.process(wet_left, wet_right, left, right);
}
