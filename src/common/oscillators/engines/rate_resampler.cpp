/*
 * Reads a queue of samples at another rate, with a kernel of eight taps from a table made at
 * startup. Positions are fixed-point numbers with 32 bits of fraction, so they don't drift.
 * read_block counts on needs_input having become false, or its last kernels would reach past what
 * was added.
 */
#include "common/oscillators/engines/rate_resampler.h"

#include "common/dsp/lanes.h"
#include "common/oscillators/engines/building_blocks.h"

#include <cmath>
#include <numbers>

namespace quenna
{
namespace
{
// A Lanczos kernel of eight samples, for every fraction between two of them. The last row, for a whole
// sample, is the first one moved by one: so there is always a next row to go towards.
constexpr int steps_po2 = 10, steps = 1 << steps_po2;
struct Kernels
{
    alignas(16) float rows[steps + 1][8];

    Kernels()
    {
        for (int row = 0; row <= steps; ++row)
            for (int tap = 0; tap < 8; ++tap) {
                // Tap 3 is the sample at the position itself, which is why read_block begins three
                // samples before it.
                const double x = std::numbers::pi * (tap - 3 - double(row) / steps);
                const double kernel =
                    std::fabs(x) < 1e-7 ? 1. : 4. * std::sin(x) * std::sin(x / 4.) / (x * x);
                rows[row][tap] = float(std::fabs(x) < 4. * std::numbers::pi ? kernel : 0.);
            }
    }
};
const Kernels kernels;
}

EngineRateResampler::EngineRateResampler(double output_rate)
    : step(std::uint64_t(std::min(sample_rate / output_rate, longest_step) * 4294967296.))
{
}

void EngineRateResampler::read_block(float* main, float* second)
{
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        f4 x[4], y[4];
        for (int k = 0; k < 4; ++k) {
            const std::uint64_t place = position + (i + k) * step;
            const std::uint32_t fraction = std::uint32_t(place), row = fraction >> (32 - steps_po2);
            const float *a = kernels.rows[row], *b = kernels.rows[row + 1];
            // The top 10 bits of the fraction choose the row, the other 22 the way to the next.
            // For 1.5 / 1024 of a sample that is row 1 and a share of 0.5.
            const f4 share = float(fraction << steps_po2 >> 8) * (1.f / 16777216.f);
            const f4 first = f4::load(a) + share * (f4::load(b) - f4::load(a));
            const f4 last = f4::load(a + 4) + share * (f4::load(b + 4) - f4::load(a + 4));
            const float *from_out = out + whole(place) - behind, *from_aux = aux + whole(place) - behind;
            x[k] = first * f4::load_unaligned(from_out) + last * f4::load_unaligned(from_out + 4);
            y[k] = first * f4::load_unaligned(from_aux) + last * f4::load_unaligned(from_aux + 4);
        }
        sums(x[0], x[1], x[2], x[3]).store(main + i);
        sums(y[0], y[1], y[2], y[3]).store(second + i);
    }
    position += BLOCK_SIZE_OVERSAMPLED * step;

    // What no later kernel reaches is dropped. The position is at 3 and its old fraction again, so
    // three samples stay behind it. As a step is at most 4, done can't exceed count.
    const int done = whole(position) - behind;
    std::copy(out + done, out + count, out);
    std::copy(aux + done, aux + count, aux);
    count -= done;
    position -= std::uint64_t(done) << 32;
}
}
