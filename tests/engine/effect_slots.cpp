// Effects change their slots with everything that belongs to them.
#include "player.h"

#include <gtest/gtest.h>

namespace
{
struct EffectSlots : testing::Test
{
    enum Slot
    {
        a1,
        a2,
        b1
    };
    Player player;
    EffectRack& effects = player.synth.effects;

    // A type, the value of its third parameter, and how far a macro moves that.
    void put(int slot, int type, float value, float depth)
    {
        effects.request_type(slot, type);
        player.play(0.01f);
        const Parameter& parameter = player.patch.fx[slot].p[2];
        player.synth.set_parameter01(parameter.id, value, true);
        player.synth.modulation.set_modulation_depth01(parameter.id, ms_macro1, depth);
    }
    void expect(int slot, int type, float value, float depth)
    {
        SCOPED_TRACE("slot " + std::to_string(slot));
        const Parameter& parameter = player.patch.fx[slot].p[2];
        EXPECT_EQ(player.patch.fx[slot].type.value.i, type);
        EXPECT_EQ(effects.fx[slot] != nullptr, type != fxt_off);
        EXPECT_NEAR(parameter.get_value_normalized(), value, 1e-5f);
        EXPECT_NEAR(player.synth.modulation.get_modulation_depth01(parameter.id, ms_macro1), depth, 1e-5f);
    }
};
}

TEST_F(EffectSlots, MoveCopyAndSwap)
{
    put(a1, fxt_delay, 0.3f, 0.25f);
    effects.reorder_fx(a1, a2, EffectRack::move);
    player.play(0.01f);
    expect(a1, fxt_off, 0.f, 0.f);
    expect(a2, fxt_delay, 0.3f, 0.25f);

    // The copied one stays as the user has set it since.
    player.synth.set_parameter01(player.patch.fx[a2].p[2].id, 0.7f, true);
    effects.reorder_fx(a2, b1, EffectRack::copy);
    player.play(0.01f);
    expect(a2, fxt_delay, 0.7f, 0.25f);
    expect(b1, fxt_delay, 0.7f, 0.25f);

    put(a1, fxt_phaser, 0.1f, -0.5f);
    effects.reorder_fx(b1, a1, EffectRack::swap);
    player.play(0.01f);
    expect(a1, fxt_delay, 0.7f, 0.25f);
    expect(b1, fxt_phaser, 0.1f, -0.5f);

    for (const auto& [from, to] : {std::pair{8, 0}, {-1, 0}, {0, 8}, {a1, a1}})
        effects.reorder_fx(from, to, EffectRack::swap);
    player.play(0.01f);
    expect(a1, fxt_delay, 0.7f, 0.25f);
}
