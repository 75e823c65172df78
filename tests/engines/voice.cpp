#include "../support/engine_player.h"

#include <gtest/gtest.h>

#include <algorithm>

// What all engines share: the choice of one, the strike, the gate behind it.

namespace
{
constexpr int fm = 2;

double loudest(const std::vector<float>& signal, size_t from, size_t to)
{
    double peak = 0.;
    for (size_t i = from; i < std::min(to, signal.size()); ++i)
        peak = std::max(peak, std::fabs(double(signal[i])));
    return peak;
}

TEST(EngineVoice, StrikesTheGateOnceForEachKey)
{
    EnginePlayer player(fm, 60.f);
    player.patch.lpg_response = 1.f;
    player.patch.lpg_decay = 0.3f;
    player.strike();
    player.forget();
    player.play(2.);
    const size_t ms = 48;
    EXPECT_EQ(loudest(player.out, 0, 16), 1. / 32768.); // silence until the strike
    EXPECT_GT(loudest(player.out, 0, 10 * ms), 0.5);
    EXPECT_LT(loudest(player.out, 1900 * ms, 2000 * ms), 0.01); // though the key is still held

    player.patch.trigger = false;
    player.play(0.01);
    player.forget();
    player.play(0.01);
    EXPECT_LT(loudest(player.out, 0, 10 * ms), 0.01);
    player.patch.trigger = true;
    player.play(0.01);
    EXPECT_GT(loudest(player.out, 10 * ms, 20 * ms), 0.5);
}

TEST(EngineVoice, GatesRingLongerAndBrighter)
{
    const auto play = [](float decay, float response) {
        EnginePlayer player(fm, 48.f);
        player.patch.timbre = 0.6f; // bright
        player.patch.lpg_decay = decay;
        player.patch.lpg_response = response;
        player.strike();
        player.play(0.1);
        player.forget();
        player.play(0.3);
        return player.out;
    };
    const auto brightness = [](const std::vector<float>& signal) { // slope against level
        std::vector<float> slope;
        for (size_t i = 1; i < signal.size(); ++i) slope.push_back(signal[i] - signal[i - 1]);
        return rms(slope) / rms(signal);
    };
    EXPECT_GT(rms(play(0.6f, 0.f)), 1.5 * rms(play(0.2f, 0.f)));
    EXPECT_GT(brightness(play(0.5f, 1.f)), 1.5 * brightness(play(0.5f, 0.f)));
}

TEST(EngineVoice, OutOfRangeEnginesAreTheNearest)
{
    for (const auto& [asked, played] : {std::pair(-3, 0), {20, 15}}) {
        EnginePlayer a(asked), b(played);
        a.play(0.01);
        b.play(0.01);
        EXPECT_EQ(a.out, b.out);
    }
}
}
