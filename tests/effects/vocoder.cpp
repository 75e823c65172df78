/*
 * Plays two tones through the vocoder while a side chain speaks in the band of one or the other,
 * and measures each tone on each side. This is done for every choice of the side chain's input and
 * for two numbers of bands. The last test leaves the side chain silent and expects exactly
 * nothing.
 */
#include "../support/effect_player.h"

#include <gtest/gtest.h>

namespace
{
constexpr double rate = 48000.;
double sine(double hertz, std::size_t i)
{
    return 0.25 * std::sin(2. * std::numbers::pi * hertz / rate * double(i));
}
}

// The slot has two tones on both sides; the side chain speaks softly in the lower one's band on the left and
// in the higher one's on the right.
TEST(Vocoder, OpensTheBandsThatTheSideChainSpeaksIn)
{
    const struct
    {
        const char* input;
        // The rows are in the order of the values of parameter 8, which picks them by index.
        bool low_left, high_left, low_right, high_right;
    } cases[] = {{"monosum", true, true, true, true},
                 {"left", true, false, true, false},
                 {"right", false, true, false, true},
                 {"stereo", true, false, false, true}};
    for (const int bands : {20, 8})
        for (int input = 0; input < 4; ++input) {
            // The centres lie at equal ratios from 180 Hz for the first band to 7500 Hz for the
            // last. With 8 bands the tones are in bands 2 and 6, at about 522 and 4400 Hz.
            const auto band = [=](int n) { return 180. * std::pow(7500. / 180., n / (bands - 1.)); };
            const double low = band(bands / 4), high = band(bands * 3 / 4);
            const auto carrier = [=](int, std::size_t i) { return sine(low, i) + sine(high, i); };
            const auto voice = [=](int side, std::size_t i) {
                // The voice has an amplitude of only 0.02, against 0.25 for each tone of the
                // carrier.
                return 0.08 * sine(side == 0 ? low : high, i);
            };
            EffectPlayer player(fxt_vocoder, {{5, float(bands)}, {8, float(input)}});
            player.play(4000, carrier, voice);
            player.play(600, carrier, voice);

            const auto& c = cases[input];
            const auto expect = [&](bool opens, const std::vector<float>& side, double hertz) {
                // Relative to the tone as it went in: an open band lets it through at -9 dB.
                const double level = decibels(partial(side, hertz, rate).amplitude / 0.25);
                if (opens)
                    EXPECT_NEAR(level, -9., 1.) << bands << " " << c.input << " " << hertz;
                else
                    EXPECT_LT(level, -45.) << bands << " " << c.input << " " << hertz;
            };
            expect(c.low_left, player.left, low);
            expect(c.high_left, player.left, high);
            expect(c.low_right, player.right, low);
            expect(c.high_right, player.right, high);
        }
}

TEST(Vocoder, KeepsQuietWhileNobodySpeaks)
{
    EffectPlayer player(fxt_vocoder);
    player.play(
        20, [](int, std::size_t i) { return sine(440., i); }, [](int, std::size_t) { return 0.; });
    EXPECT_EQ(peak(player.left), 0.f);
}
