/*
 * Measures how the EQ, graphic EQ and conditioner change the level of single tones, how they and
 * the tape effect behave when a setting jumps, and how the conditioner limits and places the
 * sound. Each player keeps its effect's state between calls, so a measurement depends on what was
 * played and set before it. Stretches played without a check let filters and smoothed settings
 * settle first.
 */
#include "../support/effect_player.h"
#include "common/base/random.h"

#include <gtest/gtest.h>

namespace
{
constexpr double rate = 48000.;

double sine(double hertz, std::size_t i)
{
    // The amplitude 0.25 is also the reference that gain_at divides by, so the two must change
    // together.
    return 0.25 * std::sin(2. * std::numbers::pi * hertz / rate * double(i));
}

// How much louder that frequency comes out, in decibels.
double gain_at(EffectPlayer& player, double hertz)
{
    // The same wave is played twice and only the second stretch is measured, after the answer to
    // the onset and to changed settings has died down.
    const auto signal = [=](int, std::size_t i) { return sine(hertz, i); };
    player.play(600, signal);
    player.play(600, signal);
    return decibels(partial(player.left, hertz, rate).amplitude / 0.25);
}
}

TEST(Equalisers, RaiseTheirFrequenciesOnly)
{
    const double hertz_6 = 440. * std::exp2(0.5); // the second band of the EQ
    // Half a bandwidth from its centre a band keeps half its decibels: a quarter of an octave off,
    // the narrow -24 dB band gives -12. A mix of -1 yields twice the input less the equalised
    // sound, 2 - 1.9953 = 0.0047, or about -46.6 dB. The conditioner halves the level at a
    // threshold of 0 dB, hence the -6.02.
    const struct
    {
        const char* name;
        int type;
        std::vector<Sound::Setting> settings;
        double hertz, decibels;
    } cases[] = {
        {"EQ, centre", fxt_eq, {{3, 12.f}}, hertz_6, 12.},
        {"EQ, an octave above", fxt_eq, {{3, 12.f}}, 2. * hertz_6, 6.},
        {"EQ, an octave below", fxt_eq, {{3, 12.f}}, hertz_6 / 2., 6.},
        {"EQ, far away", fxt_eq, {{3, 12.f}}, 40., 0.},
        {"EQ, narrow", fxt_eq, {{3, -24.f}, {5, 0.5f}}, hertz_6 * std::exp2(0.25), -12.},
        {"EQ, output", fxt_eq, {{9, -6.f}}, 1000., -6.},
        {"EQ, without what it would add",
         fxt_eq,
         {{3, 6.f}, {10, -1.f}},
         hertz_6,
         20. * std::log10(2. - 1.9953)},
        {"graphic EQ, 30 Hz", fxt_graphic_eq, {{0, -9.f}}, 30., -9.},
        {"graphic EQ, 1 kHz", fxt_graphic_eq, {{5, 9.f}}, 1000., 9.},
        {"graphic EQ, edge", fxt_graphic_eq, {{5, 9.f}}, 1000. * std::exp2(0.25), 4.5},
        {"graphic EQ, 16 kHz", fxt_graphic_eq, {{10, 9.f}}, 16000., 9.},
        {"graphic EQ, output", fxt_graphic_eq, {{11, 6.f}}, 500., 6.},
        {"conditioner, bass", fxt_conditioner, {{0, 6.f}, {4, 0.f}}, 77.8, 6. - 6.02},
        {"conditioner, treble", fxt_conditioner, {{1, -6.f}, {4, 0.f}}, 11840., -6. - 6.02},
    };
    for (const auto& c : cases) {
        EffectPlayer player(c.type, c.settings);
        EXPECT_NEAR(gain_at(player, c.hertz), c.decibels, 0.3) << c.name;
    }
}

// Without a click: what is left of the input beside the sine stays far below it.
TEST(Equalisers, SwitchBandsOffSmoothly)
{
    EffectPlayer player(fxt_eq, {{3, 12.f}});
    const auto signal = [](int, std::size_t i) { return sine(622.25, i); };
    player.play(600, signal);
    player.slot.p[3].deactivated = true;
    player.play(600, signal);
    // The second difference of a sine peaks at its amplitude times the squared phase step, here
    // about 0.0066 for the full 12 dB boost. A jump between samples would add its whole height and
    // break the limit.
    float largest_bend = 0.f;
    for (std::size_t i = 2; i < player.left.size(); ++i)
        largest_bend =
            std::max(largest_bend, std::abs(player.left[i] - 2.f * player.left[i - 1] + player.left[i - 2]));
    EXPECT_LT(largest_bend, 1.02 * 0.25 * 3.981 * std::pow(2. * std::numbers::pi * 622.25 / rate, 2.));
    EXPECT_NEAR(gain_at(player, 622.25), 0., 0.01);

    EXPECT_TRUE(player.slot.p[4].is_deactivated());
    // The band's other parameter has no switch of its own in use: it follows the one at index 3,
    // while the first band stays on.
    EXPECT_EQ(player.slot.p[4].get_deactivation_driver(), &player.slot.p[3]);
    EXPECT_FALSE(player.slot.p[1].is_deactivated());
}

// A band that a square wave moves up and down, in time with what rings in it.
TEST(Equalisers, HoldTheirLevelWhileABandLeaps)
{
    enum
    {
        eq_frequency = 1,
        tape_speed = 4,
        tape_gap = 5
    };
    const struct
    {
        int type;
        std::vector<Sound::Setting> settings;
        int parameter;
        float low, high;
        // Blocks spent at each value; 53 and 2 make a cycle of 1760 samples, about 27 leaps up a
        // second.
        int low_blocks, high_blocks;
        float rate;
    } cases[] = {
        {fxt_eq, {{0, 15.8f}, {2, 0.24f}}, eq_frequency, -59.f, -4.6f, 53, 2, 48000.f},
        {fxt_eq, {{0, 15.3f}, {2, 0.54f}}, eq_frequency, -59.9f, -21.9f, 11, 8, 96000.f},
        {fxt_tape, {{tape_gap, 10.f}}, tape_speed, 1.f, 30.f, 40, 40, 96000.f},
    };
    for (const auto& c : cases) {
        EffectPlayer player(c.type, c.settings, c.rate);
        MinimalStandard random(1);
        while (player.played < std::size_t(2.f * c.rate)) {
            // Any value but low counts as high, so the toggle needs set to store the number
            // exactly; otherwise it would choose low on every pass.
            const bool is_low = player.slot.p[c.parameter].value.f == c.low;
            player.set(c.parameter, is_low ? c.high : c.low);
            player.play(is_low ? c.high_blocks : c.low_blocks,
                        [&](int, std::size_t) { return 0.1 * random.next_pm1(); });
            ASSERT_LT(peak(player.left), 1.f) << c.type << " after " << player.played;
        }
    }
}

TEST(Conditioner, LimitsWhatIsAboutToComeOut)
{
    // Threshold -12 dB: the make-up gain doubles the level.
    EffectPlayer player(fxt_conditioner, {{2, 1.f}, {4, -12.0412f}});
    const auto quiet = [](int, std::size_t i) { return 0.3 * std::sin(0.05 * double(i)); };
    player.play(600, quiet);
    player.play(10, quiet);
    // The output lags by 128 samples, the limiter's look-ahead, so the expected input is taken
    // that much earlier.
    for (std::size_t i = 0; i < player.left.size(); ++i)
        ASSERT_NEAR(player.left[i], 2. * quiet(0, player.played - player.left.size() + i - 128), 1e-3);

    const auto loud = [](int, std::size_t i) { return 2. * std::sin(0.05 * double(i)); };
    player.play(600, loud);
    player.play(300, loud);
    EXPECT_NEAR(peak(player.left), std::numbers::sqrt2 / 2., 0.01);
    // The meter shows the limiter's gain: 2, times the doubling, times 0.1768 is the 0.7071 found
    // as the peak.
    EXPECT_NEAR(player.effect->meter_values[2], std::numbers::sqrt2 / 8., 0.002);

    // It starts to turn down before the first loud sample arrives, and recovers while nothing is processed.
    player.start();
    // Counted from the start, so it relies on start() setting the sample count back. Two loud
    // blocks, 64 samples, are fewer than the 128 of delay: the output is still silent while the
    // gain has already dropped.
    const std::size_t attack = 640 * 32;
    player.play(642, [=](int, std::size_t i) { return i < attack ? 0. : 2.; });
    EXPECT_EQ(peak(player.left), 0.f);
    EXPECT_LT(player.effect->meter_values[2], 0.9f);
    for (int i = 0; i < 3000; ++i) player.effect->process_controls_only();
    EXPECT_GT(player.effect->meter_values[2], 0.99f);
}

TEST(Conditioner, PlacesTheSoundBetweenTheSides)
{
    // The sides 0.2 and -0.1 have a middle of 0.05, which zero width leaves on both and the
    // conditioner halves to 0.025. A width of -1 swaps the sides, and a balance of 0.5 halves the
    // left one.
    const struct
    {
        float width, balance, left, right;
    } cases[] = {{1.f, 0.f, 0.1f, -0.05f}, {0.f, 0.f, 0.025f, 0.025f}, {-1.f, 0.f, -0.05f, 0.1f},
                 {1.f, 1.f, 0.f, -0.05f},  {1.f, -1.f, 0.1f, 0.f},     {1.f, 0.5f, 0.05f, -0.05f}};
    for (const auto& c : cases) {
        EffectPlayer player(fxt_conditioner, {{2, c.width}, {3, c.balance}, {4, 0.f}});
        player.play(300, [](int side, std::size_t) { return side == 0 ? 0.2 : -0.1; });
        EXPECT_NEAR(player.left.back(), c.left, 1e-4) << c.width << " " << c.balance;
        EXPECT_NEAR(player.right.back(), c.right, 1e-4) << c.width << " " << c.balance;
    }
}

TEST(Conditioner, SwitchesBassAndTrebleApart)
{
    enum
    {
        bass,
        treble
    };
    for (const auto& [hertz, own, other] : {std::tuple{77.78, bass, treble}, {11840., treble, bass}})
        for (const int off : {own, other}) {
            EffectPlayer player(fxt_conditioner, {{bass, 6.f}, {treble, 6.f}});
            // Comparing with this first reading cancels the make-up gain and the halving, leaving
            // only what the switch changes.
            const double both = gain_at(player, hertz);
            player.slot.p[off].deactivated = true;
            player.play(600, [](int, std::size_t) { return 0.; });
            EXPECT_NEAR(gain_at(player, hertz) - both, off == own ? -6. : 0., 0.3) << hertz;
        }
}
