#include "member_player.h"

#include <gtest/gtest.h>

// Clippers: levels that follow from how each of them is built.

TEST(Umbrith, DrawsWhatIsTooLoudTowardsItsThresholds)
{
    const auto voice = double(0.618f), threshold = double(0.966f);

    MemberPlayer player(collection::umbrith);
    EXPECT_NEAR(player.play_constant(4, 0.9f)[3].left, 0.9, 1e-6);

    MemberPlayer slow(collection::umbrith);
    const auto up = slow.play_constant(4, 1.f);
    EXPECT_NEAR(up[0].left, (1 - voice) * threshold, 1e-6);
    EXPECT_NEAR(up[1].right, (1 - voice) * threshold * (1 + voice), 1e-6);

    MemberPlayer doubled(collection::umbrith, {}, 88200);
    EXPECT_NEAR(doubled.play_constant(4, -1.f)[0].left, -(1 - voice / 2) * threshold, 1e-6);
}
