#include "../support/engine_player.h"

#include <gtest/gtest.h>

// Engines 0 to 6.

namespace
{
const double concert_a = 441.174; // as the engines play it

TEST(TwoOperatorFm, BendsOneSineWithAnother)
{
    EnginePlayer player(2, 69.f);
    player.patch.timbre = 0.f;
    player.play(1.);
    const double main_level = 0.6, sub_level = 0.6;
    EXPECT_NEAR(measure_frequency(player.out, concert_a, player.rate), concert_a, 0.01);
    EXPECT_NEAR(partial(player.out, concert_a, player.rate).amplitude, main_level, 0.01);
    EXPECT_NEAR(partial(player.aux, concert_a / 2., player.rate).amplitude, sub_level, 0.01);

    // Where one half of the control lies, the modulator is in unison; at its end three octaves up. The
    // sidebands follow the Bessel functions of the index, 2 cycles.
    for (const float harmonics : {30.f / 128.f, 1.f}) {
        EnginePlayer modulated(2, 45.f);
        modulated.patch.harmonics = harmonics;
        modulated.patch.timbre = 0.2f;
        modulated.play(1.);
        const double a = concert_a / 4., ratio = harmonics == 1.f ? 8. : 1.;
        const double index = 2. * std::numbers::pi * 2. * 0.2 * 0.2;
        const double sideband = partial(modulated.out, (1. + 2. * ratio) * a, player.rate).amplitude;
        if (ratio == 8.)
            EXPECT_NEAR(sideband, main_level * std::cyl_bessel_j(2., index), 0.003);
        else
            EXPECT_GT(sideband, 0.005);
    }
}

TEST(TwoOperatorFm, FeedbackGrowsFromNothing)
{
    // Just beside the middle there is as good as none, and the loop that computes it must sound like the one
    // without.
    std::vector<float> sounds[2];
    for (int i = 0; i < 2; ++i) {
        EnginePlayer player(2, 57.f);
        player.patch.morph = i == 0 ? 0.5f : 0.5001f;
        player.play(0.1);
        sounds[i] = player.out;
    }
    for (size_t i = 0; i < sounds[0].size(); ++i) ASSERT_NEAR(sounds[0][i], sounds[1][i], 1e-3) << i;
}
}
