/*
 * Plays constants, single hits and slow sines through Vorrel, Umbrith, Clendor and Clendor2 and
 * compares chosen output samples with expected figures. A member carries state from frame to
 * frame, so most checks start from a new MemberPlayer, and a second passage on the same player
 * continues from the first. The lists in braces set the controls in order.
 */
#include "member_player.h"

#include <gtest/gtest.h>

#include <cmath>

// Clippers: levels that follow from how each of them is built.

TEST(Vorrel, GivesWayWhenItIsHit)
{
    MemberPlayer player(collection::vorrel, {0, 0.5f, 0, 0});
    const auto output = player.play_constant(40, 1.f);
    EXPECT_NEAR(output[0].left, 0.79284, 1e-5); // softened first
    EXPECT_NEAR(output[1].right, 0.93618, 1e-5);
    EXPECT_NEAR(output[10].left, 0.8901, 1e-4);
    // Ten frames lie between the two samples, so the level climbs by 0.00001 a frame.
    EXPECT_NEAR(output[39].left - output[29].left, 10 * 0.00001, 1e-6); // recovers
}

TEST(Vorrel, PutsBackWhatItCutBrightAtOnceAndDarkLater)
{
    MemberPlayer player(collection::vorrel, {1, 0.5f, 1, value_of_choice(2, 3)});
    const auto output = player.play(1400, [](int frame) {
        return MemberPlayer::Frame{frame == 4 ? 0.2f : 0.f, 0.f};
    });
    // Distances count from the hit at frame 4, and the end of the range is left out.
    const auto loudest_after = [&](int from, int to) {
        float level = 0;
        for (int i = 4 + from; i < 4 + to; ++i)
            level = std::max(level, std::abs(output[std::size_t(i)].left));
        return level;
    };
    // 7.943282 is a gain of 18 dB. The hit rises to 1.5887, and what lies above 0.99 is 0.5987.
    EXPECT_NEAR(output[4].left, 0.2 * 7.943282 - 0.99, 1e-5); // what the clipper takes
    EXPECT_GT(loudest_after(1, 8), 1e-3f);
    // Between the bright part and the dark one, which starts 613 frames after the hit, there has
    // to be silence.
    EXPECT_LT(loudest_after(10, 613), 1e-6f);
    EXPECT_GT(loudest_after(613, 760), 1e-5f);
}

TEST(Vorrel, MatchesTheGainItAdded)
{
    MemberPlayer player(collection::vorrel, {1, 0, 0, value_of_choice(1, 3)});
    // 0.05 is raised to about 0.4, stays unclipped, and is brought back to where it was.
    EXPECT_NEAR(player.play_constant(4, 0.05f)[3].left, 0.05, 1e-6);
    // 0.5 would rise to 3.97 and is held at 0.8939; dividing by the added gain leaves about
    // 0.1125.
    EXPECT_NEAR(player.play_constant(400, 0.5f)[399].left, 0.8939 / 7.943282, 1e-4);
}

TEST(Vorrel, LetsGoGentlyOfWhatItEnhanced)
{
    MemberPlayer player(collection::vorrel, {0.5f, 1, 1, 0});
    const auto wave = [](int frame) {
        const float x = 0.5f * std::sin(float(frame) * 0.01f);
        return MemberPlayer::Frame{x, x};
    };
    // Starting from the last frame before the control moves puts the seam itself under test. The
    // input moves by at most 0.005 a frame.
    float last = player.play(20000, wave).back().left, leap = 0;
    player.member->set_parameter(2, 0.f);
    for (const auto frame : player.play(400, [&](int i) { return wave(20000 + i); })) {
        leap = std::max(leap, std::abs(frame.left - last));
        last = frame.left;
    }
    EXPECT_LT(leap, 0.02f);
}

TEST(Umbrith, DrawsWhatIsTooLoudTowardsItsThresholds)
{
    // Rounded to float first, so that the expected figures start from the same constants as float
    // code would.
    const auto voice = double(0.618f), threshold = double(0.966f);

    MemberPlayer player(collection::umbrith);
    EXPECT_NEAR(player.play_constant(4, 0.9f)[3].left, 0.9, 1e-6);

    MemberPlayer slow(collection::umbrith);
    const auto up = slow.play_constant(4, 1.f);
    // The first sample is 0.382 * 0.966 = 0.369, and the second adds 0.618 of that, giving 0.597.
    EXPECT_NEAR(up[0].left, (1 - voice) * threshold, 1e-6);
    EXPECT_NEAR(up[1].right, (1 - voice) * threshold * (1 + voice), 1e-6);

    MemberPlayer doubled(collection::umbrith, {}, 88200);
    // At twice the rate the share kept from before is halved: 0.691 * 0.966 = 0.6675.
    EXPECT_NEAR(doubled.play_constant(4, -1.f)[0].left, -(1 - voice / 2) * threshold, 1e-6);
}

TEST(Clendor, LimitsHowFastTheSignalMoves)
{
    MemberPlayer open(collection::clendor, {0});
    const auto jump = open.play_constant(4, 1.5f);
    // Fully open it still moves by at most 1 a frame, so 1.5 is reached with the second.
    EXPECT_FLOAT_EQ(jump[0].left, 1);
    EXPECT_FLOAT_EQ(jump[1].left, 1.5f);

    MemberPlayer half(collection::clendor, {0.5f}, 88200);
    // Each frame moves by 1/32, so the fourth stands at -0.125.
    EXPECT_FLOAT_EQ(half.play_constant(4, -1)[3].right, -4 / 32.f);

    MemberPlayer shut(collection::clendor, {1});
    EXPECT_EQ(shut.play_constant(4, 1)[3].left, 0);
}

TEST(Clendor2, RingsWhereItCuts)
{
    const auto check = [](float clamping, float input, std::initializer_list<double> expected) {
        MemberPlayer player(collection::clendor2, {clamping});
        const auto output = player.play_constant(4, input);
        for (std::size_t i = 0; double value : expected) EXPECT_NEAR(output[i++].left, value, 1e-6) << i;
    };
    check(0, 1, {1, 1, 1, 1});
    check(0, 2, {1.3760452, 1.7360500, 1.7785479, 1.8142033});
    // The first two figures are those of the line above less 1; after that the ringing takes its
    // own course.
    check(1, 1, {0.3760452, 0.7360501, 0.7527028, 0.8032700});
}
