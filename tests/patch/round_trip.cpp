/*
 * Builds patches whose contents come from a seeded random generator, saves them and loads them
 * into another patch that was filled from a different seed. Afterwards the two are compared field
 * by field, so both lost values and leftovers of the receiving patch are found. The order of
 * construction matters: types of oscillators and effects are chosen first because they decide
 * which values the parameters may take. A final test loads the same kind of data as a preset,
 * where volume, effect bypass, name and performance state stay with the player.
 */
#include "common/patch/mseg_model.h"
#include "common/patch/slot_types.h"
#include "support.h"

#include <cstring>

#include <random>

// A patch with something of its own everywhere, written, read into another one and compared.

namespace
{
// Yields the same sequence for a seed with any standard library, because the output of mt19937 is
// fixed by the standard, while that of the library's distributions is not. Adding or moving a call
// changes everything drawn after it. The count given to below must be positive, as it is the
// divisor.
class Dice
{
public:
    explicit Dice(unsigned seed) : engine(seed) {}
    int below(int count) { return int(engine() % unsigned(count)); }
    bool flip() { return below(2); }
    // Draws one of 10001 evenly spaced values, with below(10001) going from 0 to 10000, so that
    // both ends of the range can come up.
    float number(float low, float high) { return low + (high - low) * float(below(10001)) / 10000.f; }

private:
    std::mt19937 engine;
};

// Gives a parameter a random value within its range and random settings where it supports them.
// Its control type must be final by now, as both the range and the can_ questions belong to it.
void change_parameter(Parameter& parameter, Dice& dice)
{
    switch (parameter.value_kind) {
    case ValueKind::floating:
        parameter.value.f = dice.number(parameter.min_value.f, parameter.max_value.f);
        break;
    case ValueKind::boolean:
        // Writes the whole integer, since the comparison later reads value.i and not just the
        // boolean.
        parameter.value.i = dice.flip();
        break;
    case ValueKind::integer:
        // A parameter without a meaning has no useful range, so any small number will do.
        if (parameter.control_type == ct_none)
            parameter.value.i = dice.below(100);
        else
            parameter.value.i =
                parameter.min_value.i + dice.below(parameter.max_value.i - parameter.min_value.i + 1);
    }
    // Where a setting is not supported the flag is cleared, and the short circuit leaves the dice
    // alone. The deactivated flag below is different: it keeps its value when the parameter cannot
    // be deactivated.
    parameter.temposync = parameter.can_temposync() && dice.flip();
    parameter.extend_range = parameter.can_extend_range() && dice.flip();
    parameter.absolute = parameter.can_be_absolute() && dice.flip();
    if (parameter.can_deactivate()) parameter.deactivated = dice.flip();
    if (parameter.can_be_constant_rate()) {
        parameter.porta_const_rate = dice.flip();
        parameter.porta_gliss = dice.flip();
        parameter.porta_retrigger = dice.flip();
        parameter.porta_curve = dice.below(3) - 1;
    }
    if (parameter.has_deform_type()) parameter.deform_type = dice.below(4);
}

void change_wavetable(OscillatorStorage& osc, Dice& dice)
{
    const int kind = dice.flip() ? int(WavetableHeader::one_shot_sample) : 0;
    WavetableHeader header{
        {}, 64, 3, std::uint16_t(WavetableHeader::samples_are_int16 | WavetableHeader::halve_int16 | kind)};
    std::vector<std::int16_t> samples(64 * 3);
    // Even values from 0 to 32766 fit into 16 bits and can be halved without losing a bit, so
    // 32766 becomes exactly 16383. Odd ones could not be restored from the halved sample, and the
    // comparison is exact.
    for (std::int16_t& sample : samples) sample = std::int16_t(dice.below(16384) * 2);
    ASSERT_TRUE(osc.wt.build_from_data(std::as_bytes(std::span(samples)), header, false));
}

// Fills the step sequence and the segments of an LFO alike, although its shape plays just one of
// them: odd LFOs get the sequencer, even ones the segments. The other must be saved too, or
// switching the shape after loading would lose it.
void change_lfo_shapes(OvrinPatch& patch, int s, int l, Dice& dice)
{
    patch.scene[s].lfo[l].shape.value.i = l % 2 ? ls_step_sequencer : ls_mseg;
    StepSequencerStorage& sequence = patch.stepsequences[s][l];
    for (float& step : sequence.steps) step = dice.number(-1.f, 1.f);
    // Start and end are drawn independently, so the start may lie behind the end; that order has
    // to be kept as well.
    sequence.loop_start = dice.below(16);
    sequence.loop_end = dice.below(16);
    sequence.shuffle = 0.25f;
    // Fills one of three groups of 16 bits, up to bit 47. The cast comes before the shift because
    // a 32-bit integer cannot be shifted by 32. The LFOs behind the voice ones keep their mask.
    if (l < n_lfos_voice) sequence.trigmask = std::uint64_t(dice.below(0x10000)) << (dice.below(3) * 16);

    MSEGStorage& mseg = patch.msegs[s][l];
    // Asks for 2 to 101 steps, which stays below the limit of 128 segments and leaves a second
    // segment for loopEnd = 1.
    MSEGModel::create_step_sequence(mseg, 2 + dice.below(100));
    for (int i = 0; i < mseg.n_activeSegments; ++i) {
        mseg.segments[i].type = 1 + dice.below(10);
        mseg.segments[i].cpv = 0.5f;
        mseg.segments[i].invertDeform = dice.flip();
    }
    mseg.loopMode = 1 + dice.below(3);
    mseg.loopEnd = 1;
    mseg.hSnap = 0.0625f;
    mseg.axisStart = 2.f;
    mseg.axisWidth = 3.f;
    // Comes last because the cache is derived from the segments, which were changed directly
    // above.
    MSEGModel::rebuild_cache(mseg);
}

// Sets what the random part leaves out, with texts that are awkward in XML. Quotes, brackets and
// ]]> need escaping, and the literal &#x41; must not come back as the letter A. The author holds a
// line break and a tab, which an XML reader turns into blanks in an attribute unless they are
// written as character references, and two references that never end. The comment is long and ends
// in a blank.
void change_the_rest(OvrinPatch& patch)
{
    patch.name = "Grüße <\"'&> &#x41; ]]>";
    patch.category = "Leads\\Mono";
    patch.author = "A\nB\tC &#x\" &#65 ";
    patch.comment = std::string(3000, 'x') + " two  blanks ";
    patch.scene[1].mono_voice_priority = 3;
    patch.hardclip_mode_global = 2;
    patch.hardclip_mode_scene[1] = 0;
    patch.correctly_tuned_comb_filter = false;
    patch.sines_have_character = false;
    patch.performance.macros[3] = {-0.5f, true};
    patch.performance.modwheel[1] = 0.75f;
    patch.performance.tuning_application_mode = 0;
    // Eleven characters and the closing zero need 12 bytes; strcpy does not check the room, so a
    // longer label here must be measured against the array.
    std::strcpy(patch.custom_controller_label[3], "Wah & <Wow>");
    // The byte 0xff is not valid UTF-8 and 0x01 is not allowed in XML 1.0, so the mapping cannot
    // be stored as plain text. The \r\n in the scale must not be normalized to \n either.
    patch.patch_tuning = {true, "! scale.scl\r\n 2\n", "! map \xff\x01", "map"};

    DawExtraState& state = patch.daw_extra_state;
    state.populated = true;
    state.editor.current_scene = 1;
    state.editor.current_fx = 6;
    state.editor.current_osc[1] = 2;
    state.editor.modsource_editor[0] = 20;
    state.editor.isMSEGOpen = true;
    state.editor.mseg_state_populated = true;
    state.editor.mseg_time_edit_mode[1][11] = 2;
    state.mpeEnabled = true;
    state.mpePitchBendRange = 24;
    state.hasTuning = state.hasMapping = state.tuningBypassed = true;
    state.tuningContents = "tuning";
    state.mappingContents = "mapping";
    state.mappingName = "name";
    state.midictrl_map = {{120, 74}, {5, 1}};
    state.customcontrol_map = {{0, 41}};
    state.monoPedalMode = 1;
    state.oddsoundRetuneMode = 1;
}

// Creates a patch that depends on the seed alone. Types come first, then the parameters they
// define, then the settings that the random pass would overwrite.
std::unique_ptr<OvrinPatch> changed_patch(unsigned seed)
{
    Dice dice(seed);
    auto patch = new_patch();
    for (SceneStorage& scene : patch->scene)
        for (OscillatorStorage& osc : scene.osc) {
            osc.type.value.i = dice.below(n_osc_types);
            // Gives the oscillator's parameters the control types and ranges of the new type,
            // before change_parameter draws values from them.
            patch->refresh_control_types(&osc);
            if (osc.plays_wavetable()) change_wavetable(osc, dice);
        }
    for (FxStorage& slot : patch->fx) {
        // Draws 0 to 24. Type 0 is an empty slot, which the comparison treats separately.
        slot.type.value.i = dice.below(25);
        declare_effect(slot, {.set_defaults = true, .member = dice.below(5)});
    }
    for (Parameter* parameter : patch->param_ptr) {
        // A type changed now would leave its parameters with ranges and values of the former one.
        const bool is_type =
            parameter->control_type == ct_oscillator_type || parameter->control_type == ct_fx_type ||
            parameter->control_type == ct_remapped_choice; // a member of the effect collection
        if (!is_type) change_parameter(*parameter, dice);
    }
    for (int s = 0; s < n_scenes; ++s) {
        for (int l = 0; l < n_lfos; ++l) change_lfo_shapes(*patch, s, l, dice);
        // The subtypes on offer depend on the type, and the loader limits a subtype that is too
        // high. A random pair might therefore come back changed, so a fixed one replaces it.
        for (FilterStorage& filter : patch->scene[s].filterunit) {
            filter.type.value.i = 2;
            filter.subtype.value.i = 1;
        }
        // Two sources on one destination must stay two routings. Destinations within a scene are
        // given by scene_index, the global one below by id. The depths are sums of powers of two,
        // which a float holds exactly.
        patch->scene[s].modulation_scene = {{7, patch->scene[s].pitch.scene_index, -1.5f},
                                            {23, patch->scene[s].pitch.scene_index, 2.f}};
        patch->scene[s].modulation_voice = {{34, patch->scene[s].filterunit[1].cutoff.scene_index, 12.25f}};
    }
    patch->modulation_global = {{24, patch->volume.id, 0.5f}};
    return patch;
}

void expect_same(const Parameter& read, const Parameter& written)
{
    SCOPED_TRACE(written.storage_name);
    EXPECT_EQ(read.control_type, written.control_type);
    // The value is a union, so comparing the integer is stricter than comparing floats: 0 and -0
    // would differ.
    EXPECT_EQ(read.value.i, written.value.i); // every bit, also of a float
    EXPECT_EQ(read.temposync, written.temposync);
    EXPECT_EQ(read.extend_range, written.extend_range);
    EXPECT_EQ(read.absolute, written.absolute);
    if (written.can_deactivate()) {
        EXPECT_EQ(read.deactivated, written.deactivated);
    }
    EXPECT_EQ(read.porta_const_rate, written.porta_const_rate);
    EXPECT_EQ(read.porta_gliss, written.porta_gliss);
    EXPECT_EQ(read.porta_retrigger, written.porta_retrigger);
    EXPECT_EQ(read.porta_curve, written.porta_curve);
    EXPECT_EQ(read.deform_type, written.deform_type);
}

// The order of the routings counts too. A difference in size ends the comparison before an index
// can run past the shorter list.
void expect_same(const std::vector<ModulationRouting>& read, const std::vector<ModulationRouting>& written)
{
    ASSERT_EQ(read.size(), written.size());
    for (std::size_t i = 0; i < read.size(); ++i) {
        EXPECT_EQ(read[i].source_id, written[i].source_id);
        EXPECT_EQ(read[i].destination_id, written[i].destination_id);
        EXPECT_EQ(read[i].depth, written[i].depth);
    }
}

void expect_same(const OscillatorStorage& read, const OscillatorStorage& written)
{
    EXPECT_EQ(read.extra.count, written.extra.count);
    for (int i = 0; i < written.extra.count; ++i) EXPECT_EQ(read.extra.values[i], written.extra.values[i]);
    if (!written.plays_wavetable()) return;
    const bool is_sample = written.wt.flags & WavetableHeader::one_shot_sample;
    EXPECT_EQ(bool(read.wt.flags & WavetableHeader::one_shot_sample), is_sample);
    // These oscillators name no wavetable file, so the display name falls back to one that tells a
    // sample from a wavetable.
    EXPECT_STREQ(read.wavetable_display_name, is_sample ? "(Patch Sample)" : "(Patch Wavetable)");
    ASSERT_EQ(read.wt.size, written.wt.size);
    ASSERT_EQ(read.wt.n_tables, written.wt.n_tables);
    // The samples begin at index 4. ASSERT stops at the first difference, as otherwise a wrong
    // table could report up to 64 * 3 = 192 of them.
    for (int table = 0; table < written.wt.n_tables; ++table)
        for (int i = 0; i < written.wt.size; ++i)
            ASSERT_EQ(read.wt.table_i16(0, table)[4 + i], written.wt.table_i16(0, table)[4 + i]);
}

void expect_same(const StepSequencerStorage& read, const StepSequencerStorage& written)
{
    // Floats are compared exactly, so decimal text must carry enough digits; nine significant ones
    // are enough for any float.
    for (int i = 0; i < 16; ++i) EXPECT_EQ(read.steps[i], written.steps[i]);
    EXPECT_EQ(read.loop_start, written.loop_start);
    EXPECT_EQ(read.loop_end, written.loop_end);
    EXPECT_EQ(read.shuffle, written.shuffle);
    EXPECT_EQ(read.trigmask, written.trigmask);
}

void expect_same(const MSEGStorage& read, const MSEGStorage& written)
{
    EXPECT_EQ(read.endpointMode, written.endpointMode);
    EXPECT_EQ(read.editMode, written.editMode);
    EXPECT_EQ(read.loopMode, written.loopMode);
    EXPECT_EQ(read.loopStart, written.loopStart);
    EXPECT_EQ(read.loopEnd, written.loopEnd);
    EXPECT_EQ(read.hSnap, written.hSnap);
    EXPECT_EQ(read.axisStart, written.axisStart);
    EXPECT_EQ(read.axisWidth, written.axisWidth);
    ASSERT_EQ(read.n_activeSegments, written.n_activeSegments);
    for (int i = 0; i < written.n_activeSegments; ++i) {
        EXPECT_EQ(read.segments[i].duration, written.segments[i].duration);
        EXPECT_EQ(read.segments[i].v0, written.segments[i].v0);
        EXPECT_EQ(read.segments[i].nv1, written.segments[i].nv1);
        EXPECT_EQ(read.segments[i].cpv, written.segments[i].cpv);
        EXPECT_EQ(read.segments[i].type, written.segments[i].type);
        EXPECT_EQ(read.segments[i].invertDeform, written.segments[i].invertDeform);
    }
}

// Covers the fields that change_the_rest sets. A new field needs a line in both places, or its
// loss goes unnoticed.
void expect_same(const DawExtraState& read, const DawExtraState& written)
{
    EXPECT_EQ(read.populated, written.populated);
    EXPECT_EQ(read.editor.current_scene, written.editor.current_scene);
    EXPECT_EQ(read.editor.current_fx, written.editor.current_fx);
    EXPECT_EQ(read.editor.current_osc[1], written.editor.current_osc[1]);
    EXPECT_EQ(read.editor.modsource_editor[0], written.editor.modsource_editor[0]);
    EXPECT_EQ(read.editor.isMSEGOpen, written.editor.isMSEGOpen);
    EXPECT_EQ(read.editor.mseg_time_edit_mode[1][11], written.editor.mseg_time_edit_mode[1][11]);
    EXPECT_EQ(read.mpeEnabled, written.mpeEnabled);
    EXPECT_EQ(read.mpePitchBendRange, written.mpePitchBendRange);
    EXPECT_EQ(read.tuningContents, written.tuningContents);
    EXPECT_EQ(read.mappingContents, written.mappingContents);
    EXPECT_EQ(read.mappingName, written.mappingName);
    EXPECT_EQ(read.tuningBypassed, written.tuningBypassed);
    EXPECT_EQ(read.midictrl_map, written.midictrl_map);
    EXPECT_EQ(read.customcontrol_map, written.customcontrol_map);
    EXPECT_EQ(read.monoPedalMode, written.monoPedalMode);
    EXPECT_EQ(read.oddsoundRetuneMode, written.oddsoundRetuneMode);
}
}

// Adds nothing of its own; it carries the seed to the test through GetParam.
class RoundTrip : public testing::TestWithParam<unsigned>
{
};

TEST_P(RoundTrip, KeepsEveryField)
{
    const auto written = changed_patch(GetParam());
    change_the_rest(*written);
    // Seeds 101 to 108 never meet the written ones, 1 to 8. The receiving patch is thus full of
    // other values, and a field the loader forgets to set or clear shows up as a difference.
    const auto read = changed_patch(GetParam() + 100); // nothing of it may stay
    ASSERT_TRUE(read->load_patch_data(written->save_patch_data(), {}));

    for (int id = 0; id < n_total_params; ++id) {
        const Parameter& parameter = *written->param_ptr[id];
        // The parameters of an empty effect slot have no meaning, and the random numbers put there
        // need not survive. The written patch decides which slots are empty.
        const bool is_of_empty_slot = parameter.control_group == ControlGroup::effect &&
                                      written->fx[parameter.control_group_entry].type.value.i == 0;
        if (!is_of_empty_slot) expect_same(*read->param_ptr[id], parameter);
    }
    for (int s = 0; s < n_scenes; ++s) {
        expect_same(read->scene[s].modulation_scene, written->scene[s].modulation_scene);
        expect_same(read->scene[s].modulation_voice, written->scene[s].modulation_voice);
        EXPECT_EQ(read->scene[s].mono_voice_priority, written->scene[s].mono_voice_priority);
        EXPECT_EQ(read->hardclip_mode_scene[s], written->hardclip_mode_scene[s]);
        for (int o = 0; o < n_oscs; ++o) expect_same(read->scene[s].osc[o], written->scene[s].osc[o]);
        for (int l = 0; l < n_lfos; ++l) { // whatever shape plays now
            expect_same(read->msegs[s][l], written->msegs[s][l]);
            expect_same(read->stepsequences[s][l], written->stepsequences[s][l]);
        }
    }
    expect_same(read->modulation_global, written->modulation_global);
    EXPECT_EQ(read->name, written->name);
    EXPECT_EQ(read->category, written->category);
    EXPECT_EQ(read->author, written->author);
    EXPECT_EQ(read->comment, written->comment);
    EXPECT_EQ(read->hardclip_mode_global, written->hardclip_mode_global);
    EXPECT_EQ(read->correctly_tuned_comb_filter, written->correctly_tuned_comb_filter);
    EXPECT_EQ(read->sines_have_character, written->sines_have_character);
    EXPECT_EQ(read->performance.macros[3].value, written->performance.macros[3].value);
    EXPECT_EQ(read->performance.macros[3].bipolar, written->performance.macros[3].bipolar);
    EXPECT_EQ(read->performance.modwheel[1], written->performance.modwheel[1]);
    EXPECT_EQ(read->performance.tuning_application_mode, written->performance.tuning_application_mode);
    EXPECT_STREQ(read->custom_controller_label[3], written->custom_controller_label[3]);
    EXPECT_EQ(read->patch_tuning.tuning_contents, written->patch_tuning.tuning_contents);
    EXPECT_EQ(read->patch_tuning.mapping_contents, written->patch_tuning.mapping_contents);
    EXPECT_EQ(read->patch_tuning.mapping_name, written->patch_tuning.mapping_name);
    expect_same(read->daw_extra_state, written->daw_extra_state);
}

// The end of the range is excluded, so the seeds are 1 to 8.
INSTANTIATE_TEST_SUITE_P(Patches, RoundTrip, testing::Range(1u, 9u));

TEST(PatchFile, KeepsWhatBelongsToThePlayer)
{
    const auto written = changed_patch(1);
    change_the_rest(*written);
    const auto playing = new_patch();
    playing->volume.value.f = -3.f;
    playing->fx_bypass.value.i = 2;
    playing->name = "From the list";
    // As a preset the same data leaves volume, effect bypass and name alone, though the routing to
    // the volume is still taken over. The mod wheel was saved as 0.75 but must come back unset,
    // while the author is read from the data as usual.
    ASSERT_TRUE(playing->load_patch_data(written->save_patch_data(), {.is_preset = true}));
    EXPECT_EQ(playing->volume.value.f, -3.f);
    expect_same(playing->modulation_global, written->modulation_global);
    EXPECT_EQ(playing->fx_bypass.value.i, 2);
    EXPECT_EQ(playing->name, "From the list");
    EXPECT_EQ(playing->performance.modwheel[1], std::nullopt);
    EXPECT_EQ(playing->author, written->author);
}
