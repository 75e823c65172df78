/*
 * Feeds synthetic waves to the distortion, and in one test to the rotary effect too, and checks
 * the spectrum, peak or mean of what comes out. player.left holds the output of the latest play
 * call only, so the tests play a first stretch to settle the effect and then one to measure. The
 * sample index runs on between calls, which keeps the waves unbroken.
 */
#include "../support/effect_player.h"

#include <gtest/gtest.h>

#include <functional>
#include <numeric>

namespace
{
constexpr double rate = 48000.;

// Positions in slot.p. The explicit values skip parameters, so drive is 4 and feedback 5.
enum Parameters
{
    pre_gain,
    pre_frequency,
    pre_high_cut = 3,
    drive,
    feedback,
    post_high_cut = 9,
    model = 11
};

// The 300 blocks settle the effect; the 1500 returned are 48000 samples, one second, so a tone in
// whole hertz fits a whole number of waves.
std::vector<float> play_sine(std::vector<Sound::Setting> settings, double hertz, double level, bool cut)
{
    EffectPlayer player(fxt_distortion, settings);
    player.slot.p[pre_high_cut].deactivated = player.slot.p[post_high_cut].deactivated = !cut;
    const auto sine = [=](int, std::size_t i) {
        return level * std::sin(2. * std::numbers::pi * hertz / rate * double(i));
    };
    player.play(300, sine);
    player.play(1500, sine);
    return player.left;
}
}

TEST(Distortion, HasTheHarmonicsOfItsCurve)
{
    const struct
    {
        const char* name;
        int model;
        // The digital curve cancels the drive: 4 times the driven 1.5 is 8 times the plain 0.75.
        std::function<double(double)> curve;
    } models[] = {
        {"soft", 0, [](double x) { return std::tanh(x); }},
        {"hard", 1,
         [](double x) { return std::copysign(std::pow(std::tanh(std::pow(std::abs(x), 5.)), 0.2), x); }},
        {"sine", 3, [](double x) { return std::sin(std::numbers::pi / 2. * x); }},
        {"digital", 4, // undriven
         [](double x) { return std::abs(x) < 1. / 32. ? 0. : (std::round(4. * x + 0.5) - 0.5) / 8.; }},
    };
    for (const auto& m : models) {
        // 6.0206 dB doubles 0.75 to the 1.5 that the curve is given below.
        const auto played = play_sine({{drive, 6.0206f}, {model, float(m.model)}}, 50., 0.75, false);
        for (const int harmonic : {1, 2, 3, 5, 7}) {
            double expected = 0.;
            for (int i = 0; i < 10000; ++i) {
                const double phase = 2. * std::numbers::pi * (i + 0.5) / 10000.;
                // Projects the curve's answer onto the harmonic's sine; 1/5000 is two over the
                // number of points. All four curves are odd, so the second harmonic is expected at
                // zero.
                expected += m.curve(1.5 * std::sin(phase)) * std::sin(harmonic * phase) / 5000.;
            }
            EXPECT_NEAR(partial(played, 50. * harmonic, rate).amplitude, std::abs(expected), 0.004)
                << m.name << ", harmonic " << harmonic;
        }
    }
}

TEST(Distortion, KeepsAliasesDown)
{
    const double hertz = 5013.;
    const auto played = play_sine({{drive, 12.f}, {model, 1.f}, {pre_high_cut, 66.f}, {post_high_cut, 66.f}},
                                  hertz, 0.7, true);
    const double fundamental = partial(played, hertz, rate).amplitude;
    for (int harmonic = 7; harmonic <= 19; harmonic += 2) { // these fold back into the audible range
        // The seventh harmonic, 35091 Hz, folds to 12909 Hz. The fifth would land at 22935 Hz, too
        // high to hear, so the loop starts after it.
        const double alias = std::abs(std::remainder(harmonic * hertz, rate));
        EXPECT_LT(decibels(partial(played, alias, rate).amplitude / fundamental), -45.) << harmonic;
    }
}

TEST(Distortion, NeitherRunsAwayNorRestsBesideZero)
{
    for (int kind = 0; kind < 5; ++kind)
        for (const float amount : {-1.f, 1.f}) {
            EffectPlayer player(fxt_distortion, {{drive, -24.f}, {feedback, amount}, {model, float(kind)}});
            player.play(600, [](int, std::size_t i) { return std::sin(0.05 * double(i)); });
            EXPECT_LT(peak(player.left), 100.f) << kind;
            player.set(feedback, 0.f);
            player.play_silence(1000);
            // Replaces player.left, so that the peak shows the state of rest and not the decay
            // leading to it.
            player.play_silence(1);
            EXPECT_LT(peak(player.left), 1e-4f) << kind;
        }
}

// Its steps are never at zero.
TEST(DigitalWaveshapers, MakeNothingOfSilence)
{
    const struct
    {
        int type, drive, model;
        float amount;
    } effects[] = {{fxt_distortion, 4, 11, 24.f}, {fxt_rotary, 4, 5, 1.f}};
    for (const auto& e : effects) {
        EffectPlayer player(e.type, {{e.drive, e.amount}, {e.model, 4.f}});
        player.slot.p[e.drive].deactivated = false;
        // A wave takes 100 samples, so the 25 blocks of 32 played last average to about zero
        // unless an offset creeps in.
        const auto tone = [](int, std::size_t i) {
            return 0.1 * std::sin(0.02 * std::numbers::pi * double(i));
        };
        player.play(100, tone);
        player.play_silence(1500);
        player.play_silence(1);
        EXPECT_LT(peak(player.left), 1e-6f) << e.type;

        player.play(25, tone); // eight whole waves, without a thump
        EXPECT_GT(peak(player.left), 0.05f);
        const double sum = std::accumulate(player.left.begin(), player.left.end(), 0.);
        EXPECT_LT(std::abs(sum / 800.), 0.03) << e.type;
    }
}

TEST(Distortion, HasItsSecondEqualiserBehindTheCurve)
{
    enum
    {
        post_gain = 6,
        post_frequency
    };
    const auto level = [](float gain) {
        // Even a fourfold gain only reaches about 0.04, so the curve hardly bends the sine and the
        // ratio of levels is the equaliser's gain.
        return rms(play_sine({{post_gain, gain}, {post_frequency, 0.f}, {drive, 0.f}}, 440., 0.01, false));
    };
    EXPECT_NEAR(decibels(level(12.f) / level(0.f)), 12., 0.5);
}

// A wave that is higher than deep loses more on that side, whatever the curve.
TEST(Distortion, LeavesNoOffset)
{
    for (int kind = 0; kind <= 4; ++kind) {
        EffectPlayer player(fxt_distortion, {{drive, 12.f}, {model, float(kind)}});
        const auto lopsided = [](int, std::size_t i) {
            const double phase = 2. * std::numbers::pi * double(i) / 320.;
            // Rises to 0.5 but falls only to about -0.256, around a mean of zero. One wave is 320
            // samples, so 100 blocks hold ten.
            return 0.3 * std::cos(phase) + 0.2 * std::cos(2. * phase);
        };
        player.play(1500, lopsided);
        player.play(100, lopsided); // whole waves
        const double sum = std::accumulate(player.left.begin(), player.left.end(), 0.);
        EXPECT_NEAR(sum / double(player.left.size()), 0., 0.002) << kind;
    }
}
