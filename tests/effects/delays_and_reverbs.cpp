#include "echoes.h"

#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Field;

namespace
{
// Within a tenth of a millisecond.
auto at(double seconds)
{
    return Field(&Echo::seconds, DoubleNear(seconds, 1e-4));
}

void switch_off(EffectPlayer& player, std::initializer_list<int> parameters)
{
    for (const int n : parameters) player.slot.p[n].deactivated = true;
}
}

TEST(DualDelay, EchoesComeAtTheirTimes)
{
    // Left and right time, feedback, crossfeed
    EffectPlayer player(fxt_delay, {{0, -2.f}, {1, -3.f}, {2, 0.8f}, {3, 0.f}});
    switch_off(player, {4, 5});
    player.play(1200, click());
    const auto left = find_echoes(player.left, 0.1f), right = find_echoes(player.right, 0.1f);
    EXPECT_THAT(left, ElementsAre(at(0.25), at(0.5), at(0.75)));
    EXPECT_THAT(right, ElementsAre(at(0.125), at(0.25), at(0.375)));
    EXPECT_NEAR(left[1].level / left[0].level, 0.8 * 0.8 * 0.8, 0.1);

    // Across, the echoes of the left side go on at the right.
    EffectPlayer across(fxt_delay, {{0, -2.f}, {1, -3.f}, {2, 0.f}, {3, 0.9f}});
    switch_off(across, {4, 5});
    across.play(1200, click(0));
    EXPECT_THAT(find_echoes(across.left, 0.1f), ElementsAre(at(0.25), at(0.625)));
    EXPECT_THAT(find_echoes(across.right, 0.1f), ElementsAre(at(0.375), at(0.75)));
}

TEST(DualDelay, JumpsToItsPlaceWithTheFirstTempo)
{
    EffectPlayer player(fxt_delay, {{0, -2.f}});
    player.slot.p[0].temposync = player.slot.p[1].deactivated = true;
    switch_off(player, {1});
    player.context.temposyncratio_inv = 0.f;
    player.start();
    player.play_silence(10);
    player.context.temposyncratio_inv = 2.f; // 60 beats a minute
    player.play_silence(1);
    const double start = double(player.played) / 48000.;
    player.play(1000, [=](int, std::size_t i) { return double(i) / 48000. == start ? 1. : 0.; });
    EXPECT_THAT(find_echoes(player.left, 0.1f), ElementsAre(at(0.5)));
    EXPECT_THAT(find_echoes(player.right, 0.1f), ElementsAre(at(0.5)));
}

// The slot stops the effect when the echoes have faded, neither before nor long after.
TEST(DualDelay, RingsAsLongAsItsEchoes)
{
    for (const float feedback : {0.f, 0.5f, 0.8f, 0.95f}) {
        EffectPlayer player(fxt_delay, {{0, -3.f}, {1, -3.f}, {2, feedback}});
        player.play(1, click());
        int blocks = 0;
        float last = 0.f, last_echo = 0.f;
        for (bool is_active = true; blocks < 100000; ++blocks, is_active = false) {
            alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
            if (!player.place.process(left, right, is_active)) break;
            last = peak({left, left + BLOCK_SIZE});
            if (last > 1e-4f) last_echo = float(blocks);
        }
        EXPECT_LT(last, 3e-5f) << feedback;
        EXPECT_LT(float(blocks), 3.f * last_echo + 100.f) << feedback;
    }
    EffectPlayer endless(fxt_delay, {{2, 1.f}});
    endless.play_silence(1);
    EXPECT_EQ(endless.effect->ringout_blocks(), Effect::never);
}

// With both at their ends each echo would be louder than the last: the clipper in the loop holds them.
TEST(DualDelay, StandsAtFullLevelWithFullFeedbackAndCrossfeed)
{
    EffectPlayer player(fxt_delay, {{0, -4.f}, {1, -4.f}, {2, 1.f}, {3, 1.f}});
    player.play(1500, sine(220., 0.1));
    player.play_silence(1500);
    const double level = rms(player.left);
    player.play_silence(60 * 1500);
    EXPECT_NEAR(decibels(rms(player.left) / level), 0., 0.5);
    EXPECT_LT(peak(player.left), 2.f);
}

// Two voices meet at the far end of the swing when the others are a third of a cycle away from it.
TEST(Chorus, VoicesSwingAroundTheTime)
{
    EffectPlayer player(fxt_chorus, {{0, -5.f}, {1, -7.f}, {2, 0.3f}, {3, 0.f}});
    switch_off(player, {4, 5});
    player.play(100, click());
    const double time = 1. / 32., latency = 6. / 48000.;
    EXPECT_THAT(find_echoes(player.left, 0.1f),
                ElementsAre(at(0.9 * time + latency), at(1.3 * time + latency)));
    EXPECT_THAT(find_echoes(player.right, 0.1f),
                ElementsAre(at(0.9 * time + latency), at(1.3 * time + latency)));
}

namespace
{
struct Reverb
{
    const char* name;
    int type;
    std::vector<Sound::Setting> settings;
    double first_sound, decay_time; // in seconds
};

// The time in which it falls by 60 dB, from where it is 10 dB down to 40 dB.
double measure_decay(EffectPlayer& player)
{
    std::vector<double> levels;
    for (int i = 0; i < 400; ++i) {
        player.play_silence(30); // 20 ms
        levels.push_back(decibels(rms(player.left)));
    }
    const double loudest = *std::max_element(levels.begin(), levels.end());
    const auto falls_below = [&](double level) {
        std::size_t i = levels.size();
        while (i > 0 && levels[i - 1] < loudest + level) --i;
        return 0.02 * double(i);
    };
    return 2. * (falls_below(-40.) - falls_below(-10.));
}
}

// Without a room the input only gets a little brighter: nothing rings.
TEST(Reverbs, RoomOfNoSizeIsDry)
{
    EffectPlayer player(fxt_reverb1, {{0, -8.f}, {2, 0.f}});
    switch_off(player, {5, 8});
    player.play(20, click());
    const auto sound = std::find_if(player.left.begin(), player.left.end(), [](float x) { return x > 1.f; });
    ASSERT_NE(sound, player.left.end());
    EXPECT_LT(peak({sound + 40, player.left.end()}), 0.001f);
}

// The room is as large at every rate, and a new one starts from silence.
TEST(Reverbs, FirstRoomIsTheSameAtHighRates)
{
    for (const int factor : {1, 2, 4}) {
        const float samplerate = 48000.f * float(factor);
        EffectPlayer player(fxt_reverb1, {{0, -8.f}, {1, 0.f}, {2, 1.f}, {4, 0.f}}, samplerate);
        for (const float size : {1.f, 0.5f}) {
            player.set(2, size);
            player.play_silence(100);
            const std::size_t start = player.played;
            player.play(500 * factor, [=](int, std::size_t i) { return i == start ? 1. : 0.; });
            std::size_t i = 0;
            while (i < player.left.size() && std::abs(player.left[i]) < 2e-3f) ++i;
            const double first = double(i) / double(samplerate);
            EXPECT_NEAR(first, 0.0039 + (size == 1.f ? 0.1519 : 0.0760), 3e-4) << samplerate;
        }
    }
}

// What damps them takes away as much at every rate.
TEST(Reverbs, AreAsDarkAndAsThinAtHighRates)
{
    for (const int type : {fxt_reverb1, fxt_reverb2})
        for (const double hertz : {250., 6000.}) {
            const auto energy = [=](float rate) {
                EffectPlayer player(type, {{type == fxt_reverb1 ? 4 : 7, 0.6f}, {9, 1.f}}, rate);
                player.play(int(3.f * rate) / BLOCK_SIZE, [=](int, std::size_t i) {
                    const double t = double(i) / rate, length = 0.03;
                    const double hull = t < length ? std::sin(std::numbers::pi * t / length) : 0.;
                    return hull * hull * std::sin(2. * std::numbers::pi * hertz * t);
                });
                return decibels(rms(player.left));
            };
            const double expected = energy(48000.f);
            for (const float rate : {96000.f, 192000.f})
                EXPECT_NEAR(energy(rate), expected, 2.) << type << ", " << hertz << " Hz at " << rate;
        }
}

// The slot must not stop it before a late reverb has begun and died away.
TEST(Reverbs, RingOutAfterThePreDelay)
{
    for (const int type : {fxt_reverb1, fxt_reverb2}) {
        EffectPlayer player(type, {{0, 1.f}, {type == fxt_reverb1 ? 3 : 2, 0.f}}); // 2 seconds, then one
        float loudest = 0.f, last = 0.f;
        for (int block = 0; block < 20000; ++block) {
            alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
            if (block == 0) left[0] = right[0] = 1.f;
            if (!player.place.process(left, right, block == 0)) break;
            last = block == 0 ? 0.f : peak({left, left + BLOCK_SIZE});
            loudest = std::max(loudest, last);
        }
        EXPECT_GT(loudest, 0.001f) << type;
        EXPECT_LT(last, 0.05f * loudest) << type;
    }
}

TEST(Reverbs, BeginAndDecayAsSet)
{
    // Pre-delay, shape or size, decay time, no damping. The shortest way through the room comes first;
    // on the plate, the decay time counts the delays without the allpasses between them.
    const Reverb reverbs[] = {
        {"short", fxt_reverb1, {{0, -4.f}, {1, 0.f}, {2, 0.5f}, {3, -1.f}, {4, 0.f}}, 0.0625 + 0.0760, 0.5},
        {"long", fxt_reverb1, {{0, -3.f}, {1, 0.f}, {2, 0.5f}, {3, 1.f}, {4, 0.f}}, 0.125 + 0.0760, 2.},
        {"double size", fxt_reverb1, {{0, -3.f}, {1, 0.f}, {2, 1.f}, {3, 1.f}, {4, 0.f}}, 0.125 + 0.1519, 2.},
        {"other room", fxt_reverb1, {{0, -3.f}, {1, 3.f}, {2, 0.5f}, {3, 1.f}, {4, 0.f}}, 0.125 + 0.1162, 2.},
        {"plate",
         fxt_reverb2,
         {{0, -3.f}, {1, 0.f}, {2, 1.f}, {6, 0.f}, {7, 0.f}, {9, 1.f}},
         0.125 + 0.0355,
         3.3},
        {"small plate",
         fxt_reverb2,
         {{0, -4.f}, {1, -1.f}, {2, 1.f}, {6, 0.f}, {7, 0.f}, {9, 1.f}},
         0.0625 + 0.0178,
         3.3},
    };
    for (const Reverb& reverb : reverbs) {
        SCOPED_TRACE(reverb.name);
        EffectPlayer player(reverb.type, reverb.settings);
        player.play(500, click());
        const auto first_after = [](const std::vector<float>& samples) {
            std::size_t i = 0;
            while (i < samples.size() && std::abs(samples[i]) < 1e-3f) ++i;
            return double(i) / 48000.;
        };
        EXPECT_NEAR(std::min(first_after(player.left), first_after(player.right)), reverb.first_sound, 2e-4);

        player.start();
        std::uint32_t noise = 1;
        player.play(500, [&](int, std::size_t) {
            return std::int32_t(noise = noise * 1664525u + 1013904223u) * 1e-10;
        });
        EXPECT_NEAR(measure_decay(player), reverb.decay_time, 0.25 * reverb.decay_time);
    }
}
