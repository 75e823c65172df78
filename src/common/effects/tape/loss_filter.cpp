/*
 * Filters the sound with a symmetric impulse response computed from the speed and the head's
 * dimensions, then adds a resonant bump in the bass. set_params only stores what is wanted;
 * process compares it with what was last designed, computes a new response when they differ, and
 * crossfades to it over several blocks. Two responses take turns, and both read the same input
 * history.
 */
#include "common/effects/tape/loss_filter.h"

#include "common/dsp/approximations.h"
#include "common/dsp/ramp.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

using std::numbers::pi;

namespace tarndsp
{
int TapeLossFilter::latency(double samplerate)
{
    // Half the length of the response, about 0.54 ms: 24 samples at 44.1 kHz, 52 at 96 kHz, 216 at
    // most. prepare derives the order from it, so the reported delay and the real one agree.
    return std::min(int(24. * samplerate / 44100.), max_order / 2);
}

void TapeLossFilter::prepare(double rate)
{
    samplerate = rate;
    order = 2 * latency(samplerate);
    for (History& channel : history) std::fill_n(channel, std::size(channel), 0.f);
    head_bump.restart();
    fade = 0;
    is_first_block = true;
}

// A linear-phase response with what waves of each length on the tape lose.
void TapeLossFilter::calc_coefs(Response& response) const
{
    const int half = order / 2;
    const double speed = settings.speed * 0.0254, micrometre = 1e-6;
    float gains[max_order / 2];
    for (int k = 0; k < half; ++k) {
        // At 30 inches per second, or 0.762 m/s, a 10 kHz wave is 76 micrometres long. The floor
        // of 20 Hz keeps k = 0 from giving 0 / 0 below.
        const double wave_number = 2. * pi * std::max(20., k * samplerate / order) / speed;
        const double depth = wave_number * settings.thickness * micrometre;
        const double half_gap = 0.5 * wave_number * settings.gap * micrometre;
        // Spacing, thickness and gap each give a factor that nears 1 for long waves. expm1 stays
        // exact for a tiny depth. The gap factor is zero where a wave is as long as the gap: 2540
        // Hz for 10 micrometres at 1 inch per second.
        gains[k] = float(std::exp(-wave_number * settings.spacing * micrometre) * -std::expm1(-depth) /
                         depth * std::sin(half_gap) / half_gap);
    }

    // Symmetric around its centre. Every gain stands for a frequency and the next higher one.
    const float cycle = 1.f / float(order);
    // Four at a time may run past the order: a half of 26 also fills n = 26 and 27. The spare room
    // in Response takes these, and apply doesn't read them.
    for (int n = 0; n < half; n += 4) {
        const f4 distance = float(n) + f4(0.f, 1.f, 2.f, 3.f);
        f4 sum = f4::zero();
        // The sum of two neighbouring cosines is twice the product of one at their middle and one
        // at half their distance. The latter is the same for every k, so it is applied once after
        // the loop.
        for (int k = 0; k < half; ++k) sum += gains[k] * fast_cos_2pi(distance * ((float(k) + 0.5f) * cycle));
        (sum * fast_cos_2pi(distance * (0.5f * cycle)) * (2.f * cycle)).store_unaligned(response + half + n);
    }
    // This one has no mirror image within the order. Zero keeps the response symmetric around
    // half, which makes the delay exactly that.
    response[0] = 0.f;
    for (int n = 1; n < half; ++n) response[half - n] = response[half + n];
}

void TapeLossFilter::raise_bump(float* left, float* right)
{
    const float hertz = 50.8f * designed.speed / designed.gap;
    // Largest at 100 Hz and down to 1, no bump, from about 1033 Hz. Speed 30 with gap 10 gives 152
    // Hz and about 23 dB.
    const float gain = std::max(1.f, (1000.f - std::fabs(hertz - 100.f)) * 0.015f);
    head_bump.set(hertz, 0.5f, 6.02059991f * fast_log2(gain), 1. / samplerate);
    head_bump.process(left, right);
}

void TapeLossFilter::apply(const Response& response, float* left, float* right) const
{
    float* const out[] = {left, right};
    for (int side = 0; side < 2; ++side) {
        f4 sums[BLOCK_QUADS] = {};
        // Output is summed for the whole block, one response sample at a time, from the history
        // and not from the input, so left and right may be overwritten.
        for (int n = 0; n < order; ++n)
            for (int quad = 0; quad < BLOCK_QUADS; ++quad)
                sums[quad] += response[n] * f4::load_unaligned(history[side] + max_order - n + 4 * quad);
        for (int quad = 0; quad < BLOCK_QUADS; ++quad) sums[quad].store_unaligned(out[side] + 4 * quad);
    }
}

void TapeLossFilter::process(float* left, float* right)
{
    const float* const in[] = {left, right};
    for (int side = 0; side < 2; ++side) {
        float* const present = history[side] + max_order;
        if (is_first_block)
            std::fill_n(history[side], std::size(history[side]), in[side][0]); // a sound may be under way
        // The ranges can overlap, which a forward copy allows because the target comes first.
        std::copy_n(present - order + BLOCK_SIZE, order, present - order);
        std::copy_n(in[side], BLOCK_SIZE, present);
    }

    // A change during a fade waits until it ends, since both responses are heard until then. The
    // first block has nothing to fade from and designs the active one directly.
    if (is_first_block || (fade == 0 && settings != designed)) {
        fade = is_first_block ? 0 : fade_blocks;
        calc_coefs(responses[is_first_block ? active : 1 - active]);
        designed = settings;
        is_first_block = false;
    }
    apply(responses[active], left, right);
    if (fade > 0) {
        alignas(16) float next_left[BLOCK_SIZE], next_right[BLOCK_SIZE];
        apply(responses[1 - active], next_left, next_right);
        BlockLinearInterpolator weight;
        // The weight goes from 0 to 1/32 in the first block of a fade and from 31/32 to 1 in the
        // last, after which the responses swap roles without a jump.
        weight.restart_at(1.f - float(fade) / fade_blocks);
        weight.set_target(1.f - float(--fade) / fade_blocks);
        weight.fade_2_blocks_to(left, next_left, right, next_right, left, right, BLOCK_QUADS);
        if (fade == 0) active = 1 - active;
    }
    raise_bump(left, right);
}
}
