/*
 * Adds up many steps as short splines on a grid of half samples, then shapes them all with a
 * single filter. write() adds the collected steps to the sums, all with the gains of that moment,
 * so it has to run before the gains change. finish() writes the rest and adds the filtered sums to
 * the step buffer.
 */
#include "common/oscillators/dense_steps.h"

#include <algorithm>
#include <array>

DenseSteps::DenseSteps(StepBuffer& out) : out(out)
{
    // In mono the right half stays unset, and write() and finish() leave it alone.
    std::fill_n(sums, (out.stereo ? 2 : 1) * channel_length, 0.f);
}

void DenseSteps::write()
{
    // Four weights of a cubic B-spline in each row, for a step that lies t of the way between two
    // points. They add up to 1: at t = 0 they are 1/6, 4/6, 1/6 and 0.
    alignas(16) static constexpr auto splines = [] {
        std::array<float, 4 * rows> table{};
        for (int i = 0; i < rows; ++i) {
            const double t = double(i) / rows, u = 1. - t;
            table[4 * i] = float(u * u * u / 6.);
            table[4 * i + 1] = float((4. - 3. * t * t * (1. + u)) / 6.);
            table[4 * i + 2] = float((4. - 3. * u * u * (1. + t)) / 6.);
            table[4 * i + 3] = float(t * t * t / 6.);
        }
        return table;
    }();
    const bool stereo = out.stereo;
    const f4 gain_left = gains.left, gain_right = gains.right;
    for (int i = 0, count = collected; i < count; ++i) {
        // row counts floats in the table, not rows, so it has to be a multiple of 4.
        const f4 spline = height[i] * f4::load(splines.data() + row[i]);
        float *const left = sums + to[i], *const right = left + channel_length;
        (f4::load_unaligned(left) + gain_left * spline).store_unaligned(left);
        if (stereo) (f4::load_unaligned(right) + gain_right * spline).store_unaligned(right);
    }
    collected = 0;
}

void DenseSteps::finish()
{
    write();
    filter(sums, out.left);
    if (out.stereo) filter(sums + channel_length, out.right);
}

f4 DenseSteps::sum_at(const float* channel, int half_sample)
{
    // A channel is kept as four partial sums, sum_length apart, which come together only here.
    const float* const sum = channel + half_sample;
    return f4::load(sum) + f4::load(sum + sum_length) +
           (f4::load(sum + 2 * sum_length) + f4::load(sum + 3 * sum_length));
}

void DenseSteps::filter(const float* channel, float* out)
{
    // The filter and a spline together are the impulse of a single step: to -85 dB in what can be heard, and
    // with the same sum wherever the spline begins, as the integrator would make a rumble of the difference.
    constexpr float middle = 0.47312539f;
    // The filter is symmetric, and output i has its middle at half sample 2i - 9. Taps on even and
    // on odd half samples each add up to about 0.9995, which gives the equal sum.
    constexpr float at_halves[] = {0.41904639f, 0.13145408f, -0.03354258f, -0.01941535f, 0.00222124f};
    constexpr float at_wholes[] = {0.28449371f, 0.01737903f, -0.03608049f, -0.0039185f, 0.00132725f};
    // Output 0 reads back to index 3, so the zeros in front must stay at least nine long.
    constexpr int reach = 12, written = BLOCK_SIZE_OVERSAMPLED + 4, length = reach + StepBuffer::length + 4;

    alignas(16) float even[length], odd[length]; // half samples
    for (float* const samples : {even, odd}) {
        std::fill_n(samples, reach, 0.f);
        std::fill_n(samples + reach + written, length - reach - written, 0.f);
    }
    for (int i = 0; i < written; i += 4) {
        const f4 a = sum_at(channel, 2 * i), b = sum_at(channel, 2 * i + 4);
        even_lanes(a, b).store(even + reach + i);
        odd_lanes(a, b).store(odd + reach + i);
    }
    // In two rounds: the registers don't suffice for all taps.
    for (int i = 0; i < StepBuffer::length; i += 4) {
        const float* const half = even + reach + i - 5;
        f4 sum = f4::load(out + i);
        for (int k = 0; k < 5; ++k)
            sum += at_halves[k] * (f4::load_unaligned(half - k) + f4::load_unaligned(half + 1 + k));
        sum.store(out + i);
    }
    for (int i = 0; i < StepBuffer::length; i += 4) {
        const float* const whole = odd + reach + i - 5;
        f4 sum = f4::load(out + i) + middle * f4::load_unaligned(whole);
        for (int k = 0; k < 5; ++k)
            sum += at_wholes[k] * (f4::load_unaligned(whole - 1 - k) + f4::load_unaligned(whole + 1 + k));
        sum.store(out + i);
    }
}
