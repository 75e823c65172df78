#include "../support/effect_player.h"
#include "common/base/random.h"

#include <gtest/gtest.h>

// The added sine is bent by a hyperbolic tangent and scaled by the mean current through the diode.
TEST(Exciter, AddsHarmonicsInTimeWithTheLevel)
{
    // Full drive and tone; attack and release of 40 ms
    EffectPlayer player(fxt_exciter, {{0, 1.f}, {1, 0.f}, {4, 1.f}});
    player.set(2, 0.80103f); // beyond the controls' ranges, where only modulation gets
    player.set(3, 0.30103f);
    const double frequency = 3000., amplitude = 0.5;
    const auto sine = [=](int, std::size_t i) {
        return amplitude * std::sin(2. * std::numbers::pi * frequency * double(i) / 48000.);
    };
    player.play(1500, sine);
    player.play(1500, sine);

    // Drive 1.6, half the level between the resamplers, a high pass at 500 Hz
    const double y = amplitude * 1.6 * 0.5;
    double level = 0., first = 0., third = 0.;
    for (int i = 0; i < 1000; ++i) {
        const double wave = std::sin(2. * std::numbers::pi * i / 1000.);
        level += 5. * (std::exp(1.9305019 * y * wave) - 1.) / 1000.;
        first += std::tanh(y * wave) * wave / 500.;
        third += std::tanh(y * wave) * std::sin(6. * std::numbers::pi * i / 1000.) / 500.;
    }
    EXPECT_NEAR(partial(player.left, 3. * frequency, 48000.).amplitude, std::abs(third * level), 0.002);
    for (auto* side : {&player.left, &player.right})
        for (std::size_t i = 0; i < side->size(); ++i)
            (*side)[i] -= float(sine(0, player.played - side->size() + i));
    EXPECT_NEAR(partial(player.left, frequency, 48000.).amplitude, first * level, 0.01);
    EXPECT_NEAR(partial(player.right, frequency, 48000.).amplitude, first * level, 0.01);
}

TEST(Exciter, HoldsLoudTreble)
{
    EffectPlayer player(fxt_exciter, {{0, 1.f}, {1, 1.f}, {4, 1.f}});
    MinimalStandard random(1);
    player.play(3000, [&](int, std::size_t) { return 0.5 * random.next_pm1(); });
    EXPECT_LE(peak(player.left), 4.f); // 12 dB
    EXPECT_GT(peak(player.left), 1.f);
}
