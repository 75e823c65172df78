/*
 * Tests what surrounds each engine: how trigger strikes, how the gate decays, and how the voice
 * copes with wild input. The tests set fields of player.patch between calls of play(), as a host
 * would between blocks, and look at the main output. forget() marks where a recording begins, so
 * positions in it count from the last call.
 */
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
    // The end is cut to the recording; a stretch that lies beyond it gives 0.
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
    // Silence comes out as one step of 16 bits and not as zero. It is a power of two, so comparing
    // for equality is exact.
    EXPECT_EQ(loudest(player.out, 0, 16), 1. / 32768.); // silence until the strike
    EXPECT_GT(loudest(player.out, 0, 10 * ms), 0.5);
    EXPECT_LT(loudest(player.out, 1900 * ms, 2000 * ms), 0.01); // though the key is still held

    player.patch.trigger = false;
    player.play(0.01);
    player.forget();
    player.play(0.01);
    EXPECT_LT(loudest(player.out, 0, 10 * ms), 0.01);
    // Nothing is forgotten here: the first 10 ms of the recording are the released key, the next
    // 10 the new strike.
    player.patch.trigger = true;
    player.play(0.01);
    EXPECT_GT(loudest(player.out, 10 * ms, 20 * ms), 0.5);
}

TEST(EngineVoice, GatesRingLongerAndBrighter)
{
    // The first tenth of a second is dropped, so the ringing is compared and not the strike.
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
    // Only the decay differs here, and only the response below, so each control is tested alone.
    EXPECT_GT(rms(play(0.6f, 0.f)), 1.5 * rms(play(0.2f, 0.f)));
    EXPECT_GT(brightness(play(0.5f, 1.f)), 1.5 * brightness(play(0.5f, 0.f)));
}

// Whatever an engine was asked for, it plays again when that makes sense: nothing overflows, and no broken
// number stays.
TEST(EngineVoice, EveryEngineSurvivesEveryControl)
{
    const float notes[] = {-300.f, 0.f, 60.f, 127.f, 300.f, std::nanf("")};
    const float places[] = {0.f, 0.5f, 1.f, std::nanf("")};
    // -1 and 16 lie just outside the engines, which run from 0 to 15.
    for (int engine = -1; engine < 17; ++engine) {
        EnginePlayer player(engine);
        // 6 notes and 4 places for each of three controls make 384 combinations, played once
        // without and once with the trigger connected.
        for (int i = 0; i < 768; ++i) {
            player.patch.note = notes[i % 6];
            player.patch.harmonics = places[i / 6 % 4];
            player.patch.timbre = places[i / 24 % 4];
            player.patch.morph = places[i / 96 % 4];
            player.patch.trigger_connected = i >= 384;
            player.patch.trigger = i % 11 < 5;
            player.play(0.001, i % 3 == 0 ? 24 : i % 3 == 1 ? 1 : 4);
        }
        // All controls return to their defaults, but the player is the same, so damage that has
        // stayed inside it would be heard.
        player.patch = {.engine = engine};
        player.play(1.);
        player.forget();
        player.play(0.1);
        const auto [lowest, highest] = std::minmax_element(player.out.begin(), player.out.end());
        // An output stuck at either limit fails, and so does one of broken numbers, as comparing
        // with them is false.
        EXPECT_TRUE(*lowest < 0.99f && *highest > -0.99f) << engine;
    }
}
}
