#include "member_player.h"

#include "common/base/random.h"

#include <gtest/gtest.h>

#include <cmath>

// What comes out of a member, to six digits, for a sawtooth on each side that is loud for a while and then
// quiet. The levels were worked out apart from this code, in plain steps from each member's formulas: they
// tell when one of its constants, or how it follows the sample rate, is wrong.

namespace
{
struct Case
{
    const DataSheet& sheet;
    std::initializer_list<float> values;
    double rate;
    double left, right; // mean size
};

const Case cases[] = {
    {collection::jasterel, {0.6f, 0.8f, 0.4f}, 44100, 0.32734349, 0.16335171},
    {collection::jasterel, {0.5f, 0.1f, 0.9f}, 96000, 0.20828897, 0.10392862},
    {collection::brennow, {0.3f, 1, 1}, 44100, 0.094934722, 0.11849108},
    {collection::brennow, {0.9f, 0.5f, 0.8f}, 96000, 0.10194274, 0.062392988},
    {collection::solvanne, {0.7f, 0.2f, 1, 1}, 44100, 0.13863569, 0.071420956},
    {collection::solvanne, {0.4f, 0.6f, 0.2f, 0.8f}, 96000, 0.19769694, 0.10417063},
    {collection::ekrandi, {0.7f, 0.5f, 0.6f}, 44100, 0.063899608, 0.021632905},
    {collection::ekrandi, {0.4f, 0.9f, 0.5f}, 96000, 0.067931094, 0.029737222},
    {collection::ovrin, {0.8f, 1}, 44100, 0.090242989, 0.045089349},
    {collection::ovrin, {1, 0.7f}, 96000, 0.15926366, 0.079599388},
    {collection::drennic, {0.6f, 0.5f, 1, 1}, 44100, 0.06616819, 0.078130329},
    {collection::drennic, {0.9f, 1, 0.4f, 0.8f}, 192000, 0.094241573, 0.072127722},
    {collection::marrowin, {0.6f}, 44100, 0.19427863, 0.099734878},
    {collection::marrowin, {1}, 96000, 0.094159755, 0.058050397},
    {collection::zimbrel, {0.5f, 0.5f, 0.5f, 1, 0, 1}, 44100, 0.019256219, 0.016351569},
    {collection::zimbrel, {0.3f, 0.8f, 0.9f, 0, 0.4f, 0.99f}, 96000, 0.029177932, 0.01663301},
    {collection::amberlune, {0.5f, value_of_choice(4, 17)}, 44100, 0.01501192, 0.015277849},
    {collection::amberlune, {0.8f, value_of_choice(11, 17)}, 96000, 0.015799298, 0.012805958},
    {collection::splenn, {0.6f, 0.3f, 0.4f, 0.9f}, 44100, 0.13970094, 0.080472618},
    {collection::splenn, {0.5f, 0, 0.5f, 1}, 22050, 0.1293184, 0.067015096},
    {collection::lomtrin, {0.5f, 1}, 44100, 0.26321622, 0.18580312},
    {collection::lomtrin, {0.8f, 0.4f}, 96000, 0.22806722, 0.11886075},
    {collection::nattrel, {0.5f, 0.9f}, 44100, 0.2226669, 0.11987155},
    {collection::ombrix, {0.8f}, 44100, 0.32346123, 0.15055677},
    {collection::ombrix, {1}, 96000, 0.5245688, 0.27405285},
    {collection::fennic, {0.8f, 0.6f, 0.3f, 0.9f}, 44100, 0.22267135, 0.13511932},
    {collection::fennic, {1, 1, 1, 1}, 22050, 0.20593012, 0.10203626},
};

MemberPlayer::Frame sawtooth(int frame)
{
    const float level = frame / 500 % 3 == 0 ? 1.f : 0.125f;
    return {level * float(frame * 1511 % 65536 - 32768) / 32768,
            level * float(frame * 2903 % 65536 - 32768) / 65536};
}
}

TEST(Collection, LevelsFollowFromTheFormulas)
{
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.sheet.name) + " at " + std::to_string(int(c.rate)));
        MemberPlayer player(c.sheet, c.values, c.rate);
        seed_rand15(1);
        constexpr int frames = 24000;
        double left = 0, right = 0;
        for (const MemberPlayer::Frame frame : player.play(frames, sawtooth)) {
            left += std::abs(frame.left) / frames;
            right += std::abs(frame.right) / frames;
        }
        EXPECT_NEAR(left / c.left, 1, 5e-6);
        EXPECT_NEAR(right / c.right, 1, 5e-6);
    }
}
