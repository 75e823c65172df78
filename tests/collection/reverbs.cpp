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
            ASSERT_EQ(frame, echo.frame);
            EXPECT_NEAR(output[std::size_t(frame)].left, echo.left, 1e-5);
            EXPECT_NEAR(output[std::size_t(frame)].right, echo.right, 1e-5);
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
            player.member->set_parameter(1, 0.5f + movement * std::sin(float(four) * 0.0006f));
            for (const Frame f : player.play(4, [&](int) { return Frame{noise(state), noise(state)}; }))
                if (four > 10000) power += f.left * f.left;
        }
        return 10 * std::log10(power);
    };
    EXPECT_NEAR(level(0.2f), level(0), 3);
}

// A control that goes from one end to the other in half a second doesn't crackle: no sample lies far from the
// curve through its neighbours.
TEST(Reverbs, ChangeSmoothly)
{
    struct Case
    {
        const DataSheet& sheet;
        int control;
        float most = 0.0015f;
    };
    const Case cases[] = {
        {collection::elvastra, 0},      {collection::elvastra, 1}, {collection::quorveth, 3},
        {collection::welkran, 2},       {collection::caldwyr, 4},  {collection::caldwyr, 5},
        {collection::aldrevan, 1},      {collection::ismarde, 0},  {collection::ylvanor, 0, 0.04f},
        {collection::ylvanor, 1, 0.04f}}; // in whole numbers
    const auto sine = [](int frame) { return 0.1f * float(std::sin(frame * 0.03)); };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.sheet.name) + ": " + c.sheet.controls[c.control].name);
        MemberPlayer player(c.sheet);
        player.member->set_parameter(c.control, 0.f);
        player.play(40000, [&](int frame) { return Frame{sine(frame), sine(frame)}; });

        float before[3] = {}, worst = 0;
        for (int start = 40000; start < 88000; start += 4) {
            const int since = start - 40000;
            player.member->set_parameter(c.control, float(since < 24000 ? since : 48000 - since) / 24000);
            for (const Frame f : player.play(4, [&](int i) {
                     return Frame{sine(start + i), sine(start + i)};
                 })) {
                const float bend = f.left - 3 * before[0] + 3 * before[1] - before[2];
                if (since > 0) worst = std::max(worst, std::abs(bend));
                before[2] = before[1];
                before[1] = before[0];
                before[0] = f.left;
            }
        }
        EXPECT_LT(worst, c.most);
    }
}
