/*
 * Measures reverbs in three ways: at which frames and how loudly a click comes back, how long the
 * sound takes to fall by 60 dB, and whether the level holds while a control moves. The click test
 * walks through the output from echo to echo. The other two feed noise from a small generator
 * whose state the caller holds, so a run can be repeated exactly.
 */
#include "member_player.h"

#include <gtest/gtest.h>

#include <cmath>

// How the reverbs answer a click and how long they sound.

namespace
{
using Frame = MemberPlayer::Frame;

float noise(std::uint32_t& state)
{
    state = state * 1664525u + 1013904223u;
    return float(std::int32_t(state)) * 1e-10f;
}

// A moment of noise, then silence: after how many seconds of it the sound is 60 dB below its loudest moment.
constexpr int longest_wait = 12;

// Measures in parts of 2048 frames, about 46 ms, and returns the end of the last part above a
// millionth of the loudest power, less the 0.37 seconds of noise. A sound that doesn't fall so far
// gives (530432 - 16384) / 44100 = 11.66 seconds, not the full 12.
double seconds_to_silence(const DataSheet& sheet, std::initializer_list<float> values)
{
    MemberPlayer player(sheet, values);
    constexpr int part = 2048, noise_frames = 8 * part;
    std::uint32_t state = 1;
    double loudest = 0;
    int last_heard = 0;
    for (int start = 0; start < longest_wait * 44100; start += part) {
        double power = 0;
        const auto input = [&](int frame) {
            return start + frame < noise_frames ? Frame{noise(state), noise(state)} : Frame{};
        };
        for (const Frame frame : player.play(part, input)) power += frame.left * frame.left;
        loudest = std::max(loudest, power);
        if (power > 1e-6 * loudest) last_heard = start + part;
    }
    return (last_heard - noise_frames) / 44100.;
}
}

TEST(Reverbs, EchoesComeInTime)
{
    struct Echo
    {
        int frame;
        float left, right;
    };
    struct Case
    {
        const DataSheet& sheet;
        std::initializer_list<float> values;
        std::vector<Echo> first_echoes;
    };
    const Case cases[] = {
        {collection::elvastra, {0, 0, 0, 1}, {{5, 1, 0}, {7, 0, 1}}},
        {collection::elvastra, {1, 0, 0, 1}, {{32143, 0, 1}, {32159, 1, 0}}},
        {collection::ismarde,
         {0, 0, 0, 1},
         {{238, 0.125f, 0.125f}, {290, -0.125f, -0.125f}, {305, -0.125f, -0.125f}, {307, 0.125f, 0.125f}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.sheet.name);
        MemberPlayer player(c.sheet, c.values);
        const std::vector<Frame> output = player.play(33000, [](int frame) {
            return frame == 0 ? Frame{1, 1} : Frame{};
        });
        int frame = 0;
        for (const Echo& echo : c.first_echoes) {
            const auto is_heard = [](Frame f) { return std::abs(f.left) + std::abs(f.right) > 1e-4f; };
            while (frame < 33000 && !is_heard(output[std::size_t(frame)])) ++frame;
            // Ends the test before the reads below if no echo was found and frame is 33000, one
            // past the end.
            ASSERT_EQ(frame, echo.frame);
            EXPECT_NEAR(output[std::size_t(frame)].left, echo.left, 1e-5);
            EXPECT_NEAR(output[std::size_t(frame)].right, echo.right, 1e-5);
            // Steps past this echo, or the next search would find it again.
            ++frame;
        }
    }
}

TEST(Reverbs, FadeInTheirTime)
{
    constexpr double lasts = longest_wait;
    struct Case
    {
        const DataSheet& sheet;
        std::initializer_list<float> values;
        double seconds;
    };
    const Case cases[] = {
        {collection::elvastra, {0.2f, 0.5f, 0.5f, 1}, 1.2},
        {collection::quorveth, {0.5f, 1, 0.5f, 0.5f, 1}, 5},
        {collection::quorveth, {0, 1, 0.5f, 0.5f, 1}, lasts}, // nothing is replaced
        {collection::welkran, {1, 0, 0.5f, 1}, lasts},
        {collection::caldwyr, {1, 1, 0, 0, 0.5f, 0.5f, 1}, 1},
        {collection::fiorla, {0.25f, 0.75f, 1, 1}, 0.23},
        {collection::aldrevan, {0, 0.5f, 0, 1}, 4.6},
        {collection::aldrevan, {0, 0.5f, 1, 1}, 0.14}, // the gate closes
        {collection::ylvanor, {1, 0.7f, 1}, 0.4},
        {collection::ismarde, {0, 0, 0, 1}, 0.23},
        {collection::ismarde, {1, 1, 0, 1}, 9.4},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.sheet.name);
        // The fixed 0.05 covers the 46 ms steps of the measurement, which outweigh a tenth of a
        // short time such as 0.14. For a sound that lasts, 12 may be missed by 1.25, so the 11.66
        // seconds measured then fit.
        EXPECT_NEAR(seconds_to_silence(c.sheet, c.values), c.seconds, 0.05 + 0.1 * c.seconds);
    }
}

TEST(Reverbs, SoundOnWhileTheirSizeMoves)
{
    const auto level = [](float movement) {
        MemberPlayer player(collection::aldrevan, {0, 0.5f, 0, 1});
        std::uint32_t state = 1;
        double power = 0;
        for (int four = 0; four < 30000; ++four) {
            // Swings between 0.3 and 0.7 for a movement of 0.2, about once in 0.95 seconds. With a
            // movement of 0 the same value is set anew, so both levels come from the same calls.
            player.member->set_parameter(1, 0.5f + movement * std::sin(float(four) * 0.0006f));
            for (const Frame f : player.play(4, [&](int) { return Frame{noise(state), noise(state)}; }))
                if (four > 10000) power += f.left * f.left;
        }
        return 10 * std::log10(power);
    };
    // Both sums cover the same number of frames of the same noise, so they can be compared without
    // a mean; 3 dB is a factor of two in power.
    EXPECT_NEAR(level(0.2f), level(0), 3);
}
