/*
 * Applies simple arithmetic to whole blocks of samples: clearing, copying, mixing, scaling,
 * clipping, finding the peak and converting to and from 16 bits. Most float operations hand a
 * small function to for_quads, which runs it on four samples at a time; the 16-bit ones go sample
 * by sample.
 */
#include "common/dsp/block_ops.h"

#include "common/dsp/approximations.h"

// f(quad of a, ...) into the same place of out, for every quad.
template <class F, class... In> static inline void for_quads(float* out, int quads, F f, const In*... in)
{
    // Each quad is loaded from all inputs before its result is stored, so out may be one of the
    // inputs. With no inputs, f is called without arguments.
    for (int i = 0; i < 4 * quads; i += 4) f(f4::load_unaligned(in + i)...).store_unaligned(out + i);
}

void clear_block(float* dst, int quads)
{
    std::fill_n(dst, 4 * quads, 0.f);
}

void clear_block_antidenormal(float* dst, int quads)
{
    // Far above the denormal range, and each quad adds up to zero.
    for_quads(dst, quads, [] { return f4(-1e-15f, -1e-15f, 1e-15f, 1e-15f); });
}

void copy_block(const float* src, float* dst, int quads)
{
    for_quads(
        dst, quads, [](f4 x) { return x; }, src);
}

void accumulate_block(const float* src, float* dst, int quads)
{
    for_quads(
        dst, quads, [](f4 sum, f4 x) { return sum + x; }, dst, src);
}

void add_block(const float* a, const float* b, float* out, int quads)
{
    for_quads(
        out, quads, [](f4 x, f4 y) { return x + y; }, a, b);
}

void mul_block(const float* a, const float* b, float* out, int quads)
{
    for_quads(
        out, quads, [](f4 x, f4 y) { return x * y; }, a, b);
}

void mul_block_scalar(const float* src, float factor, float* dst, int quads)
{
    for_quads(
        dst, quads, [factor](f4 x) { return x * factor; }, src);
}

void hardclip_block(float* block, int quads)
{
    for_quads(
        block, quads, [](f4 x) { return clamp(x, -1.f, 1.f); }, block);
}

void hardclip_block8(float* block, int quads)
{
    for_quads(
        block, quads, [](f4 x) { return clamp(x, -8.f, 8.f); }, block);
}

void softclip_block(float* block, int quads)
{
    // Reaches its full height of 1.5 - 4/27 * 3.375 = 1 at an input of 1.5, where the curve is
    // flat.
    for_quads(
        block, quads, [](f4 x) { return soft_clip(x); }, block);
}

float get_absmax_block(const float* block, int quads)
{
    // Starting from zero makes an empty block return 0.
    f4 largest = f4::zero();
    for (int i = 0; i < 4 * quads; i += 4) largest = max(largest, abs(f4::load_unaligned(block + i)));
    return largest_lane(largest);
}

void float_to_int16_block(const float* src, std::int16_t* dst, int count)
{
    // 1.0 would give 16384 and is limited to 16383; fractions are cut off towards zero.
    for (int i = 0; i < count; ++i)
        dst[i] = std::int16_t(std::min(std::max(-16384.f, src[i] * 16384.f), 16383.f));
}

void int16_to_float_block(const std::int16_t* src, float* dst, int count)
{
    for (int i = 0; i < count; ++i) dst[i] = float(src[i]) * (1.f / 16384.f);
}

void halve_int16_block(const std::int16_t* src, std::int16_t* dst, int count)
{
    // The shift rounds down: 3 becomes 1, but -3 becomes -2.
    for (int i = 0; i < count; ++i) dst[i] = std::int16_t(src[i] >> 1);
}
