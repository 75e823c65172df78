/*
 * Measures the resonator and the combulator by playing sines, clicks and silence and looking at
 * single partials, pitches or sample-by-sample sums. The resonator tests silence two of its three
 * bands, so that what is heard belongs to one filter; the pitch test of the combulator does the
 * same with its combs. Where two players are compared, both get the same input for the same time,
 * so their samples line up.
 */
#include "../support/effect_player.h"
#include "common/effects/shared/late_mix.h"

#include <gtest/gtest.h>

namespace
{
constexpr double rate = 48000.;

auto sine(double hertz)
{
    return
        [=](int, std::size_t i) { return 0.02 * std::sin(2. * std::numbers::pi * hertz / rate * double(i)); };
}

// The first play of 0.2 s lets the filters settle after the previous tone, and the second is
// measured. The result is in decibels relative to the input's level of 0.02, so 0 means unchanged.
double gain_at(EffectPlayer& player, double hertz)
{
    player.play(300, sine(hertz));
    player.play(300, sine(hertz));
    return decibels(partial(player.left, hertz, rate).amplitude / 0.02);
}

enum ResonatorParameters
{
    frequency,
    resonance,
    gain,
    // The distance between the same parameter of neighbouring bands: the gain of band 2 is at 3 *
    // 2 + 2 = 8.
    per_band,
    mode = 9
};
enum Modes
{
    lowpass,
    bandpass,
    bandpass_and_notch,
    highpass
};

// With one of its three bands.
EffectPlayer one_band(int band, int filter_mode)
{
    std::vector<Sound::Setting> settings = {{mode, float(filter_mode)}};
    for (int other = 0; other < 3; ++other)
        if (other != band) settings.push_back({per_band * other + gain, 0.f});
    return EffectPlayer(fxt_resonator, settings);
}
}

TEST(Resonator, EachBandResonatesAtItsFrequency)
{
    // The frequencies are left at their defaults, so these have to be the defaults of the three
    // bands.
    const double centres[] = {150., 700., 3500.};
    for (int band = 0; band < 3; ++band) {
        EffectPlayer player = one_band(band, bandpass);
        const double peak = gain_at(player, centres[band]);
        EXPECT_GT(peak, -6.) << centres[band];
        for (const double step : {-6., -1., 1., 6.})
            EXPECT_LT(gain_at(player, centres[band] * std::exp2(step / 12.)), peak)
                << centres[band] << " " << step;
        for (const double octaves : {-2., 2.})
            EXPECT_LT(gain_at(player, centres[band] * std::exp2(octaves)), peak - 18.) << centres[band];
    }

    EffectPlayer low = one_band(1, lowpass), high = one_band(1, highpass);
    EXPECT_GT(gain_at(low, 100.) - gain_at(low, 5000.), 25.);
    EXPECT_GT(gain_at(high, 5000.) - gain_at(high, 100.), 25.);
}

TEST(Resonator, CanTakeTheMiddleBandFromTheOthers)
{
    EffectPlayer added = one_band(1, bandpass), taken = one_band(1, bandpass_and_notch);
    for (EffectPlayer* player : {&added, &taken}) player->play(300, sine(700.));
    // Two silent outputs would cancel as well, so the sound is checked before the signs.
    EXPECT_GT(peak(added.left), 0.005f);
    for (std::size_t i = 0; i < added.left.size(); ++i) ASSERT_NEAR(added.left[i], -taken.left[i], 1e-5);
}

// Below 0, the mix takes the resonances away from the input.
TEST(Resonator, IsMixedInOrTakenAway)
{
    EffectPlayer added = one_band(1, bandpass), taken = one_band(1, bandpass);
    taken.set(11, -1.f);
    for (EffectPlayer* player : {&added, &taken}) player->play(300, sine(700.));
    // One output is the input plus the resonance, the other the input minus it, so the sum is
    // twice the input. That comes late by the samples the resampling takes. The first tenth of a
    // second is not compared.
    for (std::size_t i = 4800; i < added.left.size(); ++i)
        ASSERT_NEAR(added.left[i] + taken.left[i], 2. * sine(700.)(0, i - LateMix::resampling), 1e-5) << i;
}

// One comb at a time, plucked with a click.
TEST(Combulator, RingsAtTheCombsPitches)
{
    enum
    {
        centre = 1,
        offset_1,
        offset_2,
        feedback,
        comb_1 = 6,
        pan_2 = 9,
        pan_3
    };
    // The pitches follow from the centre at -9: the second comb is 7 higher, at -2, and the third
    // 12 lower, at -21. Negative feedback turns the sign on each round, so the first comb repeats
    // after two rounds and sounds an octave lower, at -21 as well.
    const struct
    {
        int comb;
        float feedback, pan;
        double semitones; // from 440 Hz
    } cases[] = {{0, 0.95f, 0.f, -9.}, {1, 0.95f, -1.f, -2.}, {2, 0.95f, 1.f, -21.}, {0, -0.95f, 0.f, -21.}};
    for (const auto& c : cases) {
        EffectPlayer player(fxt_combulator, {{centre, -9.f},
                                             {offset_1, 7.f},
                                             {offset_2, -12.f},
                                             {feedback, c.feedback},
                                             {pan_2, -1.f},
                                             {pan_3, 1.f}});
        for (int other = 0; other < 3; ++other)
            if (other != c.comb) player.set(comb_1 + other, 0.f);
        player.play(200, [](int, std::size_t i) { return i == 0 ? 1. : 0.; });
        player.play_silence(300);
        const double hertz = 440. * std::exp2(c.semitones / 12.);
        const auto& heard = c.pan > 0.f ? player.right : player.left;
        EXPECT_GT(peak(heard), 1e-3f);
        EXPECT_NEAR(1200. * std::log2(measure_frequency(heard, hertz, rate) / hertz), 0., 2.) << c.comb;
        const auto& other_side = c.pan > 0.f ? player.left : player.right;
        // A comb in the middle may sound on both sides, so its limit is loose. One panned to an
        // end must leave the other side silent.
        EXPECT_LT(peak(other_side), c.pan == 0.f ? 1.f : 1e-5f);
    }
}

// The noise has the level of the input: none without it.
TEST(Combulator, BreathesWithTheInput)
{
    EffectPlayer player(fxt_combulator, {{0, 1.f}, {4, 0.f}});
    player.play_silence(100);
    EXPECT_EQ(peak(player.left), 0.f);
    const auto tone = [](int, std::size_t i) {
        return 0.3 * std::sin(2. * std::numbers::pi * 50. / rate * double(i));
    };
    player.play(300, tone);
    player.play(1500, tone);
    // 1234 Hz is no multiple of the 50 Hz input, so harmonics of the tone don't fall on it and
    // what is found there is noise.
    const double beside_it = partial(player.left, 1234., rate).amplitude;
    player.set(0, 0.f);
    player.play(300, tone);
    player.play(1500, tone);
    EXPECT_GT(beside_it, 100. * partial(player.left, 1234., rate).amplitude);
}

// Its lines hold megabytes, which a stop doesn't clear at once.
TEST(Combulator, ForgetsAllAtAStopHoweverLowItGoes)
{
    EffectPlayer player(fxt_combulator);
    const auto tone = [](int, std::size_t i) { return 0.3 * std::sin(0.05 * double(i)); };
    player.play(3000, tone);
    player.effect->reset();
    // A lower centre reads further back in the lines, where old sound could still lie. Hence the
    // falling steps and the demand for exact zeros.
    for (const float centre : {-9.f, -60.f, -110.f}) {
        player.set(1, centre);
        player.play_silence(1500);
        EXPECT_EQ(peak(player.left), 0.f) << centre;
    }
}
