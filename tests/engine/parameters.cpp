// What follows from a change of a parameter, which sources may move which parameters, and effects that move.
#include "player.h"

#include <gtest/gtest.h>

#include <array>
#include <functional>

TEST(Parameters, ChangesBringTheirConsequences)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];

    // The second filter counts from the first, and back, without a change of the sound.
    const auto second_filter = [&] {
        const FilterStorage& filter = scene.filterunit[1];
        return std::array<float, 3>{filter.cutoff.value.f, filter.envmod.value.f, filter.keytrack.value.f};
    };
    // Pointers to members let one loop treat the three parts alike, in both filters.
    for (const auto part : {&FilterStorage::cutoff, &FilterStorage::envmod, &FilterStorage::keytrack}) {
        (scene.filterunit[0].*part).value.f = 0.25f;
        (scene.filterunit[1].*part).value.f = 0.75f;
    }
    player.set(scene.f2_cf_is_offset, 1);
    // 0.75 - 0.25 is 0.5, and turning the switch off adds the 0.25 again. All of these are exact
    // in binary, so the arrays can be compared without a tolerance.
    EXPECT_EQ(second_filter(), (std::array{0.5f, 0.5f, 0.5f}));
    EXPECT_STREQ(scene.filterunit[1].cutoff.get_label().c_str(), "Offset");
    player.set(scene.f2_cf_is_offset, 0);
    EXPECT_EQ(second_filter(), (std::array{0.75f, 0.75f, 0.75f}));

    // A filter type remembers its subtype.
    player.set(scene.filterunit[0].type, 3);
    // Type 3 now remembers 2 for this filter. Type 7 has no memory yet and starts at 0; there the
    // 9 is cut to 1, its highest subtype. Going back to type 3 brings the 2 again.
    player.set(scene.filterunit[0].subtype, 2);
    player.set(scene.filterunit[0].type, 7);
    EXPECT_EQ(scene.filterunit[0].subtype.value.i, 0);
    player.set(scene.filterunit[1].type, 3);
    EXPECT_EQ(scene.filterunit[1].subtype.value.i, 0) << "the other filter has its own";
    player.set(scene.filterunit[0].subtype, 9);
    EXPECT_EQ(scene.filterunit[0].subtype.value.i, 1) << "there are two";
    player.set(scene.filterunit[0].type, 3);
    EXPECT_EQ(scene.filterunit[0].subtype.value.i, 2);
    // Written past set(), so the memory of type 3 still says 2. Choosing the type that is already
    // there must not bring that 2 back over the value that was loaded.
    scene.filterunit[0].subtype.value.i = 1; // as a load does
    player.set(scene.filterunit[0].type, 3);
    EXPECT_EQ(scene.filterunit[0].subtype.value.i, 1) << "the type is the same";

    // Types change at once while no audio runs, and in the next block otherwise; old routings go.
    for (const int source : {int(ms_macro1), int(ms_lfo1)})
        ASSERT_TRUE(player.synth.modulation.set_modulation_depth01(scene.osc[0].p[1].id, source, 0.5f));
    player.set(scene.osc[0].type, ot_modern);
    player.play(0.01f);
    EXPECT_EQ(scene.osc[0].type.value.i, ot_modern);
    EXPECT_STREQ(scene.osc[0].p[0].get_label().c_str(), "Sawtooth");
    EXPECT_TRUE(scene.modulation_scene.empty() && scene.modulation_voice.empty());
    // With processing off there is no next block to wait for, so the label is read straight after
    // the change.
    player.synth.set_processing(false);
    player.set(scene.osc[0].type, ot_sine);
    EXPECT_STREQ(scene.osc[0].p[0].get_label().c_str(), "Shape");

    // Leaving latch ends its note.
    player.synth.set_processing(true);
    player.set(scene.polymode, pm_latch);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f) << "latch never falls silent";
    player.set(scene.polymode, pm_poly);
    EXPECT_EQ(player.key_now(), -1.f);

    // Hosts hear of it when one parameter gives names to others.
    player.set(scene.osc[0].type, ot_twist);
    // Taken before the change, because the value itself means nothing here; what counts is that it
    // differs once p[0] has given p[1] another name.
    const auto before = player.synth.parameters.parameter_signature();
    player.set(scene.osc[0].p[0], 2);
    EXPECT_NE(player.synth.parameters.parameter_signature(), before);
    EXPECT_EQ(scene.osc[0].p[1].get_label(), "Ratio");
}

TEST(Parameters, ANewTypeOfOscillatorHasItsOwnSwitches)
{
    Player player;
    OscillatorStorage& osc = player.patch.scene[0].osc[0];
    player.set(osc.type, ot_string);
    // Turns every switch away from what the string type gave it. One that survives the next change
    // of type will then show.
    for (Parameter& parameter : osc.p) {
        parameter.extend_range = parameter.absolute = true;
        parameter.deactivated = !parameter.deactivated;
    }
    // The second oscillator gets the same type without having had its switches turned, and so
    // serves as the model.
    for (const OscillatorStorage* changed : {&osc, &player.patch.scene[0].osc[1]})
        player.set(changed->type, ot_window);
    for (int k = 0; k < n_osc_params; ++k) {
        const Parameter &changed = osc.p[k], &fresh = player.patch.scene[0].osc[1].p[k];
        EXPECT_FALSE(changed.extend_range || changed.absolute) << changed.get_label();
        // Compared with the model and not with false, since a type may start with some of its
        // controls deactivated.
        EXPECT_EQ(changed.deactivated, fresh.deactivated) << changed.get_label();
    }
}

TEST(Parameters, ControlsAreToHostsWhatTheirTypeMakesThem)
{
    Player player;
    const OscillatorStorage& osc = player.patch.scene[0].osc[1];
    const Parameter& control = osc.p[3];
    // Taken before the type changes. The same 0.3 must map to the same plain number afterwards,
    // and back to 0.3, while name and default do follow the type.
    const float plain = player.synth.parameters.normalized_to_plain(control.id, 0.3f);
    player.set(osc.type, ot_string);
    player.play(0.01f);
    ASSERT_EQ(control.get_label(), "String 2 Decay");
    EXPECT_NEAR(player.synth.parameters.get_parameter_meta(control.id).default_value, 0.95f, 1e-5f);
    EXPECT_EQ(player.synth.parameters.normalized_to_plain(control.id, 0.3f), plain)
        << "hosts ask for ranges once";
    EXPECT_EQ(player.synth.parameters.plain_to_normalized(control.id, plain), 0.3f);
}

// Hosts send all that changes in a block one after the other.
TEST(Parameters, ANewTypeOfOscillatorTakesWhatComesWithIt)
{
    Player player;
    OscillatorStorage &osc = player.patch.scene[1].osc[2], &fresh = player.patch.scene[1].osc[1];
    const auto choose = [&](const OscillatorStorage& chosen, int type) {
        const Parameter& parameter = chosen.type;
        // Aims at the middle of the type's share of 0 to 1, half a share from either border, so
        // that rounding can't end at a neighbour.
        player.synth.automate_parameter(parameter.id, (float(type) + 0.5f) / float(n_osc_types));
    };
    // The type brings a default of its own for this control. A value that equals the present one
    // must still be kept for after the change, and not be dropped as no change at all.
    const float present = osc.p[2].get_value_normalized(); // is another value soon
    choose(osc, ot_string);
    choose(fresh, ot_string);
    // These two arrive after the type was asked for and before a block has run. They have to
    // outlast the defaults that the type writes.
    player.synth.automate_parameter(osc.p[1].id, 0.25f);
    player.synth.automate_parameter(osc.p[2].id, present);
    player.play(0.01f);
    ASSERT_EQ(osc.type.value.i, ot_string);
    EXPECT_NEAR(osc.p[1].get_value_normalized(), 0.25f, 1e-5f);
    EXPECT_NEAR(osc.p[2].get_value_normalized(), present, 1e-5f);
    // Nothing was sent for this one, so it has the default of the type, as in the oscillator that
    // got the type alone.
    EXPECT_EQ(osc.p[3].value.f, fresh.p[3].value.f);

    // They don't come back with the type after.
    choose(osc, ot_modern);
    choose(fresh, ot_modern);
    while (osc.type.value.i != ot_modern) player.play(0.01f); // memory is still made ready for the last one
    EXPECT_EQ(osc.p[1].value.f, fresh.p[1].value.f);
}

// Hosts may send them in any order.
TEST(Parameters, TakeTurnsWhereOneGivesOthersTheirMeaning)
{
    // A smaller turn comes first. A type has to come before its controls, as it gives them their
    // meaning and resets them; in the effects the first control comes before the second for the
    // same reason.
    Player player;
    const auto turn_of = [&](const Parameter& p) { return player.synth.parameters.turn_of(p.id); };
    for (const OscillatorStorage& osc : player.patch.scene[1].osc)
        EXPECT_LT(turn_of(osc.type), turn_of(osc.p[0]));
    for (const FxStorage& slot : player.patch.fx) {
        EXPECT_LT(turn_of(slot.type), turn_of(slot.p[0]));
        EXPECT_LT(turn_of(slot.p[0]), turn_of(slot.p[1])) << "a member of a type";
    }

    // The second filter may begin to count from the first, which moves it, in the same moment.
    SceneStorage& scene = player.patch.scene[0];
    const Parameter& cutoff = scene.filterunit[1].cutoff;
    ASSERT_LT(turn_of(scene.f2_cf_is_offset), turn_of(cutoff));
    // Makes the switch matter: it moves the second cutoff by 20 one way or the other. If the
    // cutoff were set first and the switch after it, 0.75 would not be what is left.
    scene.filterunit[0].cutoff.value.f = 20.f;
    for (const float on : {1.f, 0.f}) {
        player.synth.automate_parameter(scene.f2_cf_is_offset.id, on);
        player.synth.automate_parameter(cutoff.id, 0.75f);
        player.play(0.001f);
        EXPECT_NEAR(cutoff.get_value_normalized(), 0.75f, 1e-5f);
    }
}

// Patches of other versions and modulation may send them anywhere. What they do there has an end, and leaves
// nothing behind.
TEST(Parameters, PlayFarBeyondTheirRanges)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    // The LFOs get shapes of their own and a routing to the volume, so that their parameters take
    // part in the sound when they are driven far out.
    player.set(scene.lfo[0].shape, ls_mseg);
    player.set(scene.lfo[n_lfos_voice].shape, ls_step_sequencer);
    player.set(scene.polymode, pm_mono_single_trigger);
    for (const int lfo : {ms_lfo1, ms_slfo1})
        player.synth.modulation.set_modulation_depth01(scene.volume.id, lfo, 0.1f);
    const auto play_note = [&] {
        player.synth.play_note(0, 60, 100, 0.f);
        player.play(0.02f);
        player.synth.play_note(0, 67, 100, 0.f); // glides there
        player.play(0.1f);
    };
    const auto release = [&] {
        for (const int key : {60, 67}) player.synth.release_note(0, key, 0);
        player.play(0.05f);
    };
    // The level before anything is changed. After each parameter is restored, the sound has to
    // return to it.
    play_note();
    const float level = player.level();
    release();

    for (const Parameter* listed : player.patch.param_ptr) {
        Parameter& parameter = *player.patch.param_ptr[listed->id];
        // Only floating values are driven out; those with steps are passed over.
        if (parameter.scene != 1 || parameter.value_kind != ValueKind::floating) continue;
        const float usual = parameter.value.f;
        // The largest are still finite themselves, but a product of two, such as 1e30 * 1e30, is
        // beyond what a float can hold. That is where infinities would come from.
        for (const float value : {-1e30f, -1e6f, 1e6f, 1e30f}) {
            parameter.value.f = value;
            play_note();
            // Looks at the last 0.1 s, after the glide to 67 began. An assertion ends the test at
            // the first bad sample, which spares a message for each of the thousands that would
            // follow.
            for (const float x : player.heard)
                ASSERT_TRUE(std::isfinite(x)) << parameter.name << ' ' << value;
            release();
        }
        parameter.value.f = usual;
        // Clears the notes that ran with the extreme value. Filters and envelopes that kept an
        // infinite state would show in the level of the next note.
        player.synth.all_notes_off();
        play_note();
        EXPECT_NEAR(player.level(), level, 0.2f * level) << parameter.name;
        release();
    }
}

TEST(Parameters, GlideToWhereAutomationLeadsThem)
{
    Player player;
    const Parameter &cutoff = player.patch.scene[0].filterunit[0].cutoff,
                    &octave = player.patch.scene[0].octave;
    const int macro = Instrument::first_macro_id;
    for (const int id : {cutoff.id, octave.id, macro}) {
        player.synth.automate_parameter(id, 0.f);
        // The third argument is the share of the way to go now: half of the way from 0 to 0.8 is
        // 0.4.
        player.synth.automate_parameter(id, 0.8f, 0.5f);
    }
    EXPECT_NEAR(cutoff.get_value_normalized(), 0.4f, 1e-5f);
    EXPECT_NEAR(player.synth.parameters.get_parameter01(macro), 0.4f, 1e-5f);
    EXPECT_EQ(octave.value.i, octave.min_value.i) << "has no values between";
    // The last argument says that the time has come, so a value with steps goes to its end in
    // spite of the share of 0.5.
    player.synth.automate_parameter(octave.id, 1.f, 0.5f, true);
    EXPECT_EQ(octave.value.i, octave.max_value.i) << "due already";

    // What can only be a note length is where it would be on a straight way.
    Parameter& rate = player.patch.scene[0].lfo[0].rate;
    rate.temposync = true;
    player.synth.automate_parameter(rate.id, 0.f);
    // Each call goes one part of what is left: 1/100, then 1/99, down to 1/51. The rest is 99/100
    // * 98/99 * ... * 50/51 = 1/2, so 50 calls end at 0.5. Starting each time from the note length
    // nearest to the last result would lose these small steps.
    for (int blocks_left = 100; blocks_left > 50; --blocks_left)
        player.synth.automate_parameter(rate.id, 1.f, 1.f / float(blocks_left));
    EXPECT_NEAR(rate.get_value_normalized(), 0.5f, 0.02f);
}

// Projects and hosts have each new value and depth at once. What sounds follows.
TEST(Parameters, AreHeardToGlide)
{
    Player player;
    const Parameter& volume = player.patch.scene[0].volume;
    InstrumentParameters& parameters = player.synth.parameters;
    ModulationMatrix& modulation = player.synth.modulation;
    // Plays for the given time and then measures 5 ms, so level_after(0.f) tells what is heard
    // right after a change.
    const auto level_after = [&](float seconds) {
        player.play(seconds);
        player.play(0.005f);
        return player.level();
    };
    // With this smoothing a controller's move is over within the 50 ms that the cases allow.
    player.synth.sources.set_controller_smoothing_mode(ControllerModulationSource::fast_linear);
    player.patch.set_controller(volume.id, 21);
    // The macro, the pressure of channel 3 and the velocity are all at their top, so a depth of -1
    // from any of them takes the volume all the way down.
    parameters.set_parameter01(Instrument::first_macro_id, 1.f);
    player.set_zone(0, 15);
    player.synth.channel_aftertouch(3, 127);
    player.synth.play_note(3, 69, 127, 0.f);
    const float loud = level_after(0.5f);

    const struct
    {
        const char* what;
        std::function<void()> turn_down, turn_up;
    } cases[] = {
        {"a value in the window", [&] { parameters.edit_parameter(volume.id, 0.f); },
         [&] { parameters.edit_parameter(volume.id, 1.f); }},
        {"a value by a controller", [&] { player.synth.channel_controller(0, 21, 0); },
         [&] { player.synth.channel_controller(0, 21, 127); }},
        {"a depth of the scene", [&] { modulation.set_modulation_depth01(volume.id, ms_macro1, -1.f); },
         [&] { modulation.set_modulation_depth01(volume.id, ms_macro1, 0.f); }},
        {"a depth of a finger's pressure",
         [&] { modulation.set_modulation_depth01(volume.id, ms_aftertouch, -1.f); },
         [&] { modulation.clear_modulation(volume.id, ms_aftertouch); }},
        {"a depth of each note", [&] { modulation.set_modulation_depth01(volume.id, ms_velocity, -1.f); },
         [&] { modulation.clear_modulation(volume.id, ms_velocity); }},
    };
    parameters.set_parameter01(volume.id, 1.f);
    const float full = level_after(0.1f);
    EXPECT_GE(full, loud);
    for (const auto& c : cases) {
        c.turn_down();
        // Directly after the change the level must not have jumped: above 0.3 on the way down,
        // below 0.3 on the way up. About 50 ms later it has to be there.
        EXPECT_GT(level_after(0.f), 0.3f * full) << c.what;
        EXPECT_LT(level_after(0.05f), 1e-3f * full) << c.what;
        c.turn_up();
        EXPECT_LT(level_after(0.f), 0.3f * full) << c.what;
        EXPECT_NEAR(level_after(0.05f), full, 0.05f * full) << c.what;
    }

    // What the host sets holds at once, or it would be passed by the rest of the way. The next one begins
    // there.
    parameters.edit_parameter(volume.id, 0.f);
    // 2 ms into the way down, so there is still a glide under way that the host's value has to
    // stop.
    player.play(0.002f);
    player.synth.automate_parameter(volume.id, 1.f);
    EXPECT_NEAR(level_after(0.f), full, 0.1f * full);
    // Starts from the 1 that the host set. A glide that went on from an older position would show
    // as a level above or far below this one.
    parameters.edit_parameter(volume.id, 0.9f);
    EXPECT_LT(level_after(0.f), 1.1f * full);
}

TEST(Parameters, HoldAtOnceWhereNobodyHearsThemMove)
{
    Player player;
    const Parameter* const moved[] = {&player.patch.volume, &player.patch.scene[0].volume};
    for (const Parameter* parameter : moved) player.synth.parameters.edit_parameter(parameter->id, 0.f);
    // Lets the volumes settle at 0 before they are raised, with no note playing.
    player.play(0.1f);
    for (const Parameter* parameter : moved) player.synth.parameters.edit_parameter(parameter->id, 0.8f);
    player.synth.play_note(0, 69, 100, 0.f);
    player.play(0.005f);
    // Measured in the first 5 ms. A glide from 0 would make this much quieter than the level 0.1 s
    // later.
    const float start = player.level();
    player.play(0.1f);
    EXPECT_NEAR(start, player.level(), 0.1f * start);
}

// Hosts repeat themselves. A type that is set anew would rebuild the editor.
TEST(Parameters, StayAsTheyAreWhenToldTheirValues)
{
    Player player;
    player.play(0.1f);
    player.synth.editor.refresh_editor = false;
    for (const Parameter* parameter : player.patch.param_ptr) {
        const bool is_float = parameter->value_kind == ValueKind::floating;
        // Parameters with steps are told a value slightly beside their own, as rounding in a host
        // would give. It must still fall on the same step and not count as a change.
        const float told = parameter->get_value_normalized() + (is_float ? 0.f : 1e-4f);
        player.synth.automate_parameter(parameter->id, told);
        player.synth.parameters.set_parameter01(parameter->id, told);
        EXPECT_FALSE(player.synth.editor.refresh_editor) << parameter->name;
    }

    // Filter 2 may lie beyond its ranges when it stops to follow filter 1. A click in the window tells it
    // where it is, and hosts write back what they read.
    Parameter& tracking = player.patch.scene[0].filterunit[1].keytrack;
    tracking.value.f = 1.5f;
    // 1.5 lies above the range, whose top is 1. Writing back what was just read leaves it there,
    // in both ways of writing; only the edit to 1 that follows brings it into the range.
    player.synth.parameters.edit_parameter(tracking.id, tracking.get_value_normalized());
    player.synth.parameters.set_parameter01(tracking.id,
                                            player.synth.parameters.get_parameter01(tracking.id));
    EXPECT_EQ(tracking.value.f, 1.5f);
    player.synth.parameters.edit_parameter(tracking.id, 1.f);
    EXPECT_EQ(tracking.value.f, 1.f);
}

// Sources of single notes can't move what is global, nor the LFOs of the scene. No LFO moves its
// own rate: lfo[6] is the one behind ms_slfo1, so the source after it may. Parameters with steps,
// such as the octave, take no modulation.
TEST(Parameters, SourcesMoveOnlyWhatTheyMay)
{
    Player player;
    const ModulationMatrix& matrix = player.synth.modulation;
    const OvrinPatch& patch = player.patch;
    const SceneStorage& scene = patch.scene[0];
    const struct
    {
        const Parameter& parameter;
        int source;
        bool valid;
    } cases[] = {
        {patch.volume, ms_macro1, true},
        {patch.volume, ms_velocity, false},
        {scene.pitch, ms_keytrack, false},
        {scene.filterunit[0].cutoff, ms_keytrack, true},
        {scene.lfo[6].rate, ms_slfo1, false},
        {scene.lfo[6].rate, ms_slfo1 + 1, true},
        {scene.lfo[6].rate, ms_lfo1, false},
        {scene.lfo[0].rate, ms_lfo1 + 1, true},
        {scene.adsr[1].attack, ms_ampeg, false},
        {scene.adsr[1].attack, ms_velocity, true},
        {scene.octave, ms_macro1, false},
        {scene.lowcut, ms_lfo1, false},
        {scene.filterunit[0].cutoff, ms_off, false},
        {scene.filterunit[0].cutoff, n_modsources, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(matrix.is_valid_modulation(c.parameter.id, c.source), c.valid)
            << c.parameter.storage_name << " by " << c.source;
    // The first number below the ids and the first above them, as n_modsources is for the sources.
    // They must be refused before they are used as an index.
    EXPECT_FALSE(matrix.is_valid_modulation(-1, ms_macro1));
    EXPECT_FALSE(matrix.is_valid_modulation(n_total_params, ms_macro1));
}

TEST(Parameters, LearnAndFollowControllers)
{
    Player player;
    const Parameter& cutoff = player.patch.scene[0].filterunit[0].cutoff;
    // The next controller that arrives becomes this parameter's, and its value counts at once: the
    // 0 that teaches it already has to move the cutoff to the bottom.
    player.synth.editor.learn_param = cutoff.id;
    for (const int value : {0, 127}) {
        player.synth.channel_controller(0, 21, value);
        EXPECT_NEAR(cutoff.get_value_normalized(), float(value) / 127.f, 1e-5f);
    }
    EXPECT_EQ(player.patch.scene[1].filterunit[0].cutoff.midictrl, 21) << "both scenes learn";

    // What has steps follows at once, with all that depends on it.
    player.synth.editor.learn_param = player.patch.scene[0].osc[0].type.id;
    player.synth.channel_controller(0, 22, 0);
    // The type was chosen by the controller, but it takes effect in a block.
    player.play(0.01f);
    EXPECT_STREQ(player.patch.scene[0].osc[0].p[0].get_label().c_str(), "Shape"); // the classic one's
    EXPECT_EQ(player.patch.scene[0].osc[0].type.value.i, ot_classic);

    // A macro by a controller of 14 bits.
    player.synth.editor.learn_macro = 3;
    // Controllers 99 and 98 name the number, 1 * 128 + 2 = 130, and 6 and 38 carry the value, 64 *
    // 128 + 0 = 8192 of 16383, about 0.5. The second pass sends all of it again, now that the
    // macro has its controller.
    for (int pass = 0; pass < 2; ++pass)
        for (const auto& [controller, value] : {std::pair{99, 1}, {98, 2}, {6, 64}, {38, 0}})
            player.synth.channel_controller(0, controller, value);
    EXPECT_NEAR(player.synth.parameters.get_parameter01(Instrument::first_macro_id + 3), 0.5f, 0.01f);
}

TEST(Parameters, SwappedMacrosKeepTheirWork)
{
    Player player;
    const Parameter& cutoff = player.patch.scene[0].filterunit[0].cutoff;
    // One target lies in a scene and the other is global, so routings of both kinds have to follow
    // the macro.
    const std::array<const Parameter*, 2> targets = {&cutoff, &player.patch.volume};
    for (const Parameter* moved : targets)
        player.synth.modulation.set_modulation_depth01(moved->id, ms_macro1, 0.5f);
    player.synth.parameters.set_parameter01(Instrument::first_macro_id, 0.75f);
    player.synth.parameters.swap_macros(0, 5);
    for (const Parameter* moved : targets) {
        EXPECT_TRUE(player.synth.modulation.is_modulated(moved->id, ms_macro1 + 5));
        EXPECT_FALSE(player.synth.modulation.is_modulated(moved->id, ms_macro1));
    }
    // The value moves along with the routings; otherwise the two targets would jump although
    // nothing but the order of the macros changed.
    EXPECT_NEAR(player.synth.parameters.get_parameter01(Instrument::first_macro_id + 5), 0.75f, 0.01f);
}

TEST(Parameters, HostsAreToldWhatANewInstancePlays)
{
    Player player; // which has changed some already
    const OvrinSynthesizer fresh(player.folder.folders());
    // The default that hosts are told must be equal, bit for bit, to what a new instance reads for
    // the same id.
    for (int id = 0; id < n_total_params; ++id)
        EXPECT_EQ(fresh.parameters.get_parameter_meta(id).default_value, fresh.parameters.get_parameter01(id))
            << fresh.parameters.get_parameter_name(id);

    for (int id = 0; id < n_total_params; ++id) {
        const Parameter& parameter = *player.patch.param_ptr[id];
        const int before = parameter.value.i;
        // Hosts read a value and write it back. For parameters with steps, the way through 0 to 1
        // must end on the same step; floating ones are left out, since they may lose a little in
        // rounding.
        player.synth.parameters.set_parameter01(id, player.synth.parameters.get_parameter01(id));
        if (parameter.value_kind != ValueKind::floating) {
            EXPECT_EQ(parameter.value.i, before)
                << player.synth.parameters.get_parameter_name(id) << " written back";
        }
    }

    player.synth.set_processing(false);
    player.synth.parameters.set_parameter01(Instrument::first_macro_id, 0.75f);
    // Read back with no block in between, since none runs while processing is off.
    EXPECT_EQ(player.synth.parameters.get_parameter01(Instrument::first_macro_id), 0.75f);
    player.patch.volume.value.f = 1e9f; // as a file of another version may say
    EXPECT_EQ(player.synth.parameters.get_parameter01(player.patch.volume.id), 1.f);
}

// Editors read names and types while notes play.
TEST(ParameterThreads, WhoeverLooksSeesOnePatch)
{
    Player player;
    const OscillatorStorage& osc = player.patch.scene[0].osc[0];
    // Held before the thread starts, so the type can't change while this thread looks.
    std::unique_lock looking(player.synth.storage.patch_mutex);
    std::thread audio([&] {
        player.patch.scene[0].osc[0].request_type(ot_string);
        player.play(0.01f);
    });
    // This returns while the mutex is still held. The audio thread must put off the change and not
    // wait for the lock, or both threads would stand still here.
    audio.join();
    EXPECT_EQ(osc.type.value.i, ot_sine);
    looking.unlock();
    player.play(0.01f);
    EXPECT_EQ(osc.type.value.i, ot_string);
}

TEST(ParameterThreads, TheEditorMovesWhatPlays)
{
    Player player;
    player.synth.play_note(0, 60, 100, 0.f);
    // Runs the audio for as long as it lives. It is declared after the player and so destroyed
    // before it, which keeps the thread from using a synth that is gone.
    const Player::Background audio(player.synth);
    const Parameter &volume = player.patch.volume, &pan = player.patch.scene[0].pan;
    for (int i = 0; i <= 200; ++i) {
        for (const Parameter* moved : {&volume, &pan})
            player.synth.parameters.edit_parameter(moved->id, float(i) / 200.f);
        // Spreads the 201 edits over at least 20 ms, so that they fall between and into blocks
        // that the other thread is playing.
        std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
    // The last edit is 200 / 200, exactly 1. If the audio thread wrote back an older value on its
    // way there, the two would end below their maximum.
    EXPECT_EQ(volume.value.f, volume.max_value.f);
    EXPECT_EQ(pan.value.f, pan.max_value.f);
}

TEST(ParameterThreads, ANewEffectHasItsNamesWhenItIsAnnounced)
{
    Player player;
    const Player::Background audio(player.synth);
    // Off stands between two effects, so the names have to appear, go and appear again.
    for (const int type : {fxt_chorus, fxt_off, fxt_delay}) {
        player.set(player.patch.fx[0].type, type);
        player.synth.finish_type_changes();
        // Asked right after the change is finished, with no time for the names to come later.
        // "Param 1" is what the control is called while the slot is off.
        const std::string name = player.synth.parameters.get_parameter_name(player.patch.fx[0].p[0].id);
        EXPECT_EQ(name.find("Param 1") != name.npos, type == fxt_off) << name;
    }
}
