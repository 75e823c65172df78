/*
 * Plays sines and constants through compressors and compares quiet with loud, or chosen samples
 * with expected figures. level_of_sine plays a long passage and reports the left peak after
 * settling. Where two levels are taken from one player, the second starts with what the first left
 * in it, so the order of the calls is part of the test.
 */
#include "member_player.h"

#include <gtest/gtest.h>

#include <cmath>

// Compressors: how they pass what is quiet and hold down what is loud.

namespace
{
using Frame = MemberPlayer::Frame;

// Of the left channel, once it has settled.
double level_of_sine(MemberPlayer& player, float left, float right)
{
    const auto output = player.play(40000, [=](int frame) {
        const float wave = std::sin(float(frame) * 0.05f);
        return Frame{left * wave, right * wave};
    });
    double loudest = 0;
    // Skips 30000 frames of settling. A cycle takes about 126 frames, so the remaining 10000 hold
    // some 79 peaks of either sign.
    for (std::size_t i = 30000; i < output.size(); ++i)
        loudest = std::max(loudest, double(std::abs(output[i].left)));
    return loudest;
}
}

TEST(Ravik, HoldsItsCeiling)
{
    MemberPlayer gentle(collection::ravik);
    const auto output = gentle.play_constant(8, 0.5f);
    EXPECT_NEAR(output[0].left, 0.5, 1e-6);
    EXPECT_NEAR(output[7].right, 0.5 * 0.98764, 1e-5);

    MemberPlayer pounding(collection::ravik, {1, 1});
    const double quiet = level_of_sine(pounding, 0.02f, 0.02f), loud = level_of_sine(pounding, 4, 4);
    EXPECT_GT(quiet, 0.02 * 8.7);
    // The input is 200 times as loud, the output less than 3 times.
    EXPECT_LT(loud, 3 * quiet);
}

TEST(Glenmor, BringsQuietAndLoudTogether)
{
    MemberPlayer open(collection::glenmor, {0, 0.5f, 1});
    EXPECT_NEAR(level_of_sine(open, 1.5f, 1.5f), 1.5, 1e-4);

    MemberPlayer pressing(collection::glenmor, {1, 0.5f, 1});
    // 5.01187 is a gain of 14 dB; with the division, 0.1 comes out at about 0.1364.
    EXPECT_NEAR(pressing.play_constant(4, 0.1f)[0].left, 0.1 * 5.01187 / 3.67458, 1e-5);
    // Divided by its input level this is a gain. The loud sine has a level of 1, so its output is
    // its gain as it stands.
    const double quiet = level_of_sine(pressing, 0.01f, 0.01f) / 0.01;
    const double loud = level_of_sine(pressing, 1, 1);
    EXPECT_LT(loud, 0.7 * quiet);
}

TEST(Hexley, TurnsDownWhatClipsForLong)
{
    MemberPlayer quiet(collection::hexley, {1, 0.5f, 0.5f, 1, 1});
    // 0.1 raised by 12 dB is 0.398107, which then passes through a sine curve.
    EXPECT_NEAR(quiet.play_constant(4, 0.1f)[0].left, std::sin(0.398107), 1e-6);

    MemberPlayer loud(collection::hexley, {0.5f, 1, 0.5f, 1, 1});
    const auto output = loud.play_constant(4000, 1.4f);
    EXPECT_NEAR(output[0].left, std::sin(1.4), 1e-6);
    // The first sample is only bent by the sine, to 0.985; 4000 frames at that level bring it down
    // to 0.76.
    EXPECT_NEAR(output[3999].left, 0.76, 0.01);
}

TEST(Yuldor, SaturatesItsLowBandGently)
{
    MemberPlayer quiet(collection::yuldor);
    EXPECT_NEAR(level_of_sine(quiet, 0.01f, 0.01f), 0.01, 2e-4);
    MemberPlayer driven(collection::yuldor, {1, 0.5f, 1});
    // 0.448 squared is 0.2007, so 0.5 loses about a fifth and settles at 0.3996.
    EXPECT_NEAR(driven.play_constant(4000, 0.25f)[3999].left, 0.5 * (1 - 0.448 * 0.448), 1e-4);
}

TEST(Quistor, HoldsBothChannelsDownTogether)
{
    MemberPlayer alone(collection::quistor, {0.25f, 1, 0.1f, 0.5f, 1});
    MemberPlayer beside(collection::quistor, {0.25f, 1, 0.1f, 0.5f, 1});
    // The left input is the same in both. Only the right one is ten times as loud, so a lower left
    // level shows that the two are linked.
    const double free = level_of_sine(alone, 0.1f, 0.1f), held = level_of_sine(beside, 0.1f, 1.f);
    EXPECT_LT(held, 0.8 * free);

    MemberPlayer makeup(collection::quistor, {0.5f, 0, 0.1f, 0.75f, 1});
    // 0.316228 is 0.1 raised by 10 dB.
    EXPECT_NEAR(level_of_sine(makeup, 0.1f, 0.1f), 0.316228, 1e-4);
}

// The envelope that it compares with is at nothing then.
TEST(Jasterel, HoldsTheFirstHitAfterAPause)
{
    MemberPlayer player(collection::jasterel, {0.5f, 1, 0.5f});
    const auto output = player.play(90000, [](int frame) {
        // Silence lasts from frame 1000 to 89000, long enough for an envelope to fall away before
        // the sine returns.
        const float x = frame < 1000 || frame > 89000 ? 0.1f * std::sin(float(frame) * 0.3f) : 0.f;
        return Frame{x, x};
    });
    // Four times the input's peak, with a little room for rounding.
    for (const Frame frame : output) ASSERT_LE(std::abs(frame.left), 0.4001f);
}
