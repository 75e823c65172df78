/*
 * Checks that settings get their former behaviour when an effect is declared from an old revision,
 * and are left alone from the next one on. For each case and both revisions, a slot is declared
 * with its defaults, its listed parameters are moved away from the expected values, and it is
 * declared again as an upgrade. The defaults have to come first, since the limits read afterwards
 * belong to the declared type.
 */
#include "../support/effect_player.h"

#include <gtest/gtest.h>

// Settings that came later: a patch from before has what the effect did then, a newer one keeps its own.
TEST(EffectsOfOldPatches, SoundAsTheyDid)
{
    struct Setting
    {
        int parameter;
        float value; // or, of a switch, whether it is on
        bool is_switch = false;
    };
    const struct
    {
        int type, last_revision;
        std::vector<Setting> settings;
    } cases[] = {
        {fxt_delay, 15, {{1, 1, true}, {4, 1, true}, {5, 1, true}}},
        {fxt_chorus, 15, {{4, 1, true}, {5, 1, true}}},
        {fxt_reverb1, 15, {{5, 1, true}, {8, 1, true}}},
        {fxt_phaser, 13, {{8, 4}, {7, 0}}},
        {fxt_phaser, 15, {{10, 1}, {3, 1, true}}},
        {fxt_distortion, 15, {{3, 1, true}, {9, 1, true}}},
        {fxt_eq, 12, {{10, 1}}},
        {fxt_eq, 15, {{0, 1, true}, {3, 1, true}, {6, 1, true}}},
        {fxt_conditioner, 15, {{0, 1, true}, {1, 1, true}}},
        {fxt_vocoder, 10, {{8, 0}, {9, 0}, {10, 0}, {11, 1}}},
        {fxt_ring_modulator, 15, {{6, 1, true}, {7, 1, true}}},
        {fxt_rotary, 12, {{3, 0.7f}, {4, 0}, {4, 0, true}, {5, 0}, {6, 1}, {7, 1}}},
    };
    for (const auto& c : cases)
        for (const int revision : {c.last_revision, c.last_revision + 1}) {
            FxStorage slot;
            slot.type.value.i = c.type;
            declare_effect(slot, {.set_defaults = true});
            for (const Setting& setting : c.settings) {
                Parameter& parameter = slot.p[setting.parameter];
                // The start has to differ from the expected value, or an untouched setting would
                // look upgraded. So it is the maximum, unless that is the expected 1 itself.
                // Switches start in the opposite state for the same reason.
                const bool is_largest = setting.value == 1.f && parameter.max_value.f == 1.f;
                parameter.value = is_largest ? parameter.min_value : parameter.max_value;
                parameter.deactivated = setting.value != 0.f;
            }
            declare_effect(slot, {.upgrade_from_revision = revision});
            for (const Setting& setting : c.settings) {
                SCOPED_TRACE(testing::Message() << "type " << c.type << ", parameter " << setting.parameter);
                const Parameter& parameter = slot.p[setting.parameter];
                const bool is_float = parameter.value_kind == ValueKind::floating;
                const float value = is_float ? parameter.value.f : float(parameter.value.i);
                const float found = setting.is_switch ? float(!parameter.deactivated) : value;
                // This demands both directions: the expected value up to the last old revision,
                // and a different one after it. For the rotary's 0.7, revision 12 has to bring it
                // and 13 must not.
                EXPECT_EQ(found == setting.value, revision == c.last_revision);
            }
        }
}
