/*
 * Checks that effects and oscillators can still be played while the program is being torn down.
 * The test sets a function on a global and calls exit; the global's destructor then runs every
 * type for a few blocks, and the exit code tells whether that went well.
 */
#include "../../support/effect_player.h"
#include "common/effects/collection/registry.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>

// Hosts may end without waiting for their audio: what is global in the sound's code must outlast it.

namespace
{
// The first global of all is the last one to go.
struct LastOfAll
{
    std::function<void()> act;
    ~LastOfAll()
    {
        // Empty in a run that never set it; calling it then would throw out of a destructor and
        // end the program.
        if (act) act();
    }
};
__attribute__((init_priority(101))) LastOfAll last_of_all;

void play_everything(EffectPlayer& effects, OscillatorPlayer& oscillators)
{
    for (int type = 1; type < n_fx_types; ++type)
        for (int member = 0; member < (has_members(type) ? int(strandel_registry().size()) : 1); ++member) {
            declare_anew(effects.slot, type, has_members(type) ? member : -1);
            for (const Parameter& parameter : effects.slot.p) parameter.get_display_text();
            effects.start();
            effects.play(3, [](int, std::size_t i) { return i % 2 ? 0.1 : -0.1; });
        }
    for (int type = 0; type < n_osc_types; ++type) {
        oscillators.slot.type.value.i = type;
        declare_oscillator(oscillators.slot, {.set_defaults = true});
        Parameter& kind = oscillators.slot.p[0]; // in some types
        const int kinds = kind.value_kind == ValueKind::integer ? kind.max_value.i + 1 : 1;
        for (int i = 0; i < kinds; ++i) {
            // With one kind the first parameter may not be an integer, and writing it would spoil
            // its value.
            if (kinds > 1) kind.value.i = i;
            for (const Parameter& parameter : oscillators.slot.p) parameter.get_display_text();
            oscillators.start(60.f);
            oscillators.play(60.f, 3);
        }
    }
}
}

TEST(ProgramEnd, LeavesTheSoundItsTables)
{
    // Locals are enough, since std::exit does not unwind the stack and they still exist when the
    // destructor uses them.
    EffectPlayer effects(fxt_delay);
    OscillatorPlayer oscillators(0);
    const auto end = [&] {
        // Runs only in the child process of EXPECT_EXIT, so the parent's function stays empty.
        last_of_all.act = [&] { play_everything(effects, oscillators); };
        std::exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}
