/*
 * Applies a straight ramp of gain, mix or pan to blocks, four samples at a time. The public
 * methods hand for_ramp a small body that gets the position of a quad and its four ramp values,
 * and stores the result. They only read current and target, so one ramp can serve several signals
 * in a block; set_target then makes the old target the next start.
 */
#include "common/dsp/ramp.h"

#include "common/dsp/lanes.h"

// Of the way, for each quad. A division would take as long as half of the ramp.
static inline float share_of(int quads)
{
    return quads == BLOCK_QUADS               ? 1.f / BLOCK_QUADS
           : quads == BLOCK_QUADS_OVERSAMPLED ? 1.f / BLOCK_QUADS_OVERSAMPLED
                                              : 1.f / float(quads);
}

// Calls body(first sample of the quad, gains of its four samples) for every quad.
template <class Body> static inline void for_ramp(float current, float target, int quads, Body body)
{
    const f4 per_quad = (target - current) * share_of(quads);
    // The first sample is already one step past current, and the last one lands on target. From 0
    // to 1 in 2 quads, per_quad is 0.5: the gains are 0.125, 0.25, 0.375, 0.5, then 0.625 up to 1.
    f4 gain = current + f4(0.25f, 0.5f, 0.75f, 1.f) * per_quad;
    for (int i = 0; i < 4 * quads; i += 4) {
        body(i, gain);
        // Rounding from these sums stays within the block, as the next one starts from the stored
        // target.
        gain += per_quad;
    }
}

void BlockLinearInterpolator::multiply_block(float* block, int quads) const
{
    multiply_block_to(block, block, quads);
}

void BlockLinearInterpolator::multiply_block_to(const float* src, float* dst, int quads) const
{
    for_ramp(current, target, quads,
             [=](int i, f4 gain) { (f4::load_unaligned(src + i) * gain).store_unaligned(dst + i); });
}

void BlockLinearInterpolator::multiply_2_blocks(float* left, float* right, int quads) const
{
    // At a steady gain of 1 the blocks would come out as they went in.
    if (current != 1.f || target != 1.f) multiply_2_blocks_to(left, right, left, right, quads);
}

void BlockLinearInterpolator::multiply_2_blocks_to(const float* left, const float* right, float* left_out,
                                                   float* right_out, int quads) const
{
    // Left is stored before right is loaded, so left_out must not overlap right; each output may
    // be its own input.
    for_ramp(current, target, quads, [=](int i, f4 gain) {
        (f4::load_unaligned(left + i) * gain).store_unaligned(left_out + i);
        (f4::load_unaligned(right + i) * gain).store_unaligned(right_out + i);
    });
}

void BlockLinearInterpolator::mac_block_to(const float* src, float* sum, int quads) const
{
    for_ramp(current, target, quads, [=](int i, f4 gain) {
        (f4::load_unaligned(sum + i) + f4::load_unaligned(src + i) * gain).store_unaligned(sum + i);
    });
}

void BlockLinearInterpolator::mac_2_blocks_to(const float* left, const float* right, float* left_out,
                                              float* right_out, int quads) const
{
    for_ramp(current, target, quads, [=](int i, f4 gain) {
        // Both sums are complete before either is stored, unlike in multiply_2_blocks_to.
        const f4 l = f4::load_unaligned(left_out + i) + f4::load_unaligned(left + i) * gain;
        const f4 r = f4::load_unaligned(right_out + i) + f4::load_unaligned(right + i) * gain;
        l.store_unaligned(left_out + i);
        r.store_unaligned(right_out + i);
    });
}

void BlockLinearInterpolator::fade_2_blocks_to(const float* a_left, const float* b_left, const float* a_right,
                                               const float* b_right, float* left_out, float* right_out,
                                               int quads) const
{
    for_ramp(current, target, quads, [=](int i, f4 mix) {
        // The two weights add up to 1, so a signal present in both a and b keeps its level
        // throughout.
        const f4 rest = 1.f - mix;
        const f4 l = f4::load_unaligned(b_left + i) * mix + f4::load_unaligned(a_left + i) * rest;
        const f4 r = f4::load_unaligned(b_right + i) * mix + f4::load_unaligned(a_right + i) * rest;
        l.store_unaligned(left_out + i);
        r.store_unaligned(right_out + i);
    });
}

void BlockLinearInterpolator::store_block(float* dst, int quads) const
{
    for_ramp(current, target, quads, [=](int i, f4 value) { value.store_unaligned(dst + i); });
}

void BlockLinearInterpolator::pan_2_blocks(const float* left, const float* right, float* left_out,
                                           float* right_out, int quads) const
{
    for_ramp(current, target, quads, [=](int i, f4 pan) {
        const f4 l = f4::load_unaligned(left + i), r = f4::load_unaligned(right + i);
        // Pan runs from -1 to 1, and one of these two is always 0. At 0.5, left keeps half of
        // itself and right gains the other half; at -1, left holds l + r and right is silent.
        const f4 to_right = max(pan, 0.f), to_left = min(pan, 0.f);
        ((1.f - to_right) * l - to_left * r).store_unaligned(left_out + i);
        ((1.f + to_left) * r + to_right * l).store_unaligned(right_out + i);
    });
}
