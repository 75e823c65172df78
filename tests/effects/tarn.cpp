#include "../support/effect_player.h"

#include <gtest/gtest.h>

#include <algorithm>

// Threshold -24 dB lies at a quarter of full scale, for the wave is squeezed at a quarter of its level.
TEST(TARN, SqueezesOneSideOfTheWave)
{
    struct Case
    {
        float ratio, flip;
        double highest, lowest; // of a sine of half full scale
    };
    constexpr double knee = 0.25238, gain_1 = 0.89125, gain_20 = 0.89125 * 1.24451;
    const Case cases[] = {
        {1.f, 0.f, 0.5 * gain_1, -0.5 * gain_1},
        {20.f, 0.f, (knee + (0.5 - knee) / 20.) * gain_20, -0.5 * gain_20},
        {20.f, 1.f, 0.5 * gain_20, -(knee + (0.5 - knee) / 20.) * gain_20},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << "ratio " << c.ratio << ", flip " << c.flip);
        EffectPlayer player(fxt_tarn, {{1, c.ratio}, {2, c.flip}});
        const auto sine = [](int, std::size_t i) { return 0.5 * std::sin(0.002 * double(i)); };
        player.play(200, sine);
        player.play(200, sine);
        EXPECT_NEAR(*std::ranges::max_element(player.left), c.highest, 0.005);
        EXPECT_NEAR(*std::ranges::min_element(player.left), c.lowest, 0.005);
    }
}
