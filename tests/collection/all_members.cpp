/*
 * Puts each member of the registry through the same checks: texts that read back, bounded output
 * at many rates and settings, a limit on loudness, and a clean reset. The parameterized tests
 * receive an index into the registry, the fixture fetches the data sheet for it, and MemberPlayer
 * makes a playable member from that sheet. The last test stands apart and holds the menu order
 * against the registry.
 */
#include "member_player.h"

#include "common/base/random.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>
#include <string_view>
#include <tuple>

// What every member of the collection owes the musician, whatever it does to the sound.

namespace
{
using Frame = MemberPlayer::Frame;

class AllMembers : public testing::TestWithParam<int>
{
protected:
    const DataSheet& sheet = strandel_registry()[std::size_t(GetParam())].sheet;
};

INSTANTIATE_TEST_SUITE_P(, AllMembers, testing::Range(0, int(strandel_registry().size())),
                         [](const auto& info) {
                             // Becomes part of the test's name, so googletest needs it to be
                             // unique and made of letters, digits and underscores.
                             return strandel_registry()[std::size_t(info.param)].sheet.name;
                         });

// Quiet and loud passages, clicks and silence, different on both sides.
Frame music(int frame)
{
    // Each loudness lasts 500 frames and the pattern repeats after 2500, so a passage of 2500
    // frames meets all five.
    const float loudness[] = {0.1f, 1.f, 0.f, 8.f, 0.001f};
    const float level = loudness[frame / 500 % 5];
    const float t = float(frame);
    return {level * std::sin(t * 0.05f), frame % 700 == 0 ? level : level * std::sin(t * 0.0713f + 1.f)};
}

bool is_sound(const std::vector<Frame>& output)
{
    // Comparisons with NaN are false, so NaN fails here just as infinity does.
    return std::ranges::all_of(output,
                               [](Frame f) { return std::abs(f.left) < 1e9f && std::abs(f.right) < 1e9f; });
}
}

TEST_P(AllMembers, ShowTextsThatCanBeTyped)
{
    std::set<std::string> names;
    for (const Control& control : std::span(sheet.controls).first(std::size_t(sheet.parameter_count()))) {
        SCOPED_TRACE(control.name);
        // The insertion reports false for a name that an earlier control already has.
        EXPECT_TRUE(names.insert(control.name).second);
        EXPECT_TRUE(control.initial >= 0 && control.initial <= 1);
        EXPECT_FALSE(control.parse("loud"));
        EXPECT_FALSE(control.parse(""));

        std::vector<float> values = {control.initial, 0.f, 0.3f, 0.5f, 1.f};
        if (control.is_choice()) {
            values.clear();
            for (int i = 0; i <= control.last_choice(); ++i)
                values.push_back(value_of_choice(i, control.last_choice() + 1));
        }
        std::set<std::string> texts;
        for (float value : values) {
            const std::string text = control.text(value, 2);
            texts.insert(text);
            // The others are only checked for having texts that differ.
            if (!control.law.is_typed) continue;
            const std::optional<float> typed = control.parse(text);
            ASSERT_TRUE(typed) << text;
            // Compares texts instead of values, since a value may lose digits on its way through
            // the text.
            EXPECT_EQ(control.text(*typed, 2), text);
        }
        EXPECT_GT(texts.size(), 1u);
        if (control.is_choice()) {
            // Each choice needs a text of its own, while other controls only have to show two
            // different ones.
            EXPECT_EQ(texts.size(), values.size());
        }
    }
}

// Wherever the controls stand and however they move, with anything at the input.
TEST_P(AllMembers, StaySoundAtEveryRate)
{
    for (double rate : {22050., 44100., 48000., 96000., 192000., 384000.}) {
        SCOPED_TRACE(rate);
        MemberPlayer player(sheet, {}, rate);
        EXPECT_TRUE(is_sound(player.play(5000, music)));

        MinimalStandard random(7);
        for (int setting = 0; setting < 12; ++setting) {
            for (int i = 0; i < sheet.parameter_count(); ++i) {
                const float value = random.next_01();
                // The first two settings put all controls at 0 and then at 1. Later ones are
                // random, with values below 0.2 moved to exactly 0 so that this end comes up
                // often. The player is kept, so controls jump while the member still holds earlier
                // sound.
                player.member->set_parameter(i, setting < 2 ? float(setting) : value < 0.2f ? 0.f : value);
            }
            ASSERT_TRUE(is_sound(player.play(2500, music))) << "setting " << setting;
        }

        // 3e38 is just below the largest float, so doubling or squaring it overflows. The periods
        // 5 and 3 have no common factor, so 40 frames bring every pairing of the two sides.
        const float invalid[] = {std::nanf(""), HUGE_VALF, -HUGE_VALF, 3e38f, -1e30f};
        // What comes out here isn't judged; the member only has to be sound again in the passage
        // after it.
        player.play(40, [&](int frame) { return Frame{invalid[frame % 5], invalid[frame % 3]}; });
        ASSERT_TRUE(is_sound(player.play(5000, music)));
    }
}

// Noise at -20 dB, with the controls as they come.
TEST_P(AllMembers, DontRoar)
{
    MinimalStandard random(3);
    MemberPlayer player(sheet);
    // Evenly spread noise has an RMS of its peak divided by the root of 3: 0.173 / 1.732 = 0.1,
    // which is -20 dB.
    const auto output = player.play(3 * 44100, [&](int) {
        return Frame{0.173f * random.next_pm1(), 0.173f * random.next_pm1()};
    });
    double power = 0.;
    for (std::size_t i = output.size() / 2; i < output.size(); ++i) power += output[i].left * output[i].left;
    // Only the second half was summed, hence the factor 2. The limit of 0.5 is about 14 dB above
    // the input.
    EXPECT_LT(std::sqrt(2. * power / double(output.size())), 0.5);
}

// After a reset there is nothing left of what was played, and a changed rate counts as if it
// had always been so.
TEST_P(AllMembers, StartAfreshOnReset)
{
    seed_rand15(1);
    MemberPlayer fresh(sheet, {}, 88200);
    const std::vector<Frame> expected = fresh.play(3000, music);

    MemberPlayer used(sheet, {}, 44100);
    used.play(3000, music);
    used.member->set_sample_rate(88200);
    used.play(3000, music);
    // Seeded before the reset as it was before the fresh member was built, so both draw the same
    // random numbers. The comparison below has no tolerance.
    seed_rand15(1);
    used.member->reset();
    EXPECT_TRUE(used.play(3000, music) == expected);
}

// Groups from A to Z, in each the members by their numbers. One that is hidden leaves a gap behind its group.
TEST(Collection, MenuGroupsItsMembers)
{
    const auto members = strandel_registry();
    ASSERT_EQ(strandel_menu_order().size(), members.size());
    const auto place = [](const StrandelRegistration& member) {
        return std::tuple(std::string_view(member.group), member.display_order);
    };
    const auto hidden = std::ranges::find(members, hidden_member, &StrandelRegistration::display_order);
    const StrandelRegistration* last = nullptr;
    for (const int id : strandel_menu_order()) {
        if (id == hidden_member) {
            // A gap has to follow its own group. It doesn't become the last member, so the next
            // one is compared with the member before the gap.
            EXPECT_STREQ(last->group, hidden->group);
            continue;
        }
        const StrandelRegistration& member = members[std::size_t(id)];
        EXPECT_NE(member.display_order, hidden_member) << member.display_name;
        if (last) {
            // Strictly less, so two visible neighbours can't share both group and number.
            EXPECT_LT(place(*last), place(member)) << member.display_name;
        }
        last = &member;
    }
}
