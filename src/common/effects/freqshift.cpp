/*
 * Shifts the whole spectrum by a number of hertz inside a feedback delay. Each block sets the
 * controls, reads the delay lines, mixes the band down with one pair of carriers, filters the
 * mirror image away and mixes up with the other pair. The result goes to the output and, limited,
 * back into the lines together with the new input. Echoes are thus shifted again on each round: at
 * 100 Hz the first lies 100 Hz up, the second 200.
 */
#include "common/effects/freqshift.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"

#include <numbers>

// clang-format off
constinit const EffectDescription FreqshiftEffect::description = {
    .name = "freqshift",
    .parameters = {
        {shift, "Left", ct_frequency_shift, {.row = 1, .value = 0.f}},
        {right_shift, "Right", ct_percent_bipolar, {.row = 1, .value = 1.f}},
        {time, "Time", ct_envelope_time, {.row = 3, .value = at_minimum}},
        {feedback, "Feedback", ct_percent, {.row = 3, .value = 0.f}},
        {mix, "Mix", ct_percent, {.row = 5, .value = 1.f}},
    },
    .headings = {{"Shift", 1}, {"Delay", 7}, {"Output", 13}},
};
// clang-format on

void FreqshiftEffect::init()
{
    line_left.restart(storage->samplerate);
    line_right.restart(storage->samplerate);
    delay.restart();
    first_tempo = {};
    in_phase.reset();
    quadrature.reset();
    feedback_gain.restart();
    wet_gain.restart();
}

// A carrier's length acts as a gain. Rounding in run() and the blend in draw_right_to_left()
// change it, so it is brought back to 1 for every block.
void FreqshiftEffect::Carriers::normalize()
{
    const f4 shorten = 1.f / sqrt(re * re + im * im);
    re *= shorten;
    im *= shorten;
}

void FreqshiftEffect::Carriers::draw_right_to_left()
{
    // Lanes 0 and 2 blend with themselves and stay; 1 and 3 close in on them. Even at opposite
    // phases a length of 0.98 is left for normalize() to divide by.
    re = 0.99f * re + 0.01f * pick<0, 0, 2, 2>(re, re);
    im = 0.99f * im + 0.01f * pick<0, 0, 2, 2>(im, im);
}

void FreqshiftEffect::Carriers::run(float (&re_blocks)[4][BLOCK_SIZE], float (&im_blocks)[4][BLOCK_SIZE])
{
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        f4 x[4], y[4];
        for (int n = 0; n < 4; ++n) {
            // Both products need the old re and im, so neither may be overwritten before both are
            // done.
            x[n] = cosine * re - sine * im;
            y[n] = sine * re + cosine * im;
            re = x[n];
            im = y[n];
        }
        transpose(x[0], x[1], x[2], x[3]);
        transpose(y[0], y[1], y[2], y[3]);
        for (int k = 0; k < 4; ++k) {
            x[k].store(re_blocks[k] + i);
            y[k].store(im_blocks[k] + i);
        }
    }
}

void FreqshiftEffect::tune_carriers()
{
    const float hertz = value(shift) * (slot->p[shift].extend_range ? 1000.f : 10.f);
    const float left = float(omega_of_hertz(hertz, storage->dsamplerate_inv));
    const float right = left * value(right_shift);
    // A quarter turn per sample is the band's middle. The shift is the upper angle less the lower:
    // 0.1 radians up adds 0.1 to the upper one, 0.1 down adds it to the lower one.
    const f4 quarter = 0.5f * std::numbers::pi_v<float>;
    fast_sin_cos(
        quarter + f4(-std::min(left, 0.f), -std::min(right, 0.f), std::max(left, 0.f), std::max(right, 0.f)),
        carriers.sine, carriers.cosine);
    if (value(right_shift) == 1.f) carriers.draw_right_to_left(); // equal shifts sound as one
    carriers.normalize();
}

void FreqshiftEffect::update_controls()
{
    tune_carriers();
    if (first_tempo.arrives(storage->temposyncratio_inv)) delay.restart();
    // The line's own latency counts towards the time; anything shorter than that becomes 0.
    const float samples = seconds(time) * storage->samplerate - float(DelayLine::latency);
    delay.new_value(limit_range(samples, 0.f, line_left.longest));

    const float amount = std::max(value(feedback), 0.f);
    // Half way up feeds back 0.125.
    feedback_gain.set_target(amount * amount * amount);
    ringout = echo_ringout_blocks(feedback_gain.target, float(delay.value));
    wet_gain.set_target_smoothed(value(mix));
}

void FreqshiftEffect::process(float* left, float* right)
{
    update_controls();
    float delays[BLOCK_SIZE];
    delay.process_block(delays);
    alignas(16) float delayed_left[BLOCK_SIZE], delayed_right[BLOCK_SIZE];
    line_left.read_block(delays, delayed_left);
    line_right.read_block(delays, delayed_right);

    alignas(16) float re[4][BLOCK_SIZE], im[4][BLOCK_SIZE];
    carriers.run(re, im);
    mul_block(delayed_left, re[0], re[0], BLOCK_QUADS);
    mul_block(delayed_right, re[1], re[1], BLOCK_QUADS);
    mul_block(delayed_left, im[0], im[0], BLOCK_QUADS);
    mul_block(delayed_right, im[1], im[1], BLOCK_QUADS);
    in_phase.filter_block(re[0], re[1], BLOCK_SIZE);
    quadrature.filter_block(im[0], im[1], BLOCK_SIZE);

    alignas(16) float wet[2][BLOCK_SIZE], returned[2][BLOCK_SIZE], gain[BLOCK_SIZE];
    feedback_gain.store_block(gain, BLOCK_QUADS);
    for (int side = 0; side < 2; ++side) {
        const float* in = side == 0 ? left : right;
        for (int i = 0; i < BLOCK_SIZE; i += 4) {
            // Mixing down halves the level of the part that the filters keep, hence the 2. Only
            // what returns to the lines passes the tanh, which keeps the loop from growing without
            // bound.
            const f4 shifted = 2.f * (f4::load(re[side] + i) * f4::load(re[side + 2] + i) +
                                      f4::load(im[side] + i) * f4::load(im[side + 2] + i));
            shifted.store(wet[side] + i);
            (fast_tanh(f4::load(gain + i) * shifted) + f4::load_unaligned(in + i)).store(returned[side] + i);
        }
    }
    line_left.write_block(returned[0]);
    line_right.write_block(returned[1]);
    // This comes last because it overwrites the input that the loop above adds to the feedback.
    wet_gain.fade_2_blocks_to(left, wet[0], right, wet[1], left, right, BLOCK_QUADS);
}
