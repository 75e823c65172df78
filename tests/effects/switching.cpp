/*
 * Plays each effect with a steady signal, changes one parameter at a time and compares the sound
 * with what the effect does when left alone. every_effect lists the cases, and the fixture builds
 * a started player for each. switches_of collects what can change in one step, while
 * each_leaping_cut moves the cut frequencies between their ends. Clicks are found by sharpness and
 * stray sound by the peak. Each call of play replaces the player's output, so whatever is needed
 * from before a change has to be copied first.
 */
#include "../support/effect_player.h"
#include "common/base/random.h"
#include "common/effects/collection/registry.h"

#include <gtest/gtest.h>

// Whatever is switched or chosen while an effect plays, and after that: every control of every effect, the
// members of the collection one by one.

namespace
{
struct Kind
{
    int type, member; // -1: has none
};

// Types without a description are left out. The collection's own type is replaced by one entry for
// each member, so a new member is tested as soon as it is in the registry.
std::vector<Kind> every_effect()
{
    std::vector<Kind> kinds;
    for (int type = 0; type < n_fx_types; ++type)
        if (effect_description(type) && type != fxt_strandel) kinds.push_back({type, -1});
    for (int member = 0; member < int(strandel_registry().size()); ++member)
        kinds.push_back({fxt_strandel, member});
    return kinds;
}

std::string name_of(const testing::TestParamInfo<Kind>& info)
{
    const auto [type, member] = info.param;
    std::string name =
        member < 0 ? effect_description(type)->name : strandel_registry()[std::size_t(member)].sheet.name;
    // GoogleTest takes only letters, digits and underscores in these names, and each just once.
    // Two names that differ only in their spaces would collide.
    std::erase(name, ' ');
    return name;
}

class EveryEffect : public testing::TestWithParam<Kind>
{
protected:
    // The order matters: declaring the member gives the parameters their labels, by which Mix is
    // found, and the start comes last so that playing begins with these values. Mix is turned up
    // fully because the dry sound would cover part of what the effect does.
    EveryEffect() : player(GetParam().type)
    {
        if (GetParam().member >= 0)
            declare_effect(player.slot, {.set_defaults = true, .member = GetParam().member});
        for (Parameter& p : player.slot.p)
            if (p.get_label() == "Mix") p.value.f = 1.f;
        player.start();
    }

    EffectPlayer player;
};

INSTANTIATE_TEST_SUITE_P(, EveryEffect, testing::ValuesIn(every_effect()), name_of);

double tone(int, std::size_t i)
{
    // On its own this bends by at most 0.25 * (2 pi * 113 / 48000)^2, about 0.00005, far below the
    // 0.01 that the switching test allows. Any sharper corner comes from the effect.
    return 0.25 * std::sin(2. * std::numbers::pi * 113. * double(i) / 48000.);
}

// How much the wave bends at its sharpest corner.
float sharpness(const std::vector<float>& x, std::size_t from = 0)
{
    float sharpest = 0.f;
    // The second difference: a straight line such as 1, 2, 3 gives 0, a leap such as 0, 0, 1 gives
    // 1. It needs two samples before the one it looks at, so fewer than three give 0.
    for (std::size_t i = from + 2; i < x.size(); ++i)
        sharpest = std::max(sharpest, std::abs(x[i] - 2.f * x[i - 1] + x[i - 2]));
    return sharpest;
}

// What changes in one step: switches, and choices to any other value.
struct Switch
{
    // Refers into the slot, so the slot has to outlive the switch.
    Parameter& parameter;
    bool is_activity;

    void turn(MinimalStandard& random) const
    {
        if (is_activity)
            parameter.deactivated = !parameter.deactivated;
        else if (parameter.value_kind == ValueKind::boolean)
            parameter.value.b = !parameter.value.b;
        else {
            const int lowest = parameter.min_value.i, others = parameter.max_value.i - lowest;
            // Draws among the other values and steps over the current one. With a range of 0 to 3
            // and a value of 1, draws of 0, 1 and 2 become 0, 2 and 3. It needs at least two
            // values, which switches_of sees to, and a random number below 1, or the result would
            // pass the maximum.
            const int next = lowest + int(random.next_01() * float(others));
            parameter.value.i = next + (next >= parameter.value.i);
        }
    }
};

std::vector<Switch> switches_of(FxStorage& slot, int type)
{
    std::vector<Switch> all;
    for (Parameter& p : slot.p) {
        // Another member would give the remaining parameters a new meaning while the list still
        // refers to them. The members are cases of their own anyway.
        const bool chooses_member = type == fxt_strandel && &p == &slot.p[0];
        if (p.control_type == ct_none || chooses_member) continue;
        // A parameter can be in the list twice, once for its activity and once for its value.
        if (p.can_deactivate()) all.push_back({p, true});
        if (p.value_kind != ValueKind::floating && p.max_value.i > p.min_value.i) all.push_back({p, false});
    }
    return all;
}
}

TEST_P(EveryEffect, DoesntClickWhenItIsSwitched)
{
    constexpr int blocks = 500;
    // Only the last 100 of the 500 blocks count as settled, when the change before has died away.
    constexpr std::size_t settled = 400 * BLOCK_SIZE;
    for (const Switch& s : switches_of(player.slot, GetParam().type)) {
        player.play(blocks, tone);
        MinimalStandard random(5);
        float worst = 0.f;
        // After 24 turns an on-off switch is back where it began, whereas a choice stays at the
        // last value drawn while the next parameters are tested.
        for (int moment = 0; moment < 24; ++moment) {
            // The last two samples from before the switch go in front, so that a corner right at
            // the seam is seen.
            std::vector<float> heard(player.left.end() - 2, player.left.end());
            const float before = sharpness(player.left, settled);
            s.turn(random);
            player.play(blocks, tone);
            heard.insert(heard.end(), player.left.begin(), player.left.end());
            const float by_itself = std::max(before, sharpness(player.left, settled));
            // The effect may be as sharp as its settled sound before or after the switch, doubled.
            // If that is 0.002 by itself, the limit for the whole stretch is 0.014.
            worst = std::max(worst, sharpness(heard) - 2.f * by_itself);
        }
        EXPECT_LT(worst, 0.01f) << s.parameter.get_label() << (s.is_activity ? " switched" : "");
    }
}

TEST_P(EveryEffect, KeepsSilentWhenItIsSwitched)
{
    const auto loudest = [this] { return std::max(peak(player.left), peak(player.right)); };
    for (const Switch& s : switches_of(player.slot, GetParam().type)) {
        MinimalStandard random(5);
        for (int moment = 0; moment < 4; ++moment) {
            player.play(1000, tone);
            // The long silence lets tails and echoes die away, and the short one after it is what
            // gets measured.
            player.play_silence(6000);
            player.play_silence(300);
            const float before = loudest();
            // An effect that makes sound of its own can't be judged this way, so the test ends
            // here for all its remaining parameters too.
            if (before > 1e-3f) return; // noise
            s.turn(random);
            player.play_silence(1000);
            // Nothing that a switched section still held may come out again. Where it was fully
            // silent before, 0.0001 is allowed.
            EXPECT_LT(loudest(), std::max(2.f * before, 1e-4f))
                << s.parameter.get_label() << (s.is_activity ? " switched" : "");
        }
    }
}

// Tests each cut of an effect while it leaps from end to end. It begins where it lets everything through.
template <class Test> static void each_leaping_cut(FxStorage& effect, const Test& test)
{
    for (Parameter& cut : effect.p) {
        if (cut.control_type != ct_frequency_audible_deactivatable) continue;
        SCOPED_TRACE(cut.get_label());
        const ParameterValue normal = cut.value;
        const bool is_low = cut.get_label() == "Low Cut";
        bool is_open = true;
        // A low cut is open at its minimum and closed at its maximum, any other cut the other way
        // round.
        const auto place = [&] { cut.value = is_open == is_low ? cut.min_value : cut.max_value; };
        place();
        test([&] {
            is_open = !is_open;
            place();
        });
        // The next cut is tested with this one back at its usual value.
        cut.value = normal;
    }
}

// A cut that leaps boosts nothing on its way.
TEST_P(EveryEffect, HoldsItsLevelWhileCutsLeap)
{
    MinimalStandard random(1);
    // The noise gives the cuts something to work on at all frequencies, where the tone alone has
    // just one.
    const auto sound = [&](int side, std::size_t i) {
        return 0.5 * tone(side, i) + 0.02 * random.next_pm1();
    };
    each_leaping_cut(player.slot, [&](const auto& leap) {
        player.play(1000, sound);
        // The first stretch lets the effect settle, the second replaces it and gives the level to
        // compare with.
        player.play(1000, sound);
        const float open = peak(player.left);
        for (int i = 0; i < 24; ++i) {
            leap();
            player.play(151, sound);
            EXPECT_LT(peak(player.left), 1.3f * open);
        }
    });
}

TEST_P(EveryEffect, DoesntClickWhileCutsLeap)
{
    each_leaping_cut(player.slot, [&](const auto& leap) {
        player.play(1000, tone);
        player.play(300, tone);
        const float by_itself = sharpness(player.left), open = peak(player.left);
        for (int i = 0; i < 24; ++i) {
            std::vector<float> heard(player.left.end() - 2, player.left.end());
            leap();
            player.play(301, tone);
            heard.insert(heard.end(), player.left.begin(), player.left.end());
            // The allowance grows with the level, so loud effects are judged like soft ones: at a
            // peak of 0.25 it is 0.005 on top of twice the usual sharpness.
            EXPECT_LT(sharpness(heard), 2.f * by_itself + 0.02f * open);
        }
    });
}
