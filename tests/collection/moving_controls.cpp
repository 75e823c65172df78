/*
 * Moves one control of a member from 0 up and back while a steady sine plays, and measures the
 * sharpest bend in the left output. A table gives the member, the control, the largest bend
 * allowed and how far to move. The member first settles with the control at 0 and then gets a new
 * value before each four frames.
 */
#include "member_player.h"

#include <gtest/gtest.h>

#include <cmath>

// A control that is moved there and back in a second doesn't crackle: no sample lies far from the curve
// through its neighbours.
TEST(Collection, ControlsMoveSmoothly)
{
    struct Case
    {
        const DataSheet& sheet;
        int control;
        float most = 0.0015f;
        float furthest = 1;
        std::initializer_list<float> values = {};
    };
    const Case cases[] = {
        {collection::elvastra, 0},
        {collection::elvastra, 1},
        {collection::quorveth, 3},
        {collection::welkran, 2},
        {collection::caldwyr, 4, 0.005f}, // builds up
        {collection::caldwyr, 5},
        {collection::aldrevan, 1},
        {collection::aldrevan, 2},
        {collection::ismarde, 0},
        {collection::ylvanor, 0, 0.04f}, // in whole numbers
        {collection::ylvanor, 1, 0.04f},
        {collection::fiorla, 1},
        {collection::corvessa, 1, 0.005f, 0.7f},
        {collection::kalvor, 0, 0.0015f, 0.6f},
        {collection::maravelle, 0, 0.0002f},
        {collection::pelloran, 0, 0.03f, 1, {0, 0.5f, 0, 1, 1}}, // still ones bend as much
    };
    const auto sine = [](int frame) { return 0.1f * float(std::sin(frame * 0.03)); };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.sheet.name) + ": " + c.sheet.controls[c.control].name);
        MemberPlayer player(c.sheet, c.values);
        player.member->set_parameter(c.control, 0.f);
        player.play(40000, [&](int frame) { return MemberPlayer::Frame{sine(frame), sine(frame)}; });

        float before[3] = {}, worst = 0;
        for (int start = 40000; start < 89000; start += 4) {
            const int since = start - 40000;
            // Climbs to 1 at 24000 frames, is back at 0 at 48000 and stays there for the last
            // 1000; 12000 gives 0.5.
            const float way = float(since < 24000 ? since : std::max(48000 - since, 0)) / 24000;
            player.member->set_parameter(c.control, way * c.furthest);
            for (const MemberPlayer::Frame f : player.play(4, [&](int i) {
                     // play counts from 0 each time, so start is added to keep the sine running on
                     // without a jump.
                     return MemberPlayer::Frame{sine(start + i), sine(start + i)};
                 }))
            {
                // The third difference, which is 0 on a parabola. The sine alone gives about 0.1 *
                // 0.03^3 = 0.0000027, while a single sample that is off by 0.0005 gives up to
                // three times that, 0.0015.
                const float bend = f.left - 3 * before[0] + 3 * before[1] - before[2];
                // The first four samples only fill before, whose zeros would look like a jump.
                if (since > 0) worst = std::max(worst, std::abs(bend));
                before[2] = before[1];
                before[1] = before[0];
                before[0] = f.left;
            }
        }
        EXPECT_LT(worst, c.most);
    }
}
