/*
 * Checks the menus of parameters: what they list, what their entries do and what becomes of an
 * entry when the patch changes under an open menu. State is mostly written straight into the
 * patch, parameter_menu builds a menu from it, and the result is read back from the patch, the
 * storage or the synthesizer. Effect types are only requested, so apply_requests has to run before
 * the effect's parameters are looked up. One test just runs the entries of many kinds of
 * parameters, for tools that watch memory.
 */
#include "common/oscillators/modern_oscillator.h"
#include "menu_fixture.h"

#include <set>

// Gathers the actions of the menu and its submenus, each entry's own before those below it. The
// functions are copied, so they can be called after the menu is gone.
static std::vector<std::function<void()>> actions_of(const Menu& menu)
{
    std::vector<std::function<void()>> actions;
    for (const Menu& entry : menu.entries) {
        // Skips the ranges, such as CC 20 ... 39, along with everything below them.
        if (entry.text.starts_with("CC ")) continue; // all do the same
        if (entry.action) actions.push_back(entry.action);
        std::ranges::copy(actions_of(entry), std::back_inserter(actions));
    }
    return actions;
}

// The state set here brings out entries that depend on it: learned MIDI, routings to edit and
// clear, the subtypes of a comb filter and the note priorities of a mono mode.
TEST_F(Menus, TellWhatAParameterCan)
{
    const Parameter& cutoff = scene.filterunit[0].cutoff;
    storage.set_tuning_application_mode(TuningState::after_modulation);
    synth.modulation.set_modulation_depth01(cutoff.id, ms_velocity, 0.05f);
    synth.modulation.set_modulation_depth01(cutoff.id, ms_lfo1, 0.1f);
    // Bit 16 marks an NRPN and the lower bits hold its number, so 65536 + 300 is listed as NRPN
    // 300.
    scene.filterunit[0].cutoff.midictrl = 1 << 16 | 300;
    scene.filterunit[1].type.value.i = 8; // comb
    scene.lfo[0].rate.temposync = true;
    // One oscillator without keytrack is enough for the menu of Osc 1, whose own is on, to offer
    // enabling it for all.
    scene.osc[1].keytrack.value.b = false;
    scene.polymode.value.i = pm_mono;

    struct
    {
        const Parameter& parameter;
        const char* menu;
    } const menus[] = {
        {cutoff, R"([?] Filter 1 Cutoff
-
Edit value: 523.25 Hz
Reset filter cutoff to keytrack root
Apply SCL/KBM tuning to filter cutoff
-
Assign parameter to...
MIDI learn parameter...
Clear learned MIDI (NRPN 300)
-
Add modulation from...
-
Edit Velocity -> Filter 1 Cutoff: +238.42 Hz
Edit LFO 1 -> Filter 1 Cutoff: +585.48 Hz
-
Clear Velocity -> Filter 1 Cutoff
Clear LFO 1 -> Filter 1 Cutoff
Clear all
)"},
        {scene.portamento, R"([?] Portamento
-
Edit value: 0.000 s
Tempo sync
-
Constant rate
Glissando
Retrigger at scale degrees
-
Logarithmic curve
* Linear curve
Exponential curve
-
Assign parameter to...
MIDI learn parameter...
-
Add modulation from...
)"},
        {scene.osc[0].keytrack, R"([?] Osc 1 Keytrack
-
* Edit value: On
Enable keytrack for all oscillators
)"},
        {scene.filterunit[1].subtype, R"([?] Filter 2 Subtype
-
* 50% Wet
100% Wet
-
* Precise tuning
)"},
        {scene.polymode, R"([?] Play Mode
-
Poly
* Mono
Mono (Single Trigger)
Mono (Fingered Portamento)
Mono (Single Trigger + Fingered Portamento)
Latch (Monophonic)
-
* Last note priority
High note priority
Low note priority
Legacy note priority
-
Sustain pedal in mono mode
  * Sustain pedal holds all notes (no note off retrigger)
  Sustain pedal allows note off retrigger
)"},
        {patch.volume, R"([?] Global Volume
-
Edit value: 0.00 dB
-
Assign parameter to...
MIDI learn parameter...
-
Add modulation from...
-
Global hard clip disabled
Global hard clip at 0 dBFS
* Global hard clip at +18 dBFS
)"},
        {scene.filterunit[0].subtype, ""}, // its filter is off
    };
    for (const auto& [parameter, menu] : menus)
        EXPECT_EQ(brief_text_of(parameter_menu(editor, parameter.id)), menu);

    // In the order of their menu, each under its group.
    const auto types = text_of(parameter_menu(editor, scene.filterunit[1].type.id));
    EXPECT_THAT(types, testing::HasSubstr("-\nOff\nLowpass\n  12 dB\n  24 dB\n  Legacy Ladder\n"));
    EXPECT_THAT(types, testing::HasSubstr("* Effect\n  Allpass\n"));
    EXPECT_THAT(types, testing::HasSubstr("  * Comb +\n"));

    // A vocoder has its bands by fours.
    synth.effects[0].request_type(fxt_vocoder);
    // Only now does the slot take on the vocoder's parameters, among which the band count is
    // looked up.
    synth.apply_requests();
    const auto& controls = patch.fx[0].p;
    const auto bands = std::ranges::find(controls, int(ct_band_count), &Parameter::control_type);
    ASSERT_NE(bands, std::end(controls));
    const std::string counts = text_of(parameter_menu(editor, bands->id));
    EXPECT_THAT(counts, testing::HasSubstr("12"));
    EXPECT_THAT(counts, testing::Not(testing::HasSubstr("13")));

    // What plays a parameter isn't offered again, nor what can't play it.
    Menu menu = parameter_menu(editor, cutoff.id);
    EXPECT_THAT(text_of(entry_at(menu, "Add modulation from...")),
                testing::AllOf(testing::HasSubstr("Voice LFOs\n  Voice LFO 2\n"),
                               testing::Not(testing::HasSubstr("  Velocity\n"))));
    menu = parameter_menu(editor, patch.volume.id);
    // Voice LFOs can't play the global volume. A path that isn't in the menu gives an entry with
    // an empty text.
    EXPECT_TRUE(entry_at(menu, "Add modulation from... > Voice LFOs").text.empty());
}

// Lengths as they are played: a rate that is a third faster makes triplets.
TEST_F(Menus, OfferNoteLengths)
{
    Parameter &rate = scene.lfo[0].rate, &attack = scene.adsr[0].attack;
    const auto rate_menu = [&] { return parameter_menu(editor, rate.id); };
    choose(rate_menu(), "Tempo sync");
    for (const char* length : {"Straight > 1/4 note", "Dotted > 1/4 dotted", "Triplet > 1/4 triplet"}) {
        choose(rate_menu(), length);
        // Drops the kind: in "Dotted > 1/4 dotted" the mark is found at 7, and the text from 9 on
        // is "1/4 dotted".
        EXPECT_EQ(rate.get_display_text(), std::string(length).substr(std::string(length).find("> ") + 2));
        Menu menu = rate_menu();
        EXPECT_TRUE(entry_at(menu, length).ticked);
        // Counts the top level only, so the ticked length inside its submenu isn't a third.
        EXPECT_EQ(std::ranges::count(menu.entries, true, &Menu::ticked), 2) << "the kind and tempo sync";
    }
    // The triplet was chosen last. Three fit in the time of two, so the rate is 1.5 times that of
    // a straight 1/4: 1 + log2(1.5) is about 1.585.
    EXPECT_FLOAT_EQ(rate.value.f, 1.f + std::log2(1.5f));

    choose(parameter_menu(editor, attack.id), "Enable tempo sync for all Amp EG parameters");
    EXPECT_TRUE(scene.adsr[0].release.temposync);
    // "All" means those of this envelope in this scene: neither the second envelope nor scene B
    // follows.
    EXPECT_FALSE(scene.adsr[1].attack.temposync || patch.scene[1].adsr[0].decay.temposync);
    choose(parameter_menu(editor, attack.id), "Dotted > 1/8 dotted");
    EXPECT_EQ(attack.get_display_text(), "1/8 dotted");
    choose(parameter_menu(editor, attack.id), "Tempo sync");
    EXPECT_FALSE(attack.temposync);
}

// Chooses one entry after another and checks what each has set. The rows share one patch and build
// on each other, so their order matters: Activate comes before Deactivate, and Square before the
// sub-oscillator mode that is added to it.
TEST_F(Menus, ChangeAParameter)
{
    OscillatorStorage& osc = scene.osc[0];
    const auto set_type = [&](OscillatorType type) {
        osc.type.value.i = type;
        // What the oscillator's parameters mean depends on its type, so their control types must
        // follow before a menu is built.
        patch.refresh_control_types(&osc);
    };
    set_type(ot_modern);
    scene.filterunit[0].type.value.i = 1;
    storage.set_tuning_application_mode(TuningState::after_modulation);
    synth.modulation.set_modulation_depth01(scene.pan.id, ms_lfo1, 0.1f);
    // A second routing, to show that clearing the one of LFO 1 leaves this.
    synth.modulation.set_modulation_depth01(scene.pan.id, ms_velocity, 0.1f);
    Parameter &wave = osc.p[2], &cutoff = scene.filterunit[0].cutoff, &glide = scene.portamento;
    const auto modulated = [&](int source) { return synth.modulation.is_modulated(scene.pan.id, source); };

    const struct
    {
        const Parameter& parameter;
        const char* choice;
        std::function<bool()> is_done;
    } changes[] = {
        {osc.keytrack, "Disable keytrack for all oscillators",
         [&] { return !osc.keytrack.value.b && !scene.osc[2].keytrack.value.b; }},
        {osc.retrigger, "Edit value: Off", [&] { return bool(osc.retrigger.value.b); }},
        {scene.filterunit[1].type, "Highpass > K35", [&] { return scene.filterunit[1].type.value.i == 14; }},
        {scene.polymode, "Mono", [&] { return scene.polymode.value.i == pm_mono; }},
        {scene.polymode, "Low note priority", [&] { return scene.mono_voice_priority == 3; }},
        {scene.polymode, "Legacy note priority", [&] { return scene.mono_voice_priority == 0; }},
        {scene.polymode, "Sustain pedal in mono mode > Sustain pedal allows note off retrigger",
         [&] { return storage.mono_pedal_mode == 1; }},
        {cutoff, "Reset filter cutoff to keytrack root",
         [&] { return std::abs(cutoff.value.f - float(scene.ktrkroot.value.i - 69)) < 0.01f; }},
        {cutoff, "Apply SCL/KBM tuning to filter cutoff", [&] { return bool(cutoff.extend_range); }},
        {glide, "Glissando", [&] { return glide.porta_gliss && !glide.porta_const_rate; }},
        {glide, "Exponential curve", [&] { return glide.porta_curve == 1; }},
        {scene.lfo[0].deform, "Deform type 3", [&] { return scene.lfo[0].deform.deform_type == 2; }},
        {scene.lowcut, "Activate", [&] { return !scene.lowcut.deactivated; }},
        {scene.lowcut, "Deactivate", [&] { return bool(scene.lowcut.deactivated); }},
        {wave, "Square", [&] { return wave.deform_type == 1; }},
        {wave, "Sub-oscillator mode",
         [&] { return wave.deform_type == (1 | ModernOscillator::sub_oscillator); }},
        {osc.pitch, "Absolute", [&] { return bool(osc.pitch.absolute); }},
        {scene.volume, "Scene A hard clip at 0 dBFS", [&] { return patch.hardclip_mode_scene[0] == 2; }},
        {patch.volume, "Global hard clip disabled", [&] { return patch.hardclip_mode_global == 3; }},
        {scene.pan, "Clear LFO 1 -> Pan", [&] { return !modulated(ms_lfo1) && modulated(ms_velocity); }},
    };
    scene.lowcut.deactivated = true;
    for (const auto& [parameter, choice, is_done] : changes) {
        // It mustn't be so beforehand, or the choice would prove nothing. This ends the whole
        // test, as later rows may rest on this one.
        ASSERT_FALSE(is_done()) << choice;
        choose(parameter_menu(editor, parameter.id), choice);
        EXPECT_TRUE(is_done()) << choice;
    }

    // Some are called by what they mean.
    set_type(ot_fm3);
    choose(parameter_menu(editor, osc.p[1].id), "Absolute");
    EXPECT_EQ(osc.p[1].get_label(), "M1 Frequency");
    choose(parameter_menu(editor, osc.p[1].id), "Absolute");

    // Effects have cutoffs, too, and follow the scene on show.
    synth.effects[0].request_type(fxt_combulator);
    synth.apply_requests();
    const auto center =
        std::ranges::find(patch.fx[0].p, int(ct_frequency_audible_very_low), &Parameter::control_type);
    choose(parameter_menu(editor, center->id), "Reset filter cutoff to keytrack root");
    // Cutoffs count semitones from MIDI note 69, so a root of 60 gives -9.
    EXPECT_NEAR(center->value.f, float(scene.ktrkroot.value.i - 69), 0.01f);

    // Values and depths are typed beside the control.
    const int id = cutoff.id;
    // The cutoff is where the table left it, at the keytrack root, nine semitones below 440 Hz:
    // 440 * 2^(-9/12) = 261.63 Hz.
    for (const char* choice : {"Edit value: 261.63 Hz", "Add modulation from... > Envelopes > Amp EG"}) {
        choose(parameter_menu(editor, id), choice);
        EXPECT_TRUE(editor.isTypeinOpen());
        editor.closeTypein();
    }

    // Meanwhile another patch has come.
    Menu late = parameter_menu(editor, osc.p[1].id);
    // The menu was built for an FM oscillator and still offers the entry, but its action must
    // leave the parameter of the new type alone.
    set_type(ot_classic);
    choose(std::move(late), "Extend range");
    EXPECT_FALSE(osc.p[1].extend_range);
}

// Whatever a parameter belongs to: effects are in no scene. Sanitizers see what is read beside the patch.
TEST_F(Menus, KeepWhatTheyOffer)
{
    // Kinds of parameters already tried, by group and control type. It outlives the passes below,
    // so that each spends time only on kinds it brings in anew.
    std::set<std::pair<ControlGroup, int>> known;
    const auto choose_all = [&] {
        for (const Parameter* parameter : patch.param_ptr) {
            if (!known.emplace(parameter->control_group, parameter->control_type).second) continue;
            // This choose is an action and hides the fixture's. All come from one menu, built
            // before the first ran, so later ones meet a state that earlier ones may have changed.
            for (const auto& choose : actions_of(parameter_menu(editor, parameter->id))) choose();
            editor.runIdleCycle();
        }
    };
    const Parameter& osc = scene.osc[0].type;
    // The longer list sets the number of passes, and the shorter one starts over by the remainder.
    // The plus signs promote both counts to a common type, as std::max wants one.
    for (int type = 0; type < std::max(+n_osc_types, +n_fx_types); ++type) {
        synth.parameters.set_parameter01(osc.id, osc.value_to_normalized(float(type % n_osc_types)));
        synth.effects[0].request_type(type % n_fx_types);
        synth.apply_requests();
        choose_all();
    }
    EXPECT_GT(known.size(), 100u);
}

// Tries both ways to give a parameter or macro its controller: picking it from the list and
// waiting for one to be moved. None is moved here; only what the synthesizer waits for is read,
// where -1 stands for nothing.
TEST_F(Menus, TeachControllers)
{
    const int id = patch.scene[1].pan.id;
    const auto menu = [&] { return parameter_menu(editor, id); };
    choose(menu(), "Assign parameter to... > CC 20 ... 39 > CC 20 (Control 20 MSB)");
    EXPECT_EQ(scene.pan.midictrl, 20); // both scenes have it
    EXPECT_THAT(text_of(parameter_menu(editor, scene.pan.id)),
                testing::HasSubstr("  * CC 20 ... 39\n    * CC 20 (Control 20 MSB)\n"));
    choose(menu(), "Clear learned MIDI (CC 20 Control 20 MSB)");
    EXPECT_EQ(scene.pan.midictrl, -1);
    EXPECT_EQ(patch.scene[1].pan.midictrl, -1);

    choose(menu(), "MIDI learn parameter...");
    EXPECT_EQ(synth.editor.learn_param, id);
    choose(modulation_source_menu(editor, ms_macro1 + 2), "MIDI learn macro...");
    // Learning for a macro ends that for a parameter: only one of them waits.
    EXPECT_EQ(synth.editor.learn_param, -1);
    EXPECT_EQ(synth.editor.learn_macro, 2);
    choose(modulation_source_menu(editor, ms_macro1 + 2), "Abort macro MIDI learn");
    EXPECT_EQ(synth.editor.learn_macro, -1);
    choose(modulation_source_menu(editor, ms_macro1 + 2),
           "Assign macro to... > CC 120 ... 127 > CC 127 (Control 127 Mono Mode On)");
    // Macros are counted from 0, so this is Macro 3.
    EXPECT_EQ(storage.controllers[2], 127);

    // MPE has its own use for two of them.
    const std::string both[] = {"CC 10 (Pan MSB)", "CC 74 (Sound Control #5 Brightness / MPE Timbre)"};
    for (const std::string& own : both) EXPECT_THAT(text_of(menu()), testing::HasSubstr("    " + own + "\n"));
    // Both entries stay in the list, but in brackets and marked as reserved.
    storage.mpe_enabled = true;
    for (const std::string& own : both)
        EXPECT_THAT(text_of(menu()), testing::HasSubstr("    (" + own + " - RESERVED)\n"));
}
