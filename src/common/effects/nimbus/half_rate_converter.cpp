/*
 * Halves and doubles the rate of stereo blocks with one symmetric low pass, split into its even
 * and odd taps. Only the samples that count are computed: down leaves out every second result, up
 * leaves out the zeros between the samples. Each line keeps the end of the previous block in front
 * of the new one, so both ways run on without a seam as long as each is called once per block.
 */
#include "common/effects/nimbus/half_rate_converter.h"

#include "common/dsp/lanes.h"

#include <algorithm>
#include <array>

namespace
{
// A symmetric low pass of 45 taps, in two rows: every second tap each.
constexpr int taps = 23; // of the even row; the odd one has one less

constexpr std::array<float, taps> row(int first)
{
    constexpr float until_middle[23] = {
        -0.00069286069f, -0.0058946828f, 0.00043939039f, 0.0053520100f,  0.0018335755f, -0.0071038529f,
        -0.0052755778f,  0.0079990597f,  0.010298797f,   -0.0071911258f, -0.016757634f, 0.0036282660f,
        0.024237493f,    0.0040203268f,  -0.032088228f,  -0.017755169f,  0.039474122f,  0.042006109f,
        -0.045536786f,   -0.092706181f,  0.049524423f,   0.31578693f,    0.45280322f};
    std::array<float, taps> values{};
    // The second half mirrors the first around tap 22: k = 24 takes tap 20. The odd row ends after
    // 22 values, and its last one stays zero.
    for (int i = 0, k = first; k < 45; ++i, k += 2) values[i] = until_middle[k > 22 ? 44 - k : k];
    return values;
}
constexpr std::array<float, taps> even_taps = row(0), odd_taps = row(1);

// Four samples of what a row makes of a line, from `newest` on.
f4 filter(const std::array<float, taps>& row, const float* newest)
{
    f4 sum = f4::zero();
    // Lane n gets row[i] times the sample i before newest[n]. This reaches 22 samples back, which
    // the 24 that a line keeps will cover.
    for (int i = 0; i < taps; ++i) sum += row[i] * f4::load_unaligned(newest - i);
    return sum;
}
}

float* HalfRateConverter::Line::next_block()
{
    // Moves the last 24 samples to the front. The caller must then fill the whole half block
    // behind them before it filters.
    std::copy_n(samples + half_block, past, samples);
    return samples + past;
}

void HalfRateConverter::down(const float* left, const float* right, float* half_left, float* half_right)
{
    const float* const in[] = {left, right};
    float* const out[] = {half_left, half_right};
    for (int side = 0; side < 2; ++side) {
        float *const even = channels[side].even.next_block(), *const odd = channels[side].odd.next_block();
        for (int i = 0; i < half_block; ++i) {
            even[i] = in[side][2 * i];
            odd[i] = in[side][2 * i + 1];
        }
        // A result belongs to the odd input sample 2i + 1. Going back from there, even taps meet
        // odd samples and odd taps meet even ones, hence the crossed pairs.
        for (int i = 0; i < half_block; i += 4)
            (filter(even_taps, odd + i) + filter(odd_taps, even + i)).store(out[side] + i);
    }
}

void HalfRateConverter::up(const float* half_left, const float* half_right, float* left, float* right)
{
    const float* const in[] = {half_left, half_right};
    float* const out[] = {left, right};
    for (int side = 0; side < 2; ++side) {
        float* const slow = channels[side].slow.next_block();
        std::copy_n(in[side], half_block, slow);
        for (int i = 0; i < half_block; i += 4) {
            // Each row adds up to about a half, as zeros would stand at the other row's taps.
            // Doubling brings the level back.
            const f4 even = 2.f * filter(even_taps, slow + i), odd = 2.f * filter(odd_taps, slow + i);
            alternate_low(even, odd).store(out[side] + 2 * i);
            alternate_high(even, odd).store(out[side] + 2 * i + 4);
        }
    }
}
