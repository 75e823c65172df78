// Effects change their slots with everything that belongs to them.
#include "../support/memory_calls.h"
#include "player.h"

#include <gtest/gtest.h>

namespace
{
// GoogleTest builds a new fixture for each test, so no test finds effects that another one left
// behind. A change takes two steps here: a request, then settle(), which processes blocks until
// the rack has no requests left. A check made before that could still meet the old effect.
struct EffectSlots : testing::Test
{
    // The values are indices into patch.fx and into the rack, and also bit positions in
    // fx_disable: send_1 is bit 4, or 16.
    enum Slot
    {
        a1,
        a2,
        b1,
        send_1 = 4,
        global_1 = 6
    };
    Player player;
    // Refers to a part of player, so player has to stay declared before it: members are
    // initialised in the order of their declaration.
    EffectRack& effects = player.synth.effects;

    // Effects are built aside, while the sound goes on.
    void settle()
    {
        while (effects.has_requests()) player.synth.process();
    }
    void choose(int slot, int type)
    {
        effects[slot].request_type(type);
        settle();
    }

    // A type, the value of its third parameter, and how far a macro moves that.
    void put(int slot, int type, float value, float depth)
    {
        // The type has to settle first, as value and depth are meant for the third parameter of
        // the new effect, not of the one it replaces.
        choose(slot, type);
        const Parameter& parameter = player.patch.fx[slot].p[2];
        player.synth.parameters.set_parameter01(parameter.id, value);
        player.synth.modulation.set_modulation_depth01(parameter.id, ms_macro1, depth);
    }
    void expect(int slot, int type, float value, float depth)
    {
        SCOPED_TRACE("slot " + std::to_string(slot));
        const Parameter& parameter = player.patch.fx[slot].p[2];
        EXPECT_EQ(player.patch.fx[slot].type.value.i, type);
        // The patch and the rack are checked apart: a slot has to hold an effect exactly when its
        // type is not off.
        EXPECT_EQ(bool(effects[slot]), type != fxt_off);
        EXPECT_NEAR(parameter.get_value_normalized(), value, 1e-5f);
        EXPECT_NEAR(player.synth.modulation.get_modulation_depth01(parameter.id, ms_macro1), depth, 1e-5f);
    }
    void reorder(int from, int to, FxMove move)
    {
        effects.reorder_fx(from, to, move);
        settle();
    }
};
}

TEST_F(EffectSlots, MoveCopyAndSwap)
{
    put(a1, fxt_delay, 0.3f, 0.25f);
    reorder(a1, a2, FxMove::move);
    expect(a1, fxt_off, 0.f, 0.f);
    expect(a2, fxt_delay, 0.3f, 0.25f);

    // The copied one stays as the user has set it since.
    player.synth.parameters.set_parameter01(player.patch.fx[a2].p[2].id, 0.7f);
    // The value is 0.7 by now, but was 0.3 when the effect moved in, so a copy of older settings
    // would show.
    reorder(a2, b1, FxMove::copy);
    expect(a2, fxt_delay, 0.7f, 0.25f);
    expect(b1, fxt_delay, 0.7f, 0.25f);

    put(a1, fxt_phaser, 0.1f, -0.5f);
    // Types, values and the signs of the depths differ, so whatever stays behind in its old slot
    // shows.
    reorder(b1, a1, FxMove::swap);
    expect(a1, fxt_delay, 0.7f, 0.25f);
    expect(b1, fxt_phaser, 0.1f, -0.5f);

    // Also onto another one of its type.
    put(b1, fxt_delay, 0.2f, 0.6f);
    // Both slots hold a delay, so the type tells nothing: a1 has to go from 0.7 and 0.25 to 0.2
    // and 0.6.
    reorder(b1, a1, FxMove::copy);
    expect(a1, fxt_delay, 0.2f, 0.6f);

    // None of these may change anything: a slot number out of range on either side, or a slot
    // swapped with itself.
    for (const auto& [from, to] : {std::pair{8, 0}, {-1, 0}, {0, 8}, {a1, a1}})
        reorder(from, to, FxMove::swap);
    expect(a1, fxt_delay, 0.2f, 0.6f);
}

TEST_F(EffectSlots, NewTypeHasItsOwnSwitches)
{
    choose(a1, fxt_delay);
    for (Parameter& parameter : player.patch.fx[a1].p) {
        parameter.temposync = parameter.extend_range = parameter.absolute = true;
        // Inverted rather than set, since a parameter may start either way; so each one differs
        // from its start.
        parameter.deactivated = !parameter.deactivated;
    }
    choose(a1, fxt_chorus);
    // The second slot had no switches changed and serves as the reference for the first.
    choose(a2, fxt_chorus);
    for (int k = 0; k < n_fx_params; ++k) {
        const Parameter &changed = player.patch.fx[a1].p[k], &fresh = player.patch.fx[a2].p[k];
        EXPECT_FALSE(changed.temposync || changed.extend_range || changed.absolute) << k;
        EXPECT_EQ(changed.deactivated, fresh.deactivated) << k;
    }
}

TEST_F(EffectSlots, KeepExtendedRanges)
{
    choose(a1, fxt_resonator);
    Parameter& low_band = player.patch.fx[a1].p[0];
    const float normal_end = low_band.max_value.f;
    low_band.extend_range = true;
    low_band.apply_extended_range(0.f);
    // If the range did not grow, the rest would pass without proving anything.
    ASSERT_GT(low_band.max_value.f, normal_end);
    player.synth.parameters.set_parameter01(low_band.id, 1.f);
    const float highest = low_band.value.f;

    const auto project = player.synth.save_state();
    // Moved to the other end, so that the value can come back only from the saved state. It lies
    // beyond the normal range, so it would come back lower if it were limited to that range on the
    // way.
    player.synth.parameters.set_parameter01(low_band.id, 0.f);
    player.synth.load_state(project);
    EXPECT_EQ(low_band.value.f, highest);
    reorder(a1, b1, FxMove::copy);
    EXPECT_EQ(player.patch.fx[b1].p[0].value.f, highest);
}

// A host writes all it knows at once: the type, then values that only the new type understands.
TEST_F(EffectSlots, TakeValuesThatComeWithTheirType)
{
    choose(a1, fxt_delay);
    const FxStorage& slot = player.patch.fx[a1];
    const auto position = [&](int type) {
        // Whole numbers are spread over 0.005 to 0.995: type 0 lies at 0.005, the highest one at
        // 0.995.
        return 0.005f + 0.99f * float(type) / float(slot.type.max_value.i);
    };
    player.synth.automate_parameter(slot.type.id, position(fxt_reverb2));
    // No block is processed between the two calls, so this value arrives while the delay is still
    // in the slot and has to wait for the reverb.
    player.synth.automate_parameter(slot.p[2].id, 0.25f);
    settle();
    expect(a1, fxt_reverb2, 0.25f, 0.f);
}

// Also where the effect before had the same value, and when the host comes back to what still plays.
TEST_F(EffectSlots, TakeWhatTheHostWantsLast)
{
    choose(a1, fxt_strandel);
    const FxStorage& slot = player.patch.fx[a1];
    const auto automate = [&](const Parameter& parameter, float position) {
        player.synth.automate_parameter(parameter.id, position);
    };
    const float vorrel = slot.p[0].get_value_normalized(),
                umbrith = 0.005f + 0.99f * 6.f / float(slot.p[0].max_value.i);
    automate(slot.p[0], umbrith);
    // Writes the value that is there already. It still counts as a wish of the host and has to
    // outlast the change that the line before asked for.
    automate(slot.p[1], slot.p[1].get_value_normalized());
    settle();
    EXPECT_EQ(slot.p[0].get_display_text(), "Umbrith");
    EXPECT_EQ(slot.p[1].get_value_normalized(), 0.f);
    EXPECT_EQ(slot.p[5].get_display_text(), "100.00 %");

    automate(slot.p[0], vorrel);
    // Umbrith still plays, as no block has passed, so this asks for what is there. It has to win
    // over the request just before it all the same.
    automate(slot.p[0], umbrith);
    settle();
    EXPECT_EQ(slot.p[0].get_display_text(), "Umbrith");
}

TEST_F(EffectSlots, ChangeWithoutMemoryCallsOnTheAudioThread)
{
    for (int type = fxt_off; type < n_fx_types; ++type) {
        effects[a1].request_type(type);
        // Reset after the request, so that what request_type() itself allocates is not counted,
        // but the blocks that bring the effect in are.
        memory_calls = 0;
        settle();
        for (int block = 0; block < 10; ++block) player.synth.process();
        EXPECT_EQ(memory_calls, 0) << "type " << type;
    }
}

// What was heard before is gone, however long ago that was.
TEST_F(EffectSlots, BeginSilentWhenSwitchedOnAgain)
{
    Parameter &bypass = player.patch.fx_bypass, &disable = player.patch.fx_disable;
    choose(a1, fxt_reverb1);
    for (const auto& [parameter, off] : {std::pair{&bypass, 3}, {&disable, 1}}) {
        player.synth.play_note(0, 60, 127, 0.f);
        player.play(0.3f);
        player.synth.release_note(0, 60, 0);
        player.play(0.1f);
        // Without an audible tail here, the silence expected below would prove nothing.
        ASSERT_GT(player.level(), 1e-3f);
        parameter->value.i = off;
        player.play(0.1f);
        parameter->value.i = 0;
        player.synth.play_note(0, 60, 127, 0.f); // the reverb awakes, but its pre-delay is longer than this
        player.play(0.03f);                      // while it fades in, the note is heard
        player.play(0.05f);
        EXPECT_LT(player.level(), 1e-3f) << parameter->get_full_name();
        player.synth.all_notes_off();
    }
}

// The second difference of a low tone shows steps: 0.1 to 0.4 where an effect comes or goes at once.
TEST_F(EffectSlots, NeverClickWhenTheyComeAndGo)
{
    // Returns the largest second difference in the left channel around a change. It listens to one
    // block before the change, so that a step at the seam is seen as well.
    const auto sharpest_after = [this](auto&& change) {
        std::vector<float> heard;
        const auto listen = [&] {
            player.synth.process();
            heard.insert(heard.end(), player.synth.output[0], player.synth.output[0] + BLOCK_SIZE);
        };
        listen();
        change();
        // At least 100 blocks, and more while a request is open, so that the exchange itself is
        // among them.
        for (int block = 0; block < 100 || effects.has_requests(); ++block) listen();
        float sharpest = 0.f;
        // A straight line gives 0 and a jump gives its height: 0, 0, 0.2 gives 0.2. The first two
        // samples have no two before them.
        for (std::size_t i = 2; i < heard.size(); ++i)
            sharpest = std::max(sharpest, std::abs(heard[i] - 2.f * heard[i - 1] + heard[i - 2]));
        return sharpest;
    };
    constexpr float limit = 0.05f;
    player.synth.play_note(0, 36, 127, 0.f);
    for (const int slot : {a1, send_1, global_1}) {
        SCOPED_TRACE("slot " + std::to_string(slot));
        choose(slot, fxt_delay);
        player.play(0.5f);
        // The bit of the slot switches it off, 0 switches it on again: 1 for a1, 16 for send_1, 64
        // for global_1.
        for (const int off : {1 << slot, 0})
            EXPECT_LT(sharpest_after([&] { player.patch.fx_disable.value.i = off; }), limit)
                << (off ? "off" : "on");
        for (const int type : {fxt_chorus, fxt_off})
            EXPECT_LT(sharpest_after([&] { effects[slot].request_type(type); }), limit) << "type " << type;
    }
}

// A patch that sends much goes; in the next one, which sends nothing, somebody chooses an echo.
TEST_F(EffectSlots, GetNothingThatOnlyTheOneBeforeWasSent)
{
    auto& level = player.patch.scene[0].send_fx[0].value.f;
    choose(send_1, fxt_reverb1);
    level = 1.f;
    player.synth.play_note(0, 60, 127, 0.f);
    player.play(0.1f);
    // The note is still held and still sent at full level when the reverb goes.
    choose(send_1, fxt_off);
    level = 0.f;
    player.play(0.1f);

    choose(send_1, fxt_reverb1);
    player.play(0.1f);
    player.synth.release_note(0, 60, 0);
    player.play(0.1f);
    // The note has had 0.1 s to fade, so a sound in this stretch could only come from a reverb
    // that kept something.
    player.play(0.2f);
    EXPECT_LT(player.level(), 1e-4f);
}

TEST_F(EffectSlots, SwitchesReadAsWritten)
{
    const int id = player.patch.fx_disable.id;
    // 0x92 sets bits 1, 4 and 7, 0xFF the lowest eight. Each mask has to survive the way through a
    // float between 0 and 1.
    for (const int off : {0, 1, 0x92, 0xFF}) {
        player.patch.fx_disable.value.i = off;
        const float read = player.synth.parameters.get_parameter01(id);
        // Something else is written in between, so that the mask cannot be right just because
        // nothing was written.
        player.synth.parameters.set_parameter01(id, 0.5f);
        player.synth.parameters.set_parameter01(id, read);
        EXPECT_EQ(player.patch.fx_disable.value.i, off);
    }
}
