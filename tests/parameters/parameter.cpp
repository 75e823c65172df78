/*
 * Checks the numbers behind a parameter: its names, its way to the host and back as a normalized
 * value, the steps it snaps to and the extended scales. make() assigns a control type to a fresh
 * Parameter, after which the tests set flags and value directly and call one conversion. The flags
 * change what the conversions do, so they are set first.
 */
#include "common/parameters/parameter.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{
Parameter make(int control_type, const char* name = "value", ControlGroup group = ControlGroup::global,
               int entry = 0, int scene = 0)
{
    Parameter parameter;
    parameter.assign({.name = name,
                      .label = "Pitch",
                      .control_type = control_type,
                      .scene = scene,
                      .group = group,
                      .group_entry = entry});
    return parameter;
}

// set_up runs first because flags such as temposync or absolute decide which steps apply. The
// argument snap goes straight to snap_value(); false still moves synced times to a note length and
// turns NaN into 0.
float snapped(int control_type, float value, void (*set_up)(Parameter&) = nullptr, bool snap = true)
{
    Parameter parameter = make(control_type);
    if (set_up) set_up(parameter);
    parameter.value.f = value;
    parameter.snap_value(snap);
    return parameter.value.f;
}

// The parameter asks for the count when it snaps, so a test can change tables after attaching the
// set.
struct TwoTables : CountedSetUserData
{
    int tables = 2;
    int count() const override { return tables; }
};
}

TEST(Parameter, NamesForFilesAndPeople)
{
    // Entries count from 0 and the names from 1. Scenes 1 and 2 put a_ or b_ before the storage
    // name, scene 0 puts nothing. LFO entries leave their number out of the storage name, so 22
    // and 23 both give a_pitch. An effect past the last slot still gets a storage name, but reads
    // FXERR.
    struct Case
    {
        ControlGroup group;
        int entry, scene;
        const char *storage_name, *full_name;
    };
    for (const Case& c : {Case{ControlGroup::oscillator, 0, 2, "b_osc1_pitch", "Osc 1 Pitch"},
                          Case{ControlGroup::filter, 1, 1, "a_filter2_pitch", "Filter 2 Pitch"},
                          Case{ControlGroup::envelope, 1, 1, "a_env2_pitch", "Filter EG Pitch"},
                          Case{ControlGroup::lfo, 22, 1, "a_pitch", "LFO 6 Pitch"},
                          Case{ControlGroup::lfo, 23, 1, "a_pitch", "Scene LFO 1 Pitch"},
                          Case{ControlGroup::effect, 2, 0, "fx3_pitch", "FX B1 Pitch"},
                          Case{ControlGroup::effect, 8, 0, "fx9_pitch", "FXERR Pitch"},
                          Case{ControlGroup::global, 0, 0, "pitch", "Pitch"}})
    {
        const Parameter parameter = make(ct_percent, "pitch", c.group, c.entry, c.scene);
        EXPECT_EQ(parameter.storage_name, c.storage_name);
        EXPECT_EQ(parameter.get_full_name(), c.full_name);
    }
    // A name given to the LFO replaces "LFO 1", the name of entry 17.
    EXPECT_EQ(Parameter::create_full_name("Rate", ControlGroup::lfo, 17, "Wobble"), "Wobble Rate");
}

TEST(Parameter, EveryIntegerSurvivesTheHost)
{
    for (int type = 1; type < control_type_count; ++type) {
        Parameter parameter = make(type);
        // Not every integer is a valid number of bands: 19 snaps to 16 further below.
        if (parameter.value_kind != ValueKind::integer || type == ct_band_count) continue;
        for (int value = parameter.min_value.i; value <= parameter.max_value.i; ++value) {
            parameter.value.i = value;
            const float normalized = parameter.get_value_normalized();
            // Even the lowest and the highest integer stay off 0 and 1.
            EXPECT_GT(normalized, 0.f);
            EXPECT_LT(normalized, 1.f);
            parameter.set_value_normalized(normalized);
            EXPECT_EQ(parameter.value.i, value) << "control type " << type;
        }
        // Converting NaN to int is undefined in C++, so it has to be caught before the conversion.
        parameter.set_value_normalized(std::nanf(""));
        EXPECT_GE(parameter.value.i, parameter.min_value.i);
    }
}

TEST(Parameter, SnapsToTheStepsOfItsScale)
{
    // In octaves. A synced time has three places per octave: the plain length at 0, the triplet at
    // 0.415 and the dotted one at 0.585.
    const float triplet = std::log2(4.f / 3.f), dotted = std::log2(1.5f);
    const auto sync = [](Parameter& p) { p.temposync = true; };
    const auto extend = [](Parameter& p) { p.extend_range = true; };
    const auto absolute = [](Parameter& p) { p.absolute = true; };

    // Percentages are cut down to a whole one, so 56.78 % becomes 56 %. The float nearest to 0.57
    // lies a little below it, and a bare cut could make 56 % of it.
    EXPECT_FLOAT_EQ(snapped(ct_percent, 0.5678f), 0.56f);
    EXPECT_FLOAT_EQ(snapped(ct_percent, 0.57f), 0.57f); // on a step already
    EXPECT_FLOAT_EQ(snapped(ct_pitch_semitones, 2.6f), 3.f);
    EXPECT_FLOAT_EQ(snapped(ct_pitch_semitones, 2.6f, extend), 2.6f);
    // The steps are whole hertz here: 0.3 * 16 = 4.8 Hz is cut to 4 Hz.
    EXPECT_FLOAT_EQ(snapped(ct_detune_cents, 0.3f, absolute), 4.f / 16.f);
    // 17 means a ratio of 1 + 31 / 16 = 2.94. It snaps to 3, which lies 2 * 16 / 31 above the
    // middle of 16.
    EXPECT_FLOAT_EQ(snapped(ct_fm_ratio, 17.f, extend), 16.f + 16.f * 2.f / 31.f);
    // An amplitude of 0.3 is -31.4 dB. Zero has no finite level and is left at 0.
    EXPECT_FLOAT_EQ(amplitude_to_db(snapped(ct_amplitude, 0.3f)), -31.f);
    EXPECT_FLOAT_EQ(snapped(ct_amplitude, 0.f), 0.f);
    EXPECT_FLOAT_EQ(std::exp2(snapped(ct_envelope_time, std::log2(0.52f))), 0.5f);
    EXPECT_FLOAT_EQ(snapped(ct_envelope_time, -7.9f), -8.f); // 0 s
    EXPECT_FLOAT_EQ(std::exp2(snapped(ct_lfo_rate, std::log2(7.4f))), 7.f);
    EXPECT_FLOAT_EQ(snapped(ct_envelope_time, std::log2(1.42f), sync, false), dotted);
    EXPECT_FLOAT_EQ(snapped(ct_envelope_time, std::log2(1.2f), sync, false), triplet);
    // Exactly midway between the triplet and the dotted length of the octave from -1 to 0; the tie
    // goes to the dotted one.
    EXPECT_FLOAT_EQ(snapped(ct_envelope_time, -0.5f, sync, false), dotted - 1.f);
    EXPECT_FLOAT_EQ(snapped(ct_percent, std::nanf(""), nullptr, false), 0.f);

    TwoTables set;
    Parameter morph = make(ct_counted_set_position);
    morph.set_user_data(&set);
    // With two tables 0.7 * 2 = 1.4 is cut to 1, and 1 / 2 is the position. An empty set has no
    // steps to divide by, so the value stays.
    morph.value.f = 0.7f;
    morph.snap_value(true);
    EXPECT_FLOAT_EQ(morph.value.f, 0.5f);
    set.tables = 0;
    morph.value.f = 0.7f;
    morph.snap_value(true);
    EXPECT_FLOAT_EQ(morph.value.f, 0.7f);

    // Players find a member by multiplying and cutting.
    for (set.tables = 1; set.tables <= 512; ++set.tables)
        for (int table = 0; table < set.tables; ++table) {
            morph.value.f = (float(table) + 0.5f) / float(set.tables);
            morph.snap_value(true);
            // The start of a table is table / tables as a float. If that were rounded too low, the
            // product would be cut to the table before.
            ASSERT_EQ(int(morph.value.f * float(set.tables)), table) << "of " << set.tables;
        }

    Parameter bands = make(ct_band_count);
    bands.value.i = 19;
    bands.snap_value(false);
    EXPECT_EQ(bands.value.i, 16);
}

// A note length that travels to the host and back stays the same length.
TEST(Parameter, SyncedTimesSurviveTheHost)
{
    for (int type : {ct_envelope_time, ct_portamento_time, ct_lfo_rate}) {
        Parameter parameter = make(type);
        parameter.temposync = true;
        for (float length = parameter.min_value.f; length < parameter.max_value.f; ++length) {
            for (float value : {length, length + std::log2(4.f / 3.f), length + std::log2(1.5f)}) {
                parameter.value.f = value;
                // The trip may change the last bits of the value, so it is compared within 1e-5
                // octaves.
                parameter.set_value_normalized(parameter.get_value_normalized());
                EXPECT_NEAR(parameter.value.f, value, 1e-5f);
            }
        }
    }
}

TEST(Parameter, ExtendedRanges)
{
    const auto extended = [](int type, float value) {
        Parameter parameter = make(type);
        parameter.extend_range = true;
        return parameter.apply_extended_range(value);
    };
    // Semitones grow twelvefold. Ratios have their middle at 16: above it 24 gives 1 + 8 * 31 / 16
    // = 16.5, while from 16 downwards a negative number stands for one divided by it, so 8 means 1
    // / 16.5. A plain percentage has no extended range and comes back unchanged.
    EXPECT_FLOAT_EQ(extended(ct_pitch_semitones, 2.f), 24.f);
    EXPECT_FLOAT_EQ(extended(ct_fm_ratio, 24.f), 16.5f);
    EXPECT_FLOAT_EQ(extended(ct_fm_ratio, 8.f), -16.5f);
    EXPECT_FLOAT_EQ(extended(ct_fm_ratio, 16.f), -1.f);
    EXPECT_FLOAT_EQ(extended(ct_percent_unipolar_or_bipolar, 0.25f), -0.5f);
    EXPECT_FLOAT_EQ(extended(ct_percent, 0.25f), 0.25f);

    Parameter band = make(ct_frequency_mid_band); // 300 to 1500 Hz, extended 60 to 7500
    const float one_kilohertz = 12.f * std::log2(1000.f / 440.f);
    band.extend_range = true;
    // 5000 Hz lies above the normal limit of 1500 Hz, so it survives only if the normalized value
    // is taken over the extended limits.
    band.value.f = 12.f * std::log2(5000.f / 440.f);
    band.set_value_normalized(band.get_value_normalized());
    EXPECT_NEAR(440.f * std::exp2(band.value.f / 12.f), 5000.f, 0.1f);
    // Called for its effect on the limits: max_value follows extend_range when this runs, here to
    // 7500 Hz and, after the flag is cleared, back to 1500 Hz.
    band.apply_extended_range(0.f);
    EXPECT_FLOAT_EQ(band.max_value.f, 49.09578f);
    band.extend_range = false;
    EXPECT_FLOAT_EQ(band.apply_extended_range(one_kilohertz), one_kilohertz);
    EXPECT_FLOAT_EQ(band.max_value.f, 21.23265f);
}

TEST(Parameter, UnknownTypesAndUserDataAreHarmless)
{
    TwoTables set;
    for (int type : {0, 138, -1}) {
        Parameter parameter = make(type);
        EXPECT_EQ(parameter.get_label(), "-");
        EXPECT_EQ(parameter.value_kind, ValueKind::integer);
        EXPECT_EQ(parameter.max_value.i, 2147483647);
        parameter.set_user_data(&set);
        // Such a type accepts no user data, so the pointer to a perfectly good set is dropped.
        EXPECT_EQ(parameter.user_data, nullptr);
    }
}
