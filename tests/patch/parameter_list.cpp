/*
 * Pins down the parts of the parameter system that saved patches and host automation rely on: ids,
 * storage names, control types, defaults and the names shown to the user. The tests build a fresh
 * patch or menu and compare it with tables of fixed expectations. One of them also walks through
 * the whole parameter list to check that ids, scene indices and names agree with each other. A
 * failing table here usually means that existing patches or recorded automation would break, not
 * that the table is out of date.
 */
#include "common/layout/connectors.h"
#include "common/parameters/filter_types.h"
#include "common/patch/sound_context.h"
#include "support.h"

#include <set>

// Hosts automate by id and files store by name, so both stay what they are.
TEST(ParameterList, IdsNamesAndTypesNeverChange)
{
    struct Case
    {
        int id;
        const char* storage_name;
        int control_type;
        bool modulatable;
        int style;
    };
    // The ids follow a fixed layout. Effect slots start at 9 and take 13 ids each, a type and 12
    // parameters, so the last one of slot 8 is 9 + 7 * 13 + 12 = 112. Scene a starts at 113 and
    // scene b at 384, which makes 271 per scene and puts the last parameter of scene b at 654.
    // Inserting a parameter anywhere shifts the ones behind it.
    const Case cases[] = {
        {0, "volume_FX1", ct_amplitude, true, 0x1},
        {2, "volume", ct_decibel_attenuation_volume, true, 0x100001},
        {8, "fx_bypass", ct_fx_bypass, false, 0x400001},
        {9, "fx1_type", ct_fx_type, false, 0x1},
        {10, "fx1_p0", ct_none, true, 0x300001},
        {112, "fx8_p11", ct_none, true, 0x200001},
        {113, "a_octave", ct_octave, false, 0x400001},
        {113 + 5 + 12, "a_osc2_pitch", ct_pitch_semitones_absolute, true, 0x120000},
        {113 + 42, "a_drift", ct_percent_extendable, true, 0},
        {113 + 52 + 12, "a_solo_ring12", ct_toggle_solo, false, 0x80000},
        {113 + 74, "a_level_pfg", ct_decibel, true, 0x100000},
        {113 + 84, "a_ws_drive", ct_decibel_narrow_extend_two, true, 0x100000},
        {113 + 88, "a_filter1_resonance", ct_percent, true, 0x100001},
        {113 + 94, "a_f2_cf_is_offset", ct_toggle_filter2_offset, false, 0x80000},
        {113 + 98, "a_filter2_keytrack", ct_percent_bipolar, true, 0},
        {113 + 99, "a_env1_attack", ct_envelope_time, true, 0x110002},
        {113 + 115, "a_lfo0_shape", ct_lfo_shape, true, 0},
        {384 + 1, "b_pitch", ct_pitch_semitones, true, 0x20000},
        {384 + 99 + 8, "b_env2_attack", ct_envelope_time, true, 0x10002},
        {654, "b_lfo11_release", ct_envelope_time_forever, true, 0x40000},
        {655, "character", ct_character, false, 0x400000},
    };
    const auto patch = new_patch();
    // The ids of the table index this list directly, so a wrong size has to end the test first.
    ASSERT_EQ(patch->param_ptr.size(), std::size_t(n_total_params));
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.storage_name);
        const Parameter& found = *patch->param_ptr[expected.id];
        EXPECT_EQ(found.storage_name, expected.storage_name);
        EXPECT_EQ(found.control_type, expected.control_type);
        EXPECT_EQ(found.modulatable, expected.modulatable);
        EXPECT_EQ(found.control_style, expected.style);
    }

    std::set<std::string> names;
    for (int id = 0; id < int(patch->param_ptr.size()); ++id) {
        const Parameter& found = *patch->param_ptr[id];
        EXPECT_EQ(found.id, id);
        // Counts from the start of the parameter's own scene: id 654 in scene b gives 654 - 384 =
        // 270. Parameters outside the scenes have 0.
        EXPECT_EQ(found.scene_index, found.scene ? id - OvrinPatch::scene_start[found.scene - 1] : 0);
        EXPECT_TRUE(names.insert(found.storage_name).second) << found.storage_name;
        // The parameter behind both scenes belongs to neither and lies past the global block, so
        // it must not be modulatable.
        EXPECT_TRUE(found.scene || id < n_global_params || !found.modulatable) << "no block value to move";
        EXPECT_TRUE(Ovrin::Skin::Connector::connectorByID(found.ui_identifier)) << found.ui_identifier;
    }
}

TEST(ParameterList, HostsFindNamesForWhatHasNoMeaningYet)
{
    const auto patch = new_patch();
    EXPECT_EQ(patch->fx_disable.get_full_name(), "FX Disable");
    // Slots and parameters count from 0 in the code, but the parameter number in the name counts
    // from 1.
    EXPECT_EQ(patch->fx[5].p[11].get_full_name(), "FX S2 Param 12");
    EXPECT_EQ(patch->fx[5].p[11].get_label(), "-");
}

TEST(ParameterList, ANewPatchPlaysOneOscillatorThroughBothEnvelopes)
{
    const auto patch = new_patch();
    const SceneStorage& scene = patch->scene[1];
    EXPECT_FALSE(scene.mixer[SceneStorage::mix_o1].mute.value.i);
    EXPECT_TRUE(scene.mixer[SceneStorage::mix_noise].mute.value.i);
    EXPECT_EQ(scene.adsr[0].sustain.value.f, 1.f);
    EXPECT_EQ(scene.adsr[1].sustain.value.f, 0.f);
    EXPECT_EQ(patch->polylimit.value.i, 16);
    EXPECT_FALSE(scene.lfo[3].rate.deactivated);
    EXPECT_FALSE(scene.lowcut.deactivated);
    EXPECT_GT(patch->msegs[1][3].n_activeSegments, 0) << "an LFO that is switched to it moves";

    // Both values are moved off their defaults first, since otherwise a reset that skipped one of
    // them would look the same.
    patch->volume.value.f = -7.f;
    patch->polylimit.value.i = 4;
    patch->init_default_values();
    EXPECT_EQ(patch->volume.value.f, -7.f) << "the level is the player's, not the patch's";
    EXPECT_EQ(patch->polylimit.value.i, 16);
}

TEST(FilterMenu, OffersEveryTypeOnceInItsGroup)
{
    const FilterSelectorMapper mapper;
    const auto order = mapper.total_order();
    std::set<int> types;
    for (int i = 0; i < int(order.size()); ++i) {
        // If a type stood in the menu twice, position could match one of its two places only.
        // Together with the size of the set below this proves that each type appears exactly once.
        // An unknown type falls back to position 0.
        EXPECT_EQ(mapper.position(order[i].first), i);
        types.insert(order[i].first);
    }
    EXPECT_EQ(types.size(), std::size_t(filter_type_count));
    EXPECT_EQ(order[0], std::pair(0, std::string()));
    EXPECT_EQ(order[10], std::pair(28, std::string("Lowpass")));
    EXPECT_EQ(order.back(), std::pair(9, std::string("Effect")));
    EXPECT_EQ(mapper.position(filter_type_count), 0);
    EXPECT_EQ(mapper.name(10), "Vintage Ladder");
}

TEST(LfoParameters, FollowTheShape)
{
    struct Case
    {
        LfoShape shape;
        bool rate_off;
        const char* phase_label;
        bool rate_is_deactivated, phase_is_deactivated;
    };
    // With the step sequencer the phase control serves as shuffle, but only while the rate runs;
    // once the rate is off it is a phase again. Envelope and function report both controls as
    // deactivated although the flag of the rate is false, so callers must ask is_deactivated and
    // not read the field.
    const Case cases[] = {
        {ls_sine, false, "Phase", false, false},         {ls_step_sequencer, false, "Shuffle", false, false},
        {ls_step_sequencer, true, "Phase", true, false}, {ls_envelope, false, "Phase", true, true},
        {ls_function, false, "Phase", true, true},
    };
    SoundContext instance;
    LFOStorage& lfo = instance.get_patch().scene[1].lfo[7];
    for (const Case& expected : cases) {
        lfo.shape.value.i = expected.shape;
        lfo.rate.deactivated = expected.rate_off;
        EXPECT_EQ(lfo.start_phase.get_label(), expected.phase_label);
        EXPECT_EQ(lfo.rate.is_deactivated(), expected.rate_is_deactivated);
        EXPECT_EQ(lfo.start_phase.is_deactivated(), expected.phase_is_deactivated);
    }
}
