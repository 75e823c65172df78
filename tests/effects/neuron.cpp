#include "../support/effect_player.h"
#include "common/base/random.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

// With the gate fixed at 1 / (1 + e), this share of what the cell gave comes back after the comb's delay.
TEST(Neuron, RepeatsAfterTheDelayOfItsComb)
{
    // Squash, stab, asymmetry and bias off; 13.75 Hz on the left, an octave higher on the right
    EffectPlayer player(fxt_neuron, {{1, 0.f}, {2, 0.f}, {3, 0.f}, {5, -60.f}, {6, 12.f}});
    player.play_silence(200);
    const std::size_t start = player.played + 20;
    player.play(20, [=](int, std::size_t i) { return i == start ? 0.01 : 0.; });

    const auto check = [](const std::vector<float>& out, double delay) {
        const auto first = std::max_element(out.begin() + 10, out.begin() + 50);
        const auto second = std::max_element(first + 40, first + 40 + 300);
        EXPECT_NEAR(double(second - first), delay, 1.);
        const auto area = [](auto peak) { return std::accumulate(peak - 5, peak + 12, 0.); };
        EXPECT_NEAR(area(second) / area(first), 0.2689, 0.015);
    };
    check(player.left, 48000. / (4. * std::numbers::pi * 13.75));
    check(player.right, 48000. / (4. * std::numbers::pi * 27.5));
}

// Much bias leaves little of the sound, which is made up for. Both go together.
TEST(Neuron, TurnsItsBiasDownWithoutABang)
{
    EffectPlayer player(fxt_neuron, {{4, 1.f}});
    MinimalStandard random(1);
    const auto noise = [&](int, std::size_t) { return 0.3 * random.next_pm1(); };
    player.play(1000, noise);
    const float before = peak(player.left);
    player.set(4, 0.f);
    player.play(100, noise);
    EXPECT_LT(peak(player.left), 1.5f * before);
}
