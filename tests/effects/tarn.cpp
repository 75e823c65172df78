#include "../support/effect_player.h"

#include <gtest/gtest.h>

#include <algorithm>

// Threshold -24 dB lies at a quarter of full scale, for the wave is squeezed at a quarter of its level.
TEST(TARN, SqueezesOneSideOfTheWave)
{
    constexpr double knee = 0.25238, gain_1 = 0.89125, gain_20 = 0.89125 * 1.24451;
    const struct
    {
        float ratio, flip;
        double gain;
    } cases[] = {{1.f, 0.f, gain_1}, {20.f, 0.f, gain_20}, {20.f, 1.f, gain_20}};
    constexpr int period = 320;
    const auto sine = [](int, std::size_t i) {
        return 0.5 * std::sin(2. * std::numbers::pi * double(i) / period);
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "ratio " << c.ratio << ", flip " << c.flip);
        const double side = c.flip == 0.f ? 1. : -1.;
        const auto curve = [&](double x) {
            return c.gain * side * (x * side > knee ? knee + (x * side - knee) / c.ratio : x * side);
        };
        double offset = 0.; // of the curve. None is left
        for (int i = 0; i < period; ++i) offset += curve(sine(0, std::size_t(i))) / period;

        EffectPlayer player(fxt_tarn, {{1, c.ratio}, {2, c.flip}});
        player.play(1500, sine);
        player.play(period, sine);
        EXPECT_NEAR(*std::ranges::max_element(player.left), curve(0.5) - offset, 0.005);
        EXPECT_NEAR(*std::ranges::min_element(player.left), curve(-0.5) - offset, 0.005);
    }
}
