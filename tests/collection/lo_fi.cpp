#include "member_player.h"

#include <gtest/gtest.h>

#include <cmath>

// However coarse its levels are, the lowest one isn't heard when nothing is played. Silent buses aren't quite
// at zero.
TEST(Fennic, KeepsSilence)
{
    for (float hardness : {0.f, 0.5f, 1.f}) {
        MemberPlayer player(collection::fennic, {1, 0, hardness, 1});
        const auto output = player.play(20000, [](int frame) {
            const float x = frame < 10000 ? 0.5f * std::sin(float(frame) * 0.05f)
                            : frame % 2   ? 1e-15f
                                          : -1e-15f;
            return MemberPlayer::Frame{x, x};
        });
        EXPECT_GT(std::abs(output[9000].left) + std::abs(output[9030].left), 0.1f);
        for (int frame = 10010; frame < 20000; ++frame)
            ASSERT_LT(std::abs(output[std::size_t(frame)].left), 1e-6f) << frame;
    }
}
