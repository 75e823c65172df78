/*
 * Fills one static object with lookup tables and hands them out through constant references, while
 * the functions at the end read them with interpolation. The work is done when the module is
 * loaded, or sooner if an initialiser elsewhere calls build_tables() first. Until then every entry
 * is zero.
 */
#include "common/dsp/tables.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{
using std::numbers::pi;

struct Tables
{
    float gain[512]; // of i - 384 decibels
    float portamento_exp[512];
    float portamento_log[512];
    float shapes[6][1024];
    alignas(16) float sinc[257][24];
    float sinc_delay[257][12];
    std::int16_t sinc_16[257][8];
    EqualTemperament pitch;
};

// Zero until build_tables() has run: no initialisation of its own that could come too late.
constinit Tables tables{};

double sinc(double x)
{
    return x == 0. ? 1. : std::sin(pi * x) / (pi * x);
}

// x from -width / 2 to width / 2.
double blackman(double x, double width)
{
    return 0.42 + 0.5 * std::cos(2. * pi * x / width) + 0.08 * std::cos(4. * pi * x / width);
}

void build_sinc_rows()
{
    // Row 256 is the end point of the last interval. Its values are those of row 0 moved on by one
    // tap: the peak lies at tap 5 in row 0 and at tap 6 in row 256.
    for (int row = 0; row <= 256; ++row) {
        const double fraction = row / 256.;
        for (int tap = 0; tap < 12; ++tap) {
            const double x = 5 - tap + fraction, window = blackman(x, 12.);
            const double step_cutoff = 0.455f, delay_cutoff = 0.85f;
            tables.sinc[row][tap] = float(window * step_cutoff * sinc(step_cutoff * x));
            tables.sinc_delay[row][tap] = float(window * delay_cutoff * sinc(delay_cutoff * x));
        }
        for (int tap = 0; tap < 8; ++tap) {
            const double x = 3 - tap + fraction;
            // 16384 stands for 1, reached at tap 3 of row 0. The conversion cuts off the fraction.
            tables.sinc_16[row][tap] = std::int16_t(float(blackman(x, 8.) * sinc(x)) * 16384.f);
        }
    }
    // Places 12 to 23 hold the slope towards the next row for 1/65536 of the way. This needs all
    // rows finished first; row 256 has no successor and keeps zeros.
    for (int row = 0; row < 256; ++row)
        for (int tap = 0; tap < 12; ++tap)
            tables.sinc[row][tap + 12] = (tables.sinc[row + 1][tap] - tables.sinc[row][tap]) / 65536.f;
}

void build_waveshapers()
{
    // The value of the asymmetric curve at x = 0, where y is 0.5. Subtracting it makes shape 3
    // pass through zero.
    const double asymmetric_offset = (std::exp(0.5) - std::exp(-0.6)) / (std::exp(-0.5) + std::exp(0.5));
    for (int i = 0; i < 1024; ++i) {
        const double x = (i - 512) / 32., y = x + 0.5;
        // The power of 0.2 needs a positive base, so the sign is left out here and put back by
        // copysign.
        const double hard = std::pow(std::tanh(std::pow(std::fabs(x), 5.)), 0.2);
        tables.shapes[1][i] = tables.shapes[5][i] = float(std::tanh(x));
        tables.shapes[2][i] = float(std::copysign(hard, x));
        tables.shapes[3][i] =
            float((std::exp(y) - std::exp(-1.2 * y)) / (std::exp(y) + std::exp(-y)) - asymmetric_offset);
        tables.shapes[4][i] = float(std::sin((i - 512) * pi / 512.));
    }
}

void build_curves()
{
    // Entry 384 of gain is 1, entry 256 of ratio is 1 and entry 268 is 2. The exponential
    // portamento curve is the logarithmic one turned by half a circle: one starts at exactly 0,
    // the other ends at exactly 1.
    for (int i = 0; i < 512; ++i) {
        const double bend = std::log2(1. + 10. * i / 512.) / std::log2(11.);
        tables.gain[i] = std::pow(10.f, float(i - 384) * 0.05f);
        tables.portamento_log[i] = float(bend);
        tables.portamento_exp[511 - i] = float(1. - bend);
        tables.pitch.ratio[i] = float(std::exp2((i - 256) / 12.));
        tables.pitch.inverse[i] = 1.f / tables.pitch.ratio[i];
    }
    for (int i = 0; i <= 1000; ++i) {
        tables.pitch.fine_ratio[i] = float(std::exp2(i / 12000.));
        tables.pitch.fine_inverse[i] = float(std::exp2(-i / 12000.));
    }
}

// Straight line between the entries around position, which wraps at the table's end.
template <int size> float interpolate(const float (&table)[size], float position)
{
    // The masks need a size that is a power of two, and position must not be negative, as the
    // conversion rounds towards zero.
    const int entry = int(position);
    const float fraction = position - float(entry);
    return (1.f - fraction) * table[entry & (size - 1)] + fraction * table[(entry + 1) & (size - 1)];
}
}

const float (&waveshapers)[6][1024] = tables.shapes;
const float (&sinc_table)[257][24] = tables.sinc;
const float (&sinc_table_delay)[257][12] = tables.sinc_delay;
const std::int16_t (&sinc_table_16)[257][8] = tables.sinc_16;
const EqualTemperament& equal_temperament = tables.pitch;

void build_tables()
{
    // A local static runs its initialiser once, even with several threads, so further calls cost
    // next to nothing.
    static const bool built = [] {
        build_sinc_rows();
        build_waveshapers();
        build_curves();
        return true;
    }();
    (void)built;
}

[[maybe_unused]] static const bool built_when_loaded = (build_tables(), true);

float db_to_linear(float db)
{
    // The upper limit keeps entry + 1 within the table: otherwise the loudest gain would blend
    // into the quietest. Below -384 decibels the result stays tiny but not zero.
    return interpolate(tables.gain, std::min(std::max(0.f, db + 384.f), 510.999f));
}
float portamento_curve_exp(float progress)
{
    // A progress of 1 reads entry 511 with fraction 0, so the wrapped neighbour has no weight.
    // Progress has to stay within 0 to 1.
    return interpolate(tables.portamento_exp, 511.f * progress);
}
float portamento_curve_log(float progress)
{
    return interpolate(tables.portamento_log, 511.f * progress);
}

float lookup_waveshape(int type, float x)
{
    const float position = x * 32.f + 512.f;
    // Written as a negation so that NaN ends here too and is never converted to an integer. From x
    // = 15.9375 on, every type gives 1.
    if (!(position < 1022.f)) return 1.f;
    if (position < 1.f) return -1.f;
    return interpolate(tables.shapes[type], position);
}
