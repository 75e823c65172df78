/*
 * Compares the measured gain of filters with formulas for analog circuits. Each case names a
 * filter, its resonance and a formula in s, the frequency relative to the cutoff on the imaginary
 * axis. The test sends an impulse through a new filter, takes one frequency out of what comes back
 * and compares the two levels in decibels.
 */
#include "filter_under_test.h"

#include "common/parameters/filter_types.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>

// Quiet signals see every filter as linear: its frequency response must be that of the circuit it stands for.

namespace
{
using Complex = std::complex<double>;

// Sends in one impulse and sums the output against a rotating phase, which is the Fourier
// transform at a single frequency. Dividing by the height of the impulse leaves the gain. At 88200
// Hz the 40000 samples last about 0.45 s, and what rings on after that is not counted. The filter
// must have begun a block and be at rest.
Complex measure(FilterUnderTest& filter, double frequency, double rate)
{
    constexpr float quiet = 1e-3f;
    const Complex turn = std::polar(1., -2. * std::numbers::pi * frequency / rate);
    Complex sum = 0., phase = 1.;
    for (int i = 0; i < 40000; ++i, phase *= turn)
        sum += double(filter(i == 0 ? quiet : 0.f).first()) * phase;
    return sum / double(quiet);
}

Complex poles(Complex s, int count)
{
    return 1. / std::pow(1. + s, count);
}
// Two poles with resonance q. At the cutoff s is i, 1 + s * s vanishes and the gain is q itself:
// 2.5 gives 8 dB.
Complex low(Complex s, double q)
{
    return 1. / (1. + s / q + s * s);
}
// Four equal poles in a feedback loop, with the output taken after the given number of them. Each
// pole that is not passed comes back as a factor in the numerator. At s = 0 the gain is 1 / (1 +
// feedback), so 1.75 gives 1 / 2.75, which the factors in the cases partly make up for.
Complex ladder(Complex s, double feedback, int taken_after)
{
    return std::pow(1. + s, 4 - taken_after) / (std::pow(1. + s, 4) + feedback);
}
Complex diode_ladder(Complex s, double feedback)
{
    // At s = 0 only the feedback terms are left: a feedback of 8 gives 3.4 / 9, or about 0.38.
    return (1. + 0.3 * feedback) /
           (1. + 16. * s + 40. * s * s + 32. * s * s * s + 8. * s * s * s * s + feedback);
}
// s is i times the frequency in cutoffs, so a comb's echo comes 2 pi later.
Complex echoes(Complex s, double feedback)
{
    // At the cutoff the echo is a whole turn late and equals 1, so a feedback of 0.5 gives 1 / (1
    // - 0.5) = 2. An octave below it is half a turn late, and -1 / 1.5 remains.
    const Complex echo = std::exp(-2. * std::numbers::pi * s);
    return echo / (1. - feedback * echo);
}

struct Case
{
    FilterType type;
    int subtype;
    float resonance;
    Complex (*response)(Complex s);
};

// The lambdas capture nothing, which lets them convert to the plain function pointer in Case. A
// factor before a formula is the level expected of the filter: 0.75 * low(s, 10.) is 7.5 at the
// cutoff, or 17.5 dB.
const Case cases[] = {
    {filter_lp_12, 0, 0.f, [](Complex s) { return poles(s, 2); }},
    {filter_lp_24, 0, 0.f, [](Complex s) { return poles(s, 4); }},
    {filter_hp_12, 0, 0.f, [](Complex s) { return s * s * poles(s, 2); }},
    {filter_hp_24, 0, 0.f, [](Complex s) { return std::pow(s, 4) * poles(s, 4); }},
    {filter_bp_24, 0, 0.f, [](Complex s) { return s * s * poles(s, 4); }},
    {filter_lp_12, 1, 0.f, [](Complex s) { return poles(s, 2); }},
    {filter_hp_24, 1, 0.f, [](Complex s) { return std::pow(s, 4) * poles(s, 4); }},
    {filter_lp_24, 1, 0.5f, [](Complex s) { return std::pow(0.875 * low(s, 1. / 0.95), 2); }},
    {filter_lp_12, 2, 0.f, [](Complex s) { return low(s, 0.2); }},
    {filter_lp_12, 2, 1.f, [](Complex s) { return 0.75 * low(s, 10.); }},
    {filter_bp_24, 2, 1.f, [](Complex s) { return std::pow(0.75 * s * low(s, 2.5), 2); }},
    {filter_notch_12, 0, 0.f, [](Complex s) { return (1. + s * s) * low(s, 0.2); }},
    {filter_notch_24, 1, 0.f, [](Complex s) { return std::pow((1. + s * s) * low(s, 0.5), 2); }},
    {filter_allpass, 0, 0.7f, [](Complex) { return Complex(1.); }},
    {filter_lp_legacy_ladder, 0, 0.f, [](Complex s) { return poles(s, 1); }},
    {filter_lp_legacy_ladder, 3, 0.f, [](Complex s) { return poles(s, 4); }},
    {filter_comb_positive, 1, 0.5f, [](Complex s) { return echoes(s, 0.5); }},
    {filter_comb_positive, 0, 0.f, [](Complex s) { return 0.5 + 0.5 * echoes(s, 0.); }},
    {filter_comb_negative, 1, 0.5f, [](Complex s) { return echoes(s, -0.5); }},
    {filter_lp_vintage_ladder, 0, 0.f, [](Complex s) { return 0.566 * poles(s, 4); }},
    {filter_lp_vintage_ladder, 2, 0.f, [](Complex s) { return poles(s, 4); }},
    {filter_lp_kestrix_12, 0, 0.8f, [](Complex s) { return 0.74 * low(s, 2.5); }},
    {filter_lp_kestrix_12, 0, -0.5f, [](Complex s) { return 0.74 * low(s, 1. / 3.); }}, // modulated
    {filter_hp_kestrix_12, 0, 0.8f, [](Complex s) { return 0.74 * s * s * low(s, 2.5); }},
    {filter_bp_kestrix_12, 0, 0.8f, [](Complex s) { return 0.37 * s * low(s, 2.5); }},
    {filter_notch_kestrix_12, 0, 0.8f, [](Complex s) { return 0.37 * (1. + s * s) * low(s, 2.5); }},
    {filter_lp_kestrix_24, 0, 0.5f, [](Complex s) { return 0.6 * 1.7875 * ladder(s, 1.75, 1); }},
    {filter_lp_kestrix_24, 2, 0.5f, [](Complex s) { return 0.6 * 1.7875 * ladder(s, 1.75, 3); }},
    {filter_lp_kestrix_24, 2, 1.1f, [](Complex s) { return 0.6 * 2.7325 * ladder(s, 3.85, 3); }},
    {filter_lp_k35, 0, 0.5f, [](Complex s) { return low(s, 1. / 1.02); }},
    {filter_lp_k35, 1, 0.5f, [](Complex s) { return low(s, 1. / 1.02); }},
    {filter_hp_k35, 0, 0.5f, [](Complex s) { return s * (1. + s) * low(s, 1. / 1.02); }},
    {filter_lp_diode_ladder, 3, 0.f, [](Complex s) { return 1.2 * diode_ladder(s, 0.); }},
    {filter_lp_diode_ladder, 3, 0.5f, [](Complex s) { return 1.2 * diode_ladder(s, 8.); }},
    {filter_bp_cutoff_warp, 0, 0.5f, [](Complex s) { return s * low(s, 2.35); }},
    {filter_notch_cutoff_warp, 5, 0.f, [](Complex s) { return std::pow((1. + s * s) * low(s, 0.1), 2); }},
    {filter_lp_resonance_warp, 0, 0.5f, [](Complex s) { return low(s, 2.35); }},
    {filter_hp_resonance_warp, 6, 0.f, [](Complex s) { return std::pow(s * s * low(s, 0.1), 3); }},
    {filter_allpass_resonance_warp, 3, 0.5f, [](Complex) { return Complex(1.); }},
};

double decibels(Complex response)
{
    // The floor of -60 dB keeps the logarithm finite. A notch formula is exactly 0 at its cutoff,
    // and there anything measured below the floor counts as equal.
    return 20. * std::log10(std::max(std::abs(response), 1e-3));
}
}

TEST(Response, MatchesTheCircuit)
{
    const TuningState tuning; // 44.1 kHz; filters run at twice that
    for (const Case& c : cases)
        for (const double octave : {-3., -1., -0.25, 0., 0.25, 1., 2.}) {
            const double ratio = std::exp2(octave);
            // A new filter for every frequency, so that no ringing from the last measurement gets
            // into the next.
            FilterUnderTest filter(tuning, c.type, c.subtype);
            filter.begin_block(0.f, c.resonance); // 440 Hz
            filter(0.f);
            const double measured = decibels(measure(filter, 440. * ratio, tuning.dsamplerate_os));
            // 0.3 dB allows a difference of about 3.5 percent in amplitude.
            EXPECT_NEAR(measured, decibels(c.response(Complex(0., ratio))), 0.3)
                << filter.name() << ", resonance " << c.resonance << ", " << octave
                << " octaves from the cutoff";
        }
}
