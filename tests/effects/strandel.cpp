/*
 * Checks the effect on three levels. Some tests only declare a member in a slot and read the
 * parameters back as texts, labels and stored values. One sends slots through saved patches and
 * copied settings. The rest play sound, and judge levels and the step from one sample to the next.
 * A change of member that a host asks for goes through the place with take_position and arrives
 * there later, so those tests drive the place themselves or finish the change before they look at
 * the slot.
 */
#include "../support/effect_player.h"
#include "common/effects/collection/registry.h"

#include <gtest/gtest.h>

#include <set>

// The effect that holds one of a whole collection: its first parameter chooses, the others are the controls.

namespace
{
// Members by their position in the registry, which is also the number that p[0] stores.
constexpr int vorrel = 0, umbrith = 6, distra = 22, no_op = 39;

struct StrandelPlayer : EffectPlayer
{
    explicit StrandelPlayer(int member = -1) : EffectPlayer(fxt_strandel)
    {
        // Without a member the slot stays as the base class has set it up, which is what the first
        // test looks at.
        if (member < 0) return;
        declare_effect(slot, {.set_defaults = true, .member = member});
        start();
    }
};
}

TEST(Strandel, StartsWithAClipperThatIsAllDown)
{
    StrandelPlayer player;
    EXPECT_EQ(player.slot.p[0].get_display_text(), "Vorrel");
    EXPECT_EQ(player.slot.p[1].get_display_text(), "0.00 dB");
    EXPECT_EQ(player.slot.p[2].get_display_text(), "0.00 %");
    // A constant of 2 must come out at 0.98. As the peak covers all four blocks, it also shows
    // that no sample before was louder.
    player.play(4, [](int, std::size_t) { return 2.; });
    EXPECT_NEAR(peak(player.left), 0.98, 0.001); // at once, for nothing glides at the start
}

TEST(Strandel, TurnsItsParametersIntoTheMembersControls)
{
    StrandelPlayer player(vorrel);
    Parameter& boost = player.slot.p[1];
    Parameter& mode = player.slot.p[4];
    EXPECT_EQ(player.slot.p[2].get_display_text(), "50.00 %"); // its own default
    EXPECT_EQ(mode.get_label(), "Mode");
    mode.value.i = 1;
    EXPECT_EQ(mode.get_display_text(), "Gain Matched");
    EXPECT_TRUE(boost.set_value_from_text("9 dB"));
    // The slot stores a position and not decibels: 0 dB lies at 0 and 9 dB at 0.5.
    EXPECT_EQ(float(boost.value.f), 0.5f);
    EXPECT_FALSE(boost.set_value_from_text("loud"));
    EXPECT_EQ(player.slot.p[5].control_type, ct_none);
    // Labels of unused parameters count the controls from 0, without the choice of the member:
    // p[5] is control 4.
    EXPECT_EQ(player.slot.p[5].get_label(), "Param 4");
    EXPECT_TRUE(boost.modulatable);
    EXPECT_FALSE(mode.modulatable);
    EXPECT_FALSE(player.slot.p[0].can_deactivate());

    // Declares the same slot again. The references from above now stand for Umbrith's controls,
    // and p[2] takes Umbrith's default instead of keeping the 50 % it had.
    declare_effect(player.slot, {.set_defaults = true, .member = umbrith});
    Parameter& threshold = player.slot.p[2];
    EXPECT_EQ(threshold.get_display_text(), "-0.30 dB");
    // A refused text must leave the value alone, which the next line checks.
    EXPECT_FALSE(threshold.set_value_from_text("1")); // above its range
    EXPECT_EQ(threshold.get_display_text(), "-0.30 dB");
}

// A stored choice arrives as it was, and what only a newer version knows waits for it.
TEST(Strandel, KeepsItsValuesInPatches)
{
    struct Case
    {
        int member;
        int control, value;
    };
    // The second case has a member that the registry doesn't know, so nothing here can tell what
    // kind of value p[3] holds. It has to come back bit for bit: 123456789 turned into a float on
    // the way would return as 123456792.
    for (const Case& c : {Case{vorrel, 4, 2}, Case{1000, 3, 123456789}}) {
        const auto written = std::make_unique<OvrinPatch>(nullptr),
                   read = std::make_unique<OvrinPatch>(nullptr);
        FxStorage &from = written->fx[2], &to = read->fx[2];
        from.type.value.i = fxt_strandel;
        declare_effect(from, {.set_defaults = true, .member = c.member});
        from.p[c.control].value.i = c.value;
        ASSERT_TRUE(read->load_patch_data(written->save_patch_data(), {}));
        EXPECT_EQ(int(to.p[0].value.i), c.member);
        EXPECT_EQ(int(to.p[c.control].value.i), c.value);

        // A copied setting is another way out of a slot than the patch. It goes from slot 2 to
        // slot 0 of a third patch, and has to bring the unknown member's values as well.
        const auto pasted = std::make_unique<OvrinPatch>(nullptr);
        EffectSetting::of(to).write_to(pasted->fx[0]);
        EXPECT_EQ(int(pasted->fx[0].p[0].value.i), c.member);
        EXPECT_EQ(int(pasted->fx[0].p[c.control].value.i), c.value);
    }
}

// What the host writes while the member is on its way is meant for that one.
TEST(Strandel, FollowsAHostThatAutomatesTheMember)
{
    StrandelPlayer player(vorrel);
    player.place.take_position(0, value_of_choice(umbrith, int(strandel_registry().size())));
    // For Vorrel p[4] is the choice of a mode, for Umbrith a percentage. True means that the
    // position is kept for the member to come, so 0.25 shows as 25 % once finish() has brought it.
    EXPECT_TRUE(player.place.take_position(4, 0.25f));
    player.place.finish();
    EXPECT_EQ(player.slot.p[0].get_display_text(), "Umbrith");
    EXPECT_EQ(player.slot.p[4].get_display_text(), "25.00 %");
    // Nobody wrote to this one, so it has Umbrith's own default.
    EXPECT_EQ(player.slot.p[5].get_display_text(), "100.00 %");
}

// A second from the first member to the last: some of those on the way are heard, and the last one stays.
TEST(Strandel, PassesMembersWhileAHostRampsOverThem)
{
    StrandelPlayer player(vorrel);
    const int last = int(strandel_registry().size()) - 1;
    std::set<int> heard;
    for (int block = 0; block < 1600; ++block) {
        if (block < 1500) {
            // Block 0 gives position 0 and block 1499 exactly 1. The hundred blocks after the ramp
            // leave the last member time to arrive.
            player.place.take_position(0, float(block) / 1499.f);
            // When no member is on its way the position isn't taken, and the value goes into the
            // slot directly, as a host's would.
            if (!player.place.take_position(1, 0.25f)) player.slot.p[1].value.f = 0.25f;
        }
        player.place.work();
        player.place.update();
        // Only the first sample of each block is 0.1, the others are zero.
        alignas(16) float left[BLOCK_SIZE] = {0.1f}, right[BLOCK_SIZE] = {0.1f};
        player.place.process(left, right, true);
        heard.insert(player.slot.p[0].value.i);
    }
    // Waiting for the ramp to end would give hardly more than two, the first member and the last.
    EXPECT_GT(heard.size(), 10u);
    EXPECT_EQ(int(player.slot.p[0].value.i), last);
    // Written in every block of the ramp, this value must outlast the defaults that each arriving
    // member brings.
    EXPECT_EQ(float(player.slot.p[1].value.f), 0.25f);
}

TEST(Strandel, PassesItsControlsOnWithoutClicks)
{
    StrandelPlayer player(umbrith);
    player.play(50, [](int, std::size_t) { return 0.05; });
    player.set(1, 1.f); // to +24 dB
    player.play(200, [](int, std::size_t) { return 0.05; });
    float step = 0.f;
    for (std::size_t i = 1; i < player.left.size(); ++i)
        step = std::max(step, std::abs(player.left[i] - player.left[i - 1]));
    // Without a glide the level would leap from 0.05 to 0.79, a step of 0.74.
    EXPECT_LT(step, 0.03f);
    // 24 dB is a factor of 15.8489, which gives 0.792. That stays below the threshold's default of
    // -0.30 dB, about 0.966, so the gain alone decides.
    EXPECT_NEAR(player.left.back(), 0.05 * 15.8489, 1e-5);
}

// The echoes of what a new member hears first don't click one by one.
TEST(Strandel, TakesAMemberInTheMiddleOfASound)
{
    StrandelPlayer player(umbrith);
    // Kept across blocks, so that the seams between them are checked too. Starting at 0.5 also
    // demands that Umbrith passes the constant from the first sample on.
    float last = 0.5f;
    for (int block = 0; block < 200; ++block) {
        if (block == 10)
            player.place.take_position(0, value_of_choice(distra, int(strandel_registry().size())));
        player.place.work();
        player.place.update();
        alignas(16) float left[BLOCK_SIZE], right[BLOCK_SIZE];
        std::fill_n(left, BLOCK_SIZE, 0.5f);
        std::fill_n(right, BLOCK_SIZE, 0.5f);
        player.place.process(left, right, true);
        for (float x : left) {
            ASSERT_NEAR(x, last, 0.02f) << "block " << block;
            last = x;
        }
    }
    EXPECT_EQ(player.slot.p[0].get_display_text(), "Distra");
    // Proves that Distra has really taken over: a place that went on with the old sound would pass
    // the check for steps as well.
    EXPECT_LT(last, 0.4f);
}

TEST(Strandel, ChangesAChoiceWithoutAClick)
{
    StrandelPlayer player(vorrel);
    constexpr int mode = 4, clipped_only = 2;
    player.play(50, [](int, std::size_t) { return 0.5; });
    player.set(mode, clipped_only);
    player.play(200, [](int, std::size_t) { return 0.5; });
    EXPECT_NEAR(player.left.front(), 0.5f, 0.01f);
    // At 0.5 nothing is clipped, so a mode that plays only what was clipped ends in silence. With
    // steps of at most 0.01 the way there takes about fifty samples or more.
    EXPECT_NEAR(player.left.back(), 0.f, 1e-6f);
    for (std::size_t i = 1; i < player.left.size(); ++i)
        ASSERT_NEAR(player.left[i], player.left[i - 1], 0.01f);
}

TEST(Strandel, IsSilentWhereAMemberIsGoneAndPassesWhatItDoesntKnow)
{
    const auto loudest = [](int member) {
        StrandelPlayer player(member);
        player.play(4, [](int, std::size_t) { return 0.5; });
        return peak(player.left);
    };
    // Both are compared exactly: silence is zero, and an unknown member may not change the level
    // even slightly.
    EXPECT_EQ(loudest(no_op), 0.f);
    EXPECT_EQ(loudest(1000), 0.5f);

    StrandelPlayer player(1000);
    // The number isn't forced into the range of the registry, or saving the patch would lose the
    // choice.
    EXPECT_EQ(int(player.slot.p[0].value.i), 1000);
    EXPECT_EQ(player.slot.p[1].control_type, ct_none);
}
