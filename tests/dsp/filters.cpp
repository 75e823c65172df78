/*
 * Measures filters from the outside, mostly by sending sines through them and comparing the level
 * that comes out with the expected one. A process is wrapped in a function that changes a stereo
 * block in place; response drives it until it has settled and returns its gain, which decibels
 * turns into a level. Filters keep state between blocks, so nearly every measurement begins with a
 * fresh one. Other tests follow coefficients that glide or leap, check that block and sample paths
 * agree, and take a sine through a change of rate and back.
 */
#include "common/dsp/biquad.h"
#include "common/dsp/block_size.h"
#include "common/dsp/character_filter.h"
#include "common/dsp/moving_cut.h"
#include "common/dsp/resampler.h"
#include "common/dsp/smoothing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

namespace
{
double decibels(double gain)
{
    // The small addend keeps silence finite: a gain of 0 gives -240 dB, the level that the closed
    // high-pass below is expected to have.
    return 20. * std::log10(gain + 1e-12);
}

// Level of a sine of that frequency (cycles for each sample) behind a stereo process in blocks of 32 samples,
// once it has settled. The right channel gets twice the level, so channels that mix show.
double response(double frequency, const std::function<void(float*, float*)>& process)
{
    const int measured = 200 * BLOCK_SIZE;
    // Only whole cycles give a mean power that doesn't depend on the phase. With 6400 measured
    // samples 0.0005 would be 3.2 cycles, so 3 are used.
    frequency = std::round(frequency * measured) / measured; // whole cycles
    double left_power = 0., right_power = 0.;
    for (int block = 0; block < 400; ++block) {
        alignas(16) float left[BLOCK_SIZE], right[BLOCK_SIZE];
        for (int i = 0; i < BLOCK_SIZE; ++i) {
            // The phase counts on over the blocks, so the filter hears one unbroken sine.
            left[i] = float(std::sin(2. * M_PI * frequency * (block * BLOCK_SIZE + i)));
            right[i] = 2.f * left[i];
        }
        process(left, right);
        // The first half of the blocks only lets the filter settle.
        if (block < 200) continue;
        for (int i = 0; i < BLOCK_SIZE; ++i) {
            left_power += left[i] * left[i];
            right_power += right[i] * right[i];
        }
    }
    // Twice the level is four times the power. The fixed part of the tolerance serves filters that
    // let almost nothing through.
    EXPECT_NEAR(right_power, 4. * left_power, 1e-3 * right_power + 1e-6);
    // A sine of full scale has a mean power of 0.5, so an unchanged signal gives a gain of 1.
    return std::sqrt(left_power / (0.5 * measured));
}

// Takes the filter by value, so the caller's own state stays as it was.
double response(BiquadFilter filter, double frequency)
{
    return response(frequency, [&](float* left, float* right) { filter.process_block(left, right); });
}

// Filters that were just told their first coefficients.
template <class Maker> BiquadFilter made(Maker maker)
{
    // A new filter takes its first coefficients without a glide, so it is measured at its final
    // setting. Further calls in the maker start a glide from there.
    BiquadFilter filter;
    maker(filter);
    return filter;
}

TEST(BiquadFilter, Responses)
{
    // Coefficients take the frequency in radians for each sample, response takes it in cycles.
    // This is 0.05 cycles.
    const double at = 2. * M_PI * 0.05;
    const struct
    {
        const char* name;
        std::function<void(BiquadFilter&)> make;
        // Expected levels and tolerances are in decibels. At its cutoff a filter has the gain of
        // its resonance: 0.7071 is -3.01 dB and 4 is 12.04 dB. A peak one octave wide has half its
        // decibels at the edges, a factor of sqrt(2) to either side. Cutoffs of 3.2 lie above pi,
        // half the rate, where a high-pass closes and a low-pass opens fully.
        double frequency, expected, tolerance;
    } cases[] = {
        {"low-pass passes", [=](auto& f) { f.coeff_lowpass(at, 0.7071); }, 0.002, 0., 0.01},
        {"low-pass cutoff", [=](auto& f) { f.coeff_lowpass(at, 0.7071); }, 0.05, -3.01, 0.02},
        {"low-pass resonance", [=](auto& f) { f.coeff_lowpass(at, 4.); }, 0.05, 12.04, 0.02},
        {"low-pass slope", [=](auto& f) { f.coeff_lowpass(at, 0.7071); }, 0.2, -26.5, 1.},
        {"high-pass passes", [=](auto& f) { f.coeff_highpass(at, 0.7071); }, 0.45, 0., 0.05},
        {"high-pass cutoff", [=](auto& f) { f.coeff_highpass(at, 0.7071); }, 0.05, -3.01, 0.02},
        {"high-pass slope", [=](auto& f) { f.coeff_highpass(at, 0.7071); }, 0.005, -40., 0.3},
        {"corrected low-pass passes", [=](auto& f) { f.coeff_lowpass_corrected(at, 0.7071); }, 0.002, 0.,
         0.01},
        {"corrected low-pass near its end", [=](auto& f) { f.coeff_lowpass_corrected(at, 0.7071); }, 0.49,
         -46., 1.},
        {"peak", [=](auto& f) { f.coeff_peak_eq(at, 1., 9.); }, 0.05, 9., 0.02},
        {"dip", [=](auto& f) { f.coeff_peak_eq(at, 1., -9.); }, 0.05, -9., 0.02},
        {"peak's lower edge", [=](auto& f) { f.coeff_peak_eq(at, 1., 9.); }, 0.05 / std::sqrt(2.), 4.5, 0.05},
        {"peak's upper edge", [=](auto& f) { f.coeff_peak_eq(at, 1., 9.); }, 0.05 * std::sqrt(2.), 4.5, 0.05},
        {"far from the peak", [=](auto& f) { f.coeff_peak_eq(at, 1., 9.); }, 0.001, 0., 0.01},
        {"peak of nothing", [=](auto& f) { f.coeff_peak_eq(at, 1., 0.); }, 0.05, 0., 0.001},
        {"high-pass above half the rate", [](auto& f) { f.coeff_highpass(3.2, 0.7); }, 0.3, -240., 1.},
        {"low-pass above half the rate", [](auto& f) { f.coeff_lowpass(3.2, 0.7); }, 0.3, 0., 0.001},
        {"corrected one above half the rate", [](auto& f) { f.coeff_lowpass_corrected(3.2, 0.7); }, 0.3, 0.,
         0.001},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(decibels(response(made(c.make), c.frequency)), c.expected, c.tolerance) << c.name;
}

TEST(BiquadFilter, OneSampleAtATimeIsTheSameFilter)
{
    auto make = [](BiquadFilter& f) {
        f.coeff_lowpass(0.3, 2.);
        // Two settings in a row leave the filter in the middle of a glide, so the paths also have
        // to agree on how coefficients move from sample to sample.
        f.coeff_lowpass(1.3, 1.); // gliding meanwhile
    };
    // Each path needs its own filter from the same start, since processing changes the state.
    auto blocks = made(make), samples = made(make), mono = made(make);
    float left[BLOCK_SIZE], right[BLOCK_SIZE], alone[BLOCK_SIZE];
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        // Patterns of 7 and 5 samples keep the channels different, so a swap or a mix of their
        // states shows. The mono path gets the left signal.
        left[i] = alone[i] = float(i % 7) - 3.f;
        right[i] = float(i % 5) - 2.f;
    }
    float expected_left[BLOCK_SIZE], expected_right[BLOCK_SIZE];
    // Blocks are processed in place, so the unprocessed input is kept for the path that goes
    // sample by sample.
    std::copy_n(left, BLOCK_SIZE, expected_left);
    std::copy_n(right, BLOCK_SIZE, expected_right);
    blocks.process_block(expected_left, expected_right);
    mono.process_block_mono(alone);
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        samples.process_sample(left[i], right[i]);
        ASSERT_FLOAT_EQ(left[i], expected_left[i]);
        ASSERT_FLOAT_EQ(right[i], expected_right[i]);
        ASSERT_FLOAT_EQ(alone[i], expected_left[i]);
    }
}

TEST(BiquadFilter, NewCoefficientsGlideInAndTheFirstDoNot)
{
    // A plain gain shows the glide at the output.
    BiquadFilter filter;
    float left[BLOCK_SIZE], right[BLOCK_SIZE];
    auto last_of_block = [&] {
        std::fill_n(left, BLOCK_SIZE, 1.f);
        std::fill_n(right, BLOCK_SIZE, 1.f);
        filter.process_block(left, right);
        return left[BLOCK_SIZE - 1];
    };
    // The first three numbers divide and the last three multiply the signal; here only their
    // leading ones are set, so the gain is 2 / 2 = 1.
    filter.set_coefficients(2., 0., 0., 2., 0., 0.);
    EXPECT_FLOAT_EQ(last_of_block(), 1.f);
    filter.set_coefficients(1., 0., 0., 2., 0., 0.);
    // The gain now heads for 2 but has come only 12 percent of the way in one block. A step of
    // 0.004 of the remaining distance for each of 32 samples gives 1 - 0.996^32 = 0.12.
    EXPECT_NEAR(last_of_block(), 1.12f, 0.002f);
    // After a reset the next coefficients count as the first again, so the gain of 5 is there at
    // once.
    filter.reset();
    filter.set_coefficients(1., 0., 0., 5., 0., 0.);
    EXPECT_FLOAT_EQ(last_of_block(), 5.f);
}

// Equalisers are turned while music plays: whatever the knobs say, nothing may ring up or leave the numbers.
TEST(BiquadFilter, EqualiserIsStableEverywhere)
{
    // The frequencies run past pi, and the bandwidths include 0, the hardest case for a formula
    // that divides by the width.
    for (double omega = 0.002; omega < 3.7; omega *= 1.4)
        for (double bandwidth : {0., 0.05, 1., 5.})
            for (double gain : {-72., -24., -0.1, 0.1, 24., 72.}) {
                auto filter = made([=](BiquadFilter& f) { f.coeff_peak_eq(omega, bandwidth, gain); });
                // A single impulse in the left channel; afterwards the filter rings by itself, and
                // an unstable one would grow.
                float left[BLOCK_SIZE] = {1.f}, right[BLOCK_SIZE] = {};
                for (int block = 0; block < 200; ++block) {
                    filter.process_block(left, right);
                    for (float x : left)
                        ASSERT_LT(std::fabs(x), 1e4f) << omega << " " << bandwidth << " " << gain;
                    // The block now holds the filter's output, which must not be fed back in as
                    // input.
                    std::fill_n(left, BLOCK_SIZE, 0.f);
                }
            }
}

TEST(MovingCut, SoundsLikeTheBiquadOfItsKind)
{
    // The last frequency lies above pi, so the comparison includes how both kinds of filter behave
    // past half the rate.
    for (const double omega : {0.01, 0.3, 1.6, 3.05, 3.2})
        for (const double frequency : {0.002, 0.05, 0.3, 0.4}) {
            MovingCut low_cut, high_cut;
            low_cut.set_low_cut(omega);
            high_cut.set_high_cut(omega);
            // The filter comes by reference and keeps its state over the blocks of one
            // measurement.
            const auto cut = [&](MovingCut& filter) {
                return response(frequency, [&](float* l, float* r) { filter.process(l, r, BLOCK_SIZE); });
            };
            const auto biquad = [&](auto make) { return response(made(make), frequency); };
            // A low cut removes the bass, so its partner is the high-pass; the high cut belongs to
            // the corrected low-pass.
            EXPECT_NEAR(cut(low_cut), biquad([=](auto& f) { f.coeff_highpass(omega, 0.707); }), 0.005)
                << omega;
            EXPECT_NEAR(cut(high_cut), biquad([=](auto& f) { f.coeff_lowpass_corrected(omega, 0.707); }),
                        0.005)
                << omega;
        }
}

// However far they leap, in a sound of full scale.
TEST(MovingCut, NeverBursts)
{
    for (void (MovingCut::*const set)(double) : {&MovingCut::set_low_cut, &MovingCut::set_high_cut})
        for (const double low : {0.001, 0.01, 0.1})
            for (const double high : {0.3, 1.6, 3.5}) {
                MovingCut filter;
                float peak = 0.f;
                // The cutoff leaps every 20 blocks, which is 640 samples. The square wave turns
                // every 300, so the leaps meet it at different places.
                for (int block = 0; block < 400; ++block) {
                    (filter.*set)(block / 20 % 2 ? low : high);
                    float left[BLOCK_SIZE], right[BLOCK_SIZE];
                    for (int i = 0; i < BLOCK_SIZE; ++i) {
                        const int sample = block * BLOCK_SIZE + i;
                        left[i] = sample / 300 % 2 ? 1.f : -1.f;
                        right[i] = float(std::sin(0.05 * sample));
                    }
                    filter.process(left, right, BLOCK_SIZE);
                    for (int i = 0; i < BLOCK_SIZE; ++i)
                        peak = std::max({peak, std::fabs(left[i]), std::fabs(right[i])});
                }
                EXPECT_LT(peak, 2.5f) << low << " " << high; // a square wave without its bass reaches 2.3
            }
}

TEST(HalfbandResampler, PassesBelowAQuarterOfTheRateAndStopsAbove)
{
    const struct
    {
        // The band between 0.2 and 0.28 of the rate, where the filter goes from open to closed, is
        // left out of the checks. Fewer stages or a gentler design stop less.
        int order;
        bool steep;
        double stopped; // decibels at 0.28 of the rate and above
    } cases[] = {{6, true, -104.}, {4, true, -68.}, {3, false, -60.}, {1, false, -15.}};
    for (const auto& c : cases) {
        for (double frequency : {0.001, 0.1, 0.2}) {
            // The rate stays the same here; only the filter that both changes of rate rely on is
            // measured.
            HalfbandResampler filter(c.order, c.steep);
            const double gain =
                response(frequency, [&](float* l, float* r) { filter.filter_block(l, r, BLOCK_SIZE); });
            EXPECT_NEAR(decibels(gain), 0., 0.02) << c.order << " " << frequency;
        }
        for (double frequency : {0.28, 0.33, 0.45}) {
            HalfbandResampler filter(c.order, c.steep);
            const double gain =
                response(frequency, [&](float* l, float* r) { filter.filter_block(l, r, BLOCK_SIZE); });
            EXPECT_LT(decibels(gain), c.stopped) << c.order << " " << frequency;
        }
    }
}

TEST(HalfbandResampler, ChangesTheRateWithoutImagesOrAliases)
{
    // The two that go down receive the same signal, but each needs a state of its own for their
    // outputs to match.
    HalfbandResampler up(6, true), down(6, true), down_in_place(6, true);
    double error = 0., power = 0.;
    std::vector<double> in, out;
    for (int block = 0; block < 300; ++block) {
        float left[32], right[32], left_os[64], right_os[64], left_back[32], right_back[32];
        for (int i = 0; i < 32; ++i) {
            left[i] = float(std::sin(0.7 * (32 * block + i)));
            // An inverted right channel has to stay the exact mirror of the left one.
            right[i] = -left[i];
        }
        // The length is that of the doubled rate: 32 samples in, 64 out.
        up.upsample_block(left, right, left_os, right_os, 64);
        for (int i = 0; i < 64; ++i) ASSERT_EQ(left_os[i], -right_os[i]);
        if (block >= 100) {
            // A sine at half the step: three samples of it always agree, an image would break that.
            for (int i = 1; i < 63; ++i) {
                // For a sine, sin(a + h) + sin(a - h) = 2 cos(h) sin(a). The input turns by 0.7
                // for each sample, so at twice the rate h is 0.35.
                const double e = left_os[i + 1] + left_os[i - 1] - 2. * std::cos(0.35) * left_os[i];
                error += e * e;
                power += left_os[i] * left_os[i];
            }
        }
        // This call has to come first, because the one after it overwrites the oversampled block
        // with its own result.
        down.downsample_block(left_os, right_os, 64, left_back, right_back);
        down_in_place.downsample_block(left_os, right_os, 64);
        for (int i = 0; i < 32; ++i) {
            ASSERT_EQ(left_back[i], left_os[i]);
            ASSERT_EQ(right_back[i], right_os[i]);
            out.push_back(left_back[i]);
        }
    }
    EXPECT_LT(decibels(std::sqrt(error / power)), -95.);
    // Going up halves the amplitude, so the root mean square is 0.5 / sqrt(2) = 0.354. The divisor
    // counts 62 inner samples in each of 200 blocks.
    EXPECT_NEAR(std::sqrt(power / (200. * 62.)), 0.5 / std::sqrt(2.), 1e-3);
    // The first 5000 samples are left out while the filters settle.
    for (size_t i = 5000; i + 1 < out.size(); ++i) // still the same sine, seamless over blocks
        ASSERT_NEAR(out[i + 1] + out[i - 1], 2. * std::cos(0.7) * out[i], 2e-5);
}

TEST(OnePoleLag, TakesItsFirstValueAtOnceAndGlidesToOthers)
{
    OnePoleLag<double> lag;
    lag.new_value(5.);
    EXPECT_EQ(lag.value, 5.);
    lag.new_value(7.);
    // Copied before the first step, so both lags make the same glide from 5 to 7.
    OnePoleLag<double> in_blocks = lag;
    // One step covers 0.004 of the distance: 5 + 0.004 * 2 = 5.008.
    EXPECT_NEAR(lag.process(), 5.008, 1e-9);

    // A block of steps at once is the same glide, before each step.
    float block[64];
    // Only the third block is kept, which begins after 128 steps. The single lag has made one step
    // above and makes 127 more to stand at the same place.
    for (int i = 0; i < 3; ++i) in_blocks.process_block(block);
    for (int i = 1; i < 128; ++i) lag.process();
    for (float x : block) {
        // Compared before the lag moves, because a block holds the value from before each step.
        ASSERT_NEAR(x, lag.value, 2e-5);
        lag.process();
    }
    EXPECT_NEAR(in_blocks.value, lag.value, 2e-5);
}

TEST(OscillatorCharacterFilter, ColoursTheTrebleOnly)
{
    for (const float rate : {44100.f, 96000.f}) {
        double gain[3];
        for (int character = 0; character < 3; ++character) {
            // The treble comes second on purpose: it overwrites the bass level, so the checks
            // after the loops see the gain at 0.4 of the rate.
            for (double frequency : {0.0005, 0.4}) {
                OscillatorCharacterFilter filter;
                filter.init(character, rate);
                gain[character] = decibels(
                    response(frequency, [&](float* l, float* r) { filter.process_block(l, r, 32); }));
                if (frequency < 0.1) {
                    EXPECT_NEAR(gain[character], 0., 0.01);
                }
            }
        }
        // Character 0 darkens, 1 leaves the sound alone and 2 brightens, at both rates.
        EXPECT_LT(gain[0], -6.);
        EXPECT_NEAR(gain[1], 0., 1e-4);
        EXPECT_GT(gain[2], 6.);
    }
}
}
