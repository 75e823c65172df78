/*
 * Checks the menus of modulation sources, along with copy and paste of oscillators, LFOs and
 * scenes. Whole menu texts are compared first, then entries are chosen and the patch, the routings
 * or the view are read back. Menus are built anew for each choice, since their texts follow the
 * state: names, depths and the entries themselves change with what was chosen before.
 */
#include "common/storage/user_defaults.h"
#include "menu_fixture.h"

#include <cstring>

TEST_F(Menus, TellWhatASourceMoves)
{
    // A tenth of the whole pan range reads as 20.00 % in the menu below. The routing uses the
    // unipolar variant, and the menu asked for the bipolar one has to list it too.
    synth.modulation.set_modulation_depth01(scene.pan.id, ms_random_unipolar, 0.1f);
    synth.modulation.set_modulation_depth01(patch.scene[1].pan.id, ms_lfo1, 0.1f); // not on show
    synth.modulation.set_modulation_depth01(scene.lfo[1].rate.id, ms_lfo1, 0.1f);
    // The shape decides what an LFO is called: LFO 1 becomes MSEG 1 and LFO 2 becomes SEQ 2.
    scene.lfo[0].shape.value.i = ls_mseg;
    scene.lfo[1].shape.value.i = ls_step_sequencer;

    struct
    {
        int source;
        const char* menu;
    } const menus[] = {{ms_random_bipolar, R"([?] Random Bipolar
Switch to Random Unipolar
-
Edit Random Uni -> Pan: 20.00 %
-
Clear Random Uni -> Pan
Clear all Random Unipolar routings
)"},
                       {ms_lfo1, R"([?] Voice MSEG 1
-
Edit MSEG 1 -> SEQ 2 Rate: +2.031 Hz
-
Clear MSEG 1 -> SEQ 2 Rate
Clear all Voice MSEG 1 routings
-
Copy
)"},
                       {ms_macro1, R"([?] Macro 1
-
Edit value: 0.00 %
-
Assign macro to...
MIDI learn macro...
Clear learned MIDI (CC 41 Control 9 LSB)
-
Bipolar mode
Rename macro...
)"}};
    for (const auto& [source, menu] : menus)
        EXPECT_EQ(brief_text_of(modulation_source_menu(editor, source)), menu);

    choose(modulation_source_menu(editor, ms_random_bipolar), "Switch to Random Unipolar");
    EXPECT_TRUE(editor.view.uses_alternate(ms_random_bipolar));
    choose(modulation_source_menu(editor, ms_random_bipolar), "Clear all Random Unipolar routings");
    EXPECT_FALSE(synth.modulation.is_param_modulated(scene.pan.id));
    editor.modulationSourceClicked(ms_random_bipolar, false);
    editor.modulationSourceClicked(ms_random_bipolar, false); // its depths are edited
    EXPECT_THAT(text_of(modulation_source_menu(editor, ms_random_bipolar)),
                testing::HasSubstr("(Switch to Random Bipolar)"));
}

// One that has no name of its own bears that of the first parameter it moves.
TEST_F(Menus, RenameMacros)
{
    const auto menu = [&] { return modulation_source_menu(editor, ms_macro1); };
    // Points into the patch, so it shows each new label without being fetched again.
    const char* name = patch.custom_controller_label[0];
    const auto route = [&](const Parameter& parameter) {
        synth.modulation.set_modulation_depth01(parameter.id, ms_macro1, 0.1f);
    };
    choose(menu(), "Rename macro...", "Größe des Raumes");
    // ö and ß take two bytes each in UTF-8, so these 13 characters fill 15 bytes; the rest is cut
    // off.
    EXPECT_STREQ(name, "Größe des Rau"); // in whole letters
    choose(menu(), "Rename macro...", "");
    EXPECT_STREQ(name, "-");

    route(scene.pan), route(scene.filterunit[0].cutoff), route(scene.filterunit[0].resonance);
    // Stands for a label taken from the first routing. Clearing the cutoff leaves pan first;
    // clearing pan then makes resonance the first.
    std::strcpy(patch.custom_controller_label[0], "Pan");
    choose(menu(), "Clear Pan (Macro 1) -> Filter 1 Cutoff");
    EXPECT_STREQ(name, "Pan");
    choose(menu(), "Clear Pan (Macro 1) -> Pan");
    EXPECT_STREQ(name, "Resonance");
    choose(menu(), "Clear all Resonance (Macro 1) routings");
    EXPECT_STREQ(name, "-");
    EXPECT_FALSE(synth.modulation.is_modsource_used(ms_macro1));

    choose(menu(), "Bipolar mode");
    EXPECT_TRUE(scene.modsources[ms_macro1]->is_bipolar());
    UserDefaults::set_int(storage, "highPrecisionReadouts", 1);
    choose(menu(), "Edit value: 0.000000 %");
    EXPECT_TRUE(editor.isTypeinOpen());
}

TEST_F(Menus, CopyAndPaste)
{
    scene.osc[0].octave.value.i = 2;
    choose(oscillator_menu(editor, 0), "Copy");
    EXPECT_EQ(text_of(oscillator_menu(editor, 2)), "[?] Osc 3\n-\nCopy\nCopy with modulation\nPaste\n");
    choose(oscillator_menu(editor, 2), "Paste");
    EXPECT_EQ(scene.osc[2].octave.value.i, 2);

    scene.lfo[3].shape.value.i = ls_mseg;
    // Kept by the view, not the patch, yet copied along with the LFO.
    editor.view.time_edit_mode(0, 3) = 2;
    choose(modulation_source_menu(editor, ms_lfo1 + 3), "Copy");
    choose(modulation_source_menu(editor, ms_lfo1), "Paste");
    EXPECT_EQ(scene.lfo[0].shape.value.i, ls_mseg);
    EXPECT_EQ(editor.view.time_edit_mode(0, 0), 2);

    // A copied scene replaces what was copied before, so an oscillator has nothing to paste.
    choose(scene_menu(editor, 0), "Copy");
    EXPECT_EQ(text_of(oscillator_menu(editor, 2)), "[?] Osc 3\n-\nCopy\nCopy with modulation\n");
    choose(scene_menu(editor, 1), "Paste");
    EXPECT_EQ(patch.scene[1].osc[2].octave.value.i, 2);
}
