/*
 * Reverberates a delayed input in a ring of four sections, each made of two allpasses, damping and
 * a long delay. The input first passes four allpasses in a row and then enters every section
 * together with what the section before hands on. update_controls runs first in each block, since
 * it sets the old and the new scale from which samples derives all lengths. The ring and the taps
 * for the output are read before the delays are written, so all distances count from the same
 * point.
 */
#include "common/effects/reverb2.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/effects/shared/damping.h"

#include <cmath>

// clang-format off
constinit const EffectDescription Reverb2Effect::description = {
    .name = "reverb2",
    .parameters = {
        {pre_delay, "Pre-Delay", ct_reverb_predelay, {.row = 1, .value = -4.f}},
        {room_size, "Room Size", ct_percent_bipolar, {.row = 3, .value = 0.f}},
        {decay_time, "Decay Time", ct_reverb_time, {.row = 3, .value = 0.75f}},
        {diffusion, "Diffusion", ct_percent, {.row = 3, .value = 1.f}},
        {buildup, "Buildup", ct_percent, {.row = 3, .value = 1.f}},
        {modulation, "Modulation", ct_percent, {.row = 3, .value = 0.5f}},
        {low_damping, "LF Damping", ct_percent, {.row = 5, .value = 0.2f}},
        {high_damping, "HF Damping", ct_percent, {.row = 5, .value = 0.2f}},
        {width, "Width", ct_decibel_narrow, {.row = 7, .value = 0.f}},
        {mix, "Mix", ct_percent, {.row = 7, .value = 0.33f}},
    },
    .headings = {{"Pre-Delay", 1}, {"Reverb", 5}, {"EQ", 17}, {"Output", 23}},
};
// clang-format on

// Lengths in milliseconds at room size 0.
static constexpr float input_times[4] = {4.76f, 6.81f, 10.13f, 16.72f};
// The sum of the four delays in the table below, 178.8 + 126.5 + 106.1 + 139.4. It must change
// with them, or the decay time is no longer met.
static constexpr float ring_time = 550.8f; // all delays together
// Two allpasses, the delay, and where each channel listens to that delay and how loudly. A tap has
// to be shorter than its delay to lie within the memory kept for it.
static constexpr struct
{
    float first, second, delay;
    float tap_left, tap_right, tap_gain;
} section_times[4] = {{38.2f, 53.4f, 178.8f, 80.3f, 35.5f, 0.375f},
                      {44.f, 41.f, 126.5f, 59.3f, 101.6f, 0.3f},
                      {48.3f, 60.5f, 106.1f, 97.7f, 73.9f, 0.25f},
                      {38.9f, 42.2f, 139.4f, 122.6f, 80.3f, 0.2f}};
// In milliseconds: update_controls allows a modulation of 3, at 5 ms for each 1.
static constexpr float longest_swing = 15.f;

// The size counts in octaves, so 3 makes the room eight times as large.
static constexpr float largest_size = 3.f; // three times what the control gives, for modulation

static constexpr int longest_pre_delay = 575999; // in samples

// Gives the length in the last block and in this one, so that whoever reads can fade between them.
// No length falls below a block, because a block is read before it is written. At 48 kHz and size
// 0, 38.2 ms become 1833 samples.
BlockRing::Delay Reverb2Effect::samples(float milliseconds) const
{
    const auto in_room = [=, this](float size) {
        return std::max(int(storage->samplerate * 0.001f * milliseconds * size), BLOCK_SIZE);
    };
    return {in_room(last_scale), in_room(scale)};
}

void Reverb2Effect::init()
{
    // Only init sets the movement back to its start; reset lets it go on from where it is.
    phase = 0.;
    reset();
}

void Reverb2Effect::reset()
{
    // The rings are sized below with this scale of 8: the first delay, 178.8 ms and 15 ms of
    // swing, gets 74419 samples at 48 kHz. Later blocks ask for no more than that.
    scale = last_scale = std::exp2(largest_size); // decides how much memory there is
    is_first_block = true;
    pre_delay_line.restart(longest_pre_delay);
    for (int k = 0; k < 4; ++k) {
        input[k].ring.resize(samples(input_times[k]).to);
        sections[k].first.ring.resize(samples(section_times[k].first).to);
        sections[k].second.ring.resize(samples(section_times[k].second).to);
        sections[k].delay.resize(samples(section_times[k].delay + longest_swing).to);
    }
    highs_damped = lows_damped = f4::zero();
    carry = 0.f;
    loop_gain = diffusion_gain = buildup_gain = highs = lows = swing = {};
    output.restart();
}

void Reverb2Effect::update_controls()
{
    last_scale = scale;
    scale = fast_exp2(limit_range(value(room_size), -largest_size, largest_size));
    // The scale left by reset was only for the memory. Without this the first block would fade
    // from a room of the largest size.
    if (is_first_block) last_scale = scale;
    is_first_block = false;
    // In seconds. With 1 second and size 0 the loop gain is about 0.386 or -8.3 dB for each
    // section, which makes 33 dB for a round of 0.55 seconds and so 60 dB for a second.
    const float decay = fast_exp2(value(decay_time));
    const float ring = 2.f * (std::max(seconds(pre_delay), 0.1f) + std::max(decay, 1.f));
    ringout = int(std::min(ring * storage->samplerate / float(BLOCK_SIZE), 1e6f));

    // Once round the ring, a sound has lost its share of the 60 dB.
    loop_gain.set_target(fast_exp2(-9.96578428f * 0.25f * 0.001f * ring_time * scale / decay));
    // Modulation can carry the control past its range; an allpass whose gain reached 1 would no
    // longer die away.
    diffusion_gain.set_target(limit_range(0.7f * value(diffusion), -0.95f, 0.95f));
    buildup_gain.set_target(limit_range(0.7f * value(buildup), -0.95f, 0.95f));
    const float rate = storage->samplerate;
    highs.set_target(damping_at(rate, limit_range(0.8f * value(high_damping), 0.01f, 0.99f)));
    // Here the coefficient is the share of the new value that is taken over, while for the highs
    // it is the share of the old one that is kept, hence the 1 minus.
    lows.set_target(1.f - damping_at(rate, 1.f - limit_range(0.2f * value(low_damping), 0.01f, 0.99f)));
    // In samples: a modulation of 1 swings by 240 either way at 48 kHz.
    swing.set_target(0.005f * storage->samplerate * limit_range(value(modulation), -3.f, 3.f));
    output.set(db_to_linear(value(width)), value(mix));
}

// Works in place. What goes into the ring is the input less the gain times the delayed sound, and
// the output adds the gain times that to the delayed sound. With a gain of 0 it is a plain delay.
void Reverb2Effect::Allpass::process(float* block, BlockRing::Delay length, const float* gain)
{
    alignas(16) float in[BLOCK_SIZE], scratch[BLOCK_SIZE];
    const float* out = ring.before(length, scratch);
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        const f4 g = f4::load(gain + i), y = f4::load_unaligned(out + i);
        const f4 v = f4::load(block + i) - g * y;
        v.store(in + i);
        (y + g * v).store(block + i);
    }
    // Only now, since the whole block was read from behind the old end of the ring.
    ring.write_block(in);
}

// The delay moves in a straight line through the block, and a value between two samples is
// interpolated. At 100.25, the sample 100 back counts for 0.75 and the one 101 back for 0.25. The
// shortest delay is a block and one sample, so even the last sample of the block finds both
// already written.
static void read_moving(const BlockRing& ring, int length, float earlier, float earlier_next, float* out)
{
    const float shortest = float(BLOCK_SIZE + 1), start = std::max(float(length) - earlier, shortest);
    const float step = (std::max(float(length) - earlier_next, shortest) - start) / float(BLOCK_SIZE);
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        const float delay = start + step * float(i);
        const int whole = int(delay);
        const float* x = ring.before(whole + 1 - i);
        out[i] = x[1] + (delay - float(whole)) * (x[0] - x[1]);
    }
}

// What each section hands on: its delay, read a little earlier or later as the movement goes.
void Reverb2Effect::read_ring(float (&out)[4][BLOCK_SIZE])
{
    alignas(16) float gain[BLOCK_SIZE], from[4], to[4];
    loop_gain.store_block(gain, BLOCK_QUADS);
    // The four sections swing a quarter of a cycle apart.
    const f4 places = f4(0.f, 0.25f, 0.5f, 0.75f);
    (fast_sin_2pi(float(phase) - places) * swing.current).store(from);
    // A cycle takes four seconds. The block goes from the old phase and swing to the new ones,
    // where the next block picks them up, so the delay never jumps.
    phase += 0.25 * BLOCK_SIZE * storage->dsamplerate_inv;
    (fast_sin_2pi(float(phase) - places) * swing.target).store(to);
    phase -= std::floor(phase);

    for (int k = 0; k < 4; ++k) {
        const BlockRing::Delay length = samples(section_times[k].delay);
        read_moving(sections[k].delay, length.to, from[k], to[k], out[k]);
        // After a change of size both lengths are read with the same movement, and the sound fades
        // from the old to the new.
        if (length.from != length.to) {
            float before[BLOCK_SIZE];
            read_moving(sections[k].delay, length.from, from[k], to[k], before);
            BlockRing::fade(before, out[k], out[k]);
        }
        mul_block(out[k], gain, out[k], BLOCK_QUADS);
    }
}

// Takes away highs, then lows, in all four sections side by side.
void Reverb2Effect::damp(float (&blocks)[4][BLOCK_SIZE])
{
    float high[BLOCK_SIZE], low[BLOCK_SIZE];
    highs.store_block(high, BLOCK_QUADS);
    lows.store_block(low, BLOCK_QUADS);
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        f4 x[4];
        for (int k = 0; k < 4; ++k) x[k] = f4::load(blocks[k] + i);
        transpose(x[0], x[1], x[2], x[3]);
        // Each vector is now one sample with a section in each lane, so the filters can go from
        // sample to sample with one state for each section.
        for (int n = 0; n < 4; ++n) {
            highs_damped = x[n] + high[i + n] * (highs_damped - x[n]);
            lows_damped += low[i + n] * (highs_damped - lows_damped);
            // The slower filter follows what the first lets through, and taking it away removes
            // the lows: a constant input ends up at 0.
            x[n] = highs_damped - lows_damped;
        }
        transpose(x[0], x[1], x[2], x[3]);
        for (int k = 0; k < 4; ++k) x[k].store(blocks[k] + i);
    }
}

void Reverb2Effect::process(float* left, float* right)
{
    update_controls();
    alignas(16) float in[BLOCK_SIZE], gain[BLOCK_SIZE];
    pre_delay_line.process(left, right, seconds(pre_delay) * storage->samplerate, in);

    diffusion_gain.store_block(gain, BLOCK_QUADS);
    for (int k = 0; k < 4; ++k) input[k].process(in, samples(input_times[k]), gain);

    alignas(16) float handed_on[4][BLOCK_SIZE], blocks[4][BLOCK_SIZE];
    read_ring(handed_on);
    // The way from the last section back to the first is one sample longer than the others. The
    // first sample of the block needs the last one of the block before, so carry is read here
    // before it is replaced.
    blocks[0][0] = in[0] + carry;
    for (int i = 1; i < BLOCK_SIZE; ++i) blocks[0][i] = in[i] + handed_on[3][i - 1];
    carry = handed_on[3][BLOCK_SIZE - 1];
    for (int k = 1; k < 4; ++k) add_block(in, handed_on[k - 1], blocks[k], BLOCK_QUADS);

    // The same array served the input allpasses until here; from now on it holds the buildup.
    buildup_gain.store_block(gain, BLOCK_QUADS);
    for (int k = 0; k < 4; ++k) {
        sections[k].first.process(blocks[k], samples(section_times[k].first), gain);
        sections[k].second.process(blocks[k], samples(section_times[k].second), gain);
    }
    // The damped sound is what goes into the delays, so every trip round the ring is damped again.
    damp(blocks);

    alignas(16) float wet_left[BLOCK_SIZE] = {}, wet_right[BLOCK_SIZE] = {};
    for (int k = 0; k < 4; ++k) {
        const auto& times = section_times[k];
        // One for each channel, as both taps are in use at once in the loop below.
        float scratch[2][BLOCK_SIZE];
        const float* tap_left = sections[k].delay.before(samples(times.tap_left), scratch[0]);
        const float* tap_right = sections[k].delay.before(samples(times.tap_right), scratch[1]);
        for (int i = 0; i < BLOCK_SIZE; ++i) {
            wet_left[i] += times.tap_gain * tap_left[i];
            wet_right[i] += times.tap_gain * tap_right[i];
        }
        // Last, for the taps above and read_ring before them count back from the end of the
        // previous block.
        sections[k].delay.write_block(blocks[k]);
    }
    output.process(wet_left, wet_right, left, right);
}
