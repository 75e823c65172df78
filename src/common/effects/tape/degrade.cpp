/*
 * Makes the sound of worn tape in two independent processors. One adds hiss, then moves the treble
 * and the loudness at random; the other switches between clean and crinkled stretches of random
 * length. Both end up in the same one-pole low pass, whose pole glides across each block so that a
 * new corner in every block makes no steps. Lengths and random draws go by blocks, so the block
 * size sets how fast things waver.
 */
#include "common/effects/tape/degrade.h"

#include "common/dsp/approximations.h"
#include "common/dsp/tables.h"

#include <algorithm>
#include <cmath>

namespace tarndsp
{
void TapeDegradeFilter::prepare(double samplerate)
{
    // Turns hertz into the fraction of a full turn that stands for pi f / rate. 12 kHz at 48 kHz
    // gives 0.125, where sine and cosine are equal and the pole is 0.
    hertz_to_half_cycles = float(0.5 / samplerate);
    state[0] = state[1] = 0.f;
    is_first_block = true;
}

void TapeDegradeFilter::process(float* left, float* right, f4 corner)
{
    f4 s, c;
    fast_sin_cos_2pi(corner * hertz_to_half_cycles, s, c);
    const f4 next = (s - c) / (s + c);
    // There is no earlier pole to glide from after prepare, so the first block starts at its own.
    if (is_first_block) pole = next;
    is_first_block = false;

    // Only lanes 0 and 1 are used, for left and right.
    alignas(16) float now[4], step[4];
    pole.store(now);
    ((next - pole) * (1.f / BLOCK_SIZE)).store(step);
    float* const blocks[] = {left, right};
    for (int i = 0; i < BLOCK_SIZE; ++i)
        for (int side = 0; side < 2; ++side) {
            const float a = now[side] += step[side];
            // This gain follows the moving pole, so the lowest frequencies keep a gain of 1
            // wherever the corner is.
            const float x = (0.5f + 0.5f * a) * blocks[side][i];
            blocks[side][i] = x + state[side];
            state[side] = x - a * blocks[side][i];
        }
    // Set exactly, so that rounding in the steps above can't add up over the blocks.
    pole = next;
}

void TapeDegrade::prepare(double samplerate)
{
    // At half the rate the pole would reach 1, the edge of stability, so the corner stops a little
    // below.
    highest_corner = float(0.49 * samplerate);
    noise.restart();
    level.restart();
    filter.prepare(samplerate);
}

void TapeDegrade::process(float* left, float* right, float depth, float amount, float variance)
{
    noise.set_target(0.5f * depth * amount);
    // Looks at both ends of the ramp, so the block in which the hiss fades out still gets it.
    if (noise.current > 0.f || noise.target > 0.f) {
        alignas(16) float hiss[2][BLOCK_SIZE];
        for (auto& side : hiss)
            for (float& sample : side) sample = random.draw();
        noise.mac_2_blocks_to(hiss[0], hiss[1], left, right, BLOCK_QUADS);
    }

    // 2 to the power of 6.64385619 is 100: the corner is 20 kHz at amount 0, 2 kHz at 0.5 and 200
    // Hz at 1.
    const float corner = 200.f * fast_exp2((1.f - amount) * 6.64385619f);
    // At full variance the factors lie between about 0.17 and 1.83, so the corner stays above
    // zero.
    const f4 wavering = 1.f + variance / 0.6f * f4(random.draw(), random.draw(), 0.f, 0.f);
    filter.process(left, right, min(corner * wavering, highest_corner));

    // Full variance draws from -18 to 18 dB, but the cap lets the level rise by 3 dB at most.
    level.set_target_smoothed(db_to_linear(std::min(36.f * variance * random.draw(), 3.f)));
    level.multiply_2_blocks(left, right, BLOCK_QUADS);
}

void TapeChew::prepare(double rate)
{
    samplerate = float(rate);
    // With nothing left, the first block flips is_crinkled and draws a length.
    remaining = 0;
    is_crinkled = true; // starts with a clean stretch
    mix.restart();
    power.restart();
    power_lag.restart();
    log2_corner.restart();
    filter.prepare(rate);
}

// Samples of a stretch, which gets shorter with the frequency. Variance spreads the lengths.
int TapeChew::next_stretch(float frequency, float depth, float variance)
{
    const float density = std::pow(frequency, 0.1f);
    // Variance 0 makes the power 1, so the scale is one second; at 1 it is anything from zero to
    // two seconds.
    const float scale = std::pow(2.f * random.draw_01(), variance) * samplerate;
    const float shortest = 1.f - density;
    const float share = 0.8f * depth + 0.2f;
    const float longest =
        is_crinkled ? shortest + share - (share - 0.01f * depth - 0.001f) * density : 2.f - 1.99f * density;
    return int(scale * (shortest + random.draw_01() * (longest - shortest)));
}

void TapeChew::bend(float* block, const float* mixes, const float* powers) const
{
    // Only the sign bit is set. The logarithm takes the magnitude, and the sign is put back
    // afterwards.
    const f4 sign = f4(-0.f);
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        const f4 x = f4::load(block + i), m = f4::load(mixes + i);
        const f4 bent = fast_exp2(f4::load(powers + i) * fast_log2(abs(x))) | (x & sign);
        (x + m * (bent - x)).store(block + i);
    }
}

void TapeChew::process(float* left, float* right, float frequency, float depth, float variance)
{
    // Stretches are counted in whole blocks, so even a length of 0 lasts for one.
    if (remaining <= 0) {
        is_crinkled = !is_crinkled;
        remaining = next_stretch(frequency, depth, variance);
    }
    remaining -= BLOCK_SIZE;

    mix.set_target_smoothed(is_crinkled ? 1.f : 0.f);
    power.set_target(power_lag.next(1.f + depth * (1.f + 2.f * random.draw_01())));
    // The bend goes on into a clean stretch until the mix has faded out.
    if (depth > 0.f && (is_crinkled || mix.is_moving())) {
        alignas(16) float mixes[BLOCK_SIZE], powers[BLOCK_SIZE];
        mix.store_block(mixes, BLOCK_QUADS);
        power.store_block(powers, BLOCK_QUADS);
        bend(left, mixes, powers);
        bend(right, mixes, powers);
    }

    const float clean = std::min(0.49f * samplerate, 22000.f);
    // A depth of 0.15 lowers a clean corner of 22000 Hz to 19450 Hz.
    const float corner = is_crinkled ? clean - depth * (clean - 5000.f) : clean;
    // Smoothed as a logarithm, so the corner moves evenly in octaves. The filter also runs in
    // clean stretches, which keeps its state up to date.
    filter.process(left, right, fast_exp2(log2_corner.next(fast_log2(corner))));
}
}
