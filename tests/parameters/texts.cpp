/*
 * Checks the texts of parameters and their modulation, and that typing a text leads back to the
 * value or depth it came from. make() builds a Parameter from a control type, a value and option
 * flags, and may attach an Instance, which answers questions about the settings of the program.
 * Display goes from value to text and set_value_from_text() goes back. For modulation the depth is
 * first brought to the extended scale and then shown, while the way back yields a normalized
 * depth.
 */
#include "common/parameters/parameter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>

namespace
{
// Stands in for the program around a parameter. Its fields are read when a text is made, so
// changing one affects parameters that already exist.
struct Instance : ParameterContext
{
    bool high_precision = false, keys = false, channels = false;
    int octave = 1, filter_type = 0;

    // The texts tried here must do without the patch; one that asks for it ends the test run.
    OvrinPatch& get_patch() override { std::abort(); }
    bool high_precision_readouts() const override { return high_precision; }
    int middle_c_octave() const override { return octave; }
    bool semitones_are_keys() const override { return keys; }
    bool is_channel_split() const override { return channels; }
    int filter_type_beside(const Parameter&) const override { return filter_type; }
};

// Bits that can be joined with |, since make() tests them one by one.
enum Options
{
    none = 0,
    synced = 1,
    extended = 2,
    absolute = 4
};

// Without a context the texts use defaults: two decimals, and C4 for key 60. The value is set
// last, and cut to an int for integer types. For a ratio or a time it is the position on the
// scale, not the number that is read.
Parameter make(int control_type, float value = 0.f, int options = none, ParameterContext* context = nullptr)
{
    Parameter parameter;
    parameter.assign({.name = "value", .label = "Value", .control_type = control_type});
    parameter.temposync = options & synced;
    parameter.extend_range = options & extended;
    parameter.absolute = options & absolute;
    parameter.storage = context;
    if (parameter.value_kind == ValueKind::floating)
        parameter.value.f = value;
    else
        parameter.value.i = int(value);
    return parameter;
}

float hertz(float frequency)
{
    // Turns a frequency into semitones from A4, the unit of ct_frequency_audible: 440 gives 0 and
    // 880 gives 12.
    return 12.f * std::log2(frequency / 440.f);
}

struct Counted : CountedSetUserData
{
    int count() const override { return 8; }
};

// The text it makes is cut to whole parts, while parse() reads a leading number and ignores what
// follows. It sets no limits, so the parameter has to keep the value in its range.
struct Percentage : ParameterExternalFormatter
{
    std::string format(float value, int) const override
    {
        return std::to_string(int(value * 100.f)) + " parts";
    }
    bool parse(std::string_view text, float& value) const override
    {
        // A string_view need not end with a zero byte, which atof needs, hence the copy into a
        // string.
        value = float(std::atof(std::string(text).c_str())) / 100.f;
        return true;
    }
};
}

TEST(ParameterText, ValuesReadAsMusiciansExpect)
{
    // normal has two decimals for most types, precise has six. Texts with (Left) or (Stereo) stay
    // at two either way.
    struct Case
    {
        int type;
        float value;
        int options;
        const char *normal, *precise;
    };
    // Some values are not what they read. Times and rates are powers of two, so 1 is 2 Hz, and -8
    // counts as 0 s. An amplitude is cubed, which makes 0.5 -18 dB. A synced rate has its sign
    // turned against a time: 2 is the 1/8 note that a time reaches at -2. An absolute ratio of 16
    // is 440 Hz.
    const Case cases[] = {
        {ct_none, 0, none, "-", "-"},
        {ct_percent, 0.5f, none, "50.00 %", "50.000000 %"},
        {ct_percent_bipolar_stereo, -1, none, "-100.00 % (Left)", "-100.00 % (Left)"},
        {ct_percent_bipolar_stereo, 0, none, "0.00 % (Stereo)", "0.00 % (Stereo)"},
        {ct_percent_bipolar_stereo, 0.5f, none, "50.00 %", "50.000000 %"},
        {ct_percent_unipolar_or_bipolar, 0.25f, extended, "-50.00 %", "-50.000000 %"},
        {ct_pitch_semitones, -3, none, "-3.00 semitones", "-3.000000 semitones"},
        {ct_pitch_semitones, -3, extended, "-36.00 semitones", "-36.000000 semitones"},
        {ct_pitch_semitones_absolute, 2, absolute, "20.00 Hz", "20.000000 Hz"},
        {ct_detune_cents, 0.25f, none, "25.00 cents", "25.000000 cents"},
        {ct_detune_cents, 0.25f, absolute, "4.00 Hz", "4.000000 Hz"},
        {ct_frequency_audible, 0, none, "440.00 Hz", "440.000000 Hz"},
        {ct_frequency_audible, 12, none, "880.00 Hz", "880.000000 Hz"},
        {ct_amplitude, 0, none, "-inf dB", "-inf dB"},
        {ct_amplitude, 1, none, "0.00 dB", "0.000000 dB"},
        {ct_amplitude, 0.5f, none, "-18.00 dB", "-18.000000 dB"},
        {ct_envelope_time, -8, none, "0.000 s", "0.000000 s"},
        {ct_envelope_time_forever, 5, none, "Forever", "Forever"},
        {ct_envelope_time, 0, synced, "1/2 note", "1/2 note"},
        {ct_lfo_rate, 1, none, "2.000 Hz", "2.000000 Hz"},
        {ct_lfo_rate, 2, synced, "1/8 note", "1/8 note"},
        {ct_release_ms, 0, none, "10.00 ms", "10.000000 ms"},
        {ct_fm_ratio, 2.5f, none, "C : 2.50", "C : 2.500000"},
        {ct_fm_ratio, 24, extended, "C : 16.50", "C : 16.500000"},
        {ct_fm_ratio, 8, extended, "C : 1 / 16.50", "C : 1 / 16.500000"},
        {ct_fm_ratio, 16, absolute, "440.00 Hz", "440.000000 Hz"},
        {ct_compression_ratio, 4, none, "1 : 4.00", "1 : 4.000000"},
        {ct_float_toggle, 1, none, "On", "On"},
        {ct_toggle_mute, 0, none, "Off", "Off"},
        {ct_lfo_shape, 8, none, "MSEG", "MSEG"},
        {ct_filter_type, 10, none, "LP Vintage Ladder", "LP Vintage Ladder"},
        {ct_filter_subtype, 4, none, "1 Stage Soft Clip", "1 Stage Soft Clip"},
        {ct_filter_subtype, 12, none, "None", "None"},
        {ct_unison_voices, 1, none, "1 voice", "1 voice"},
        {ct_unison_voices, 7, none, "7 voices", "7 voices"},
        {ct_sine_wave_shape, 7, none, "Wave 8 (TX 8)", "Wave 8 (TX 8)"},
        {ct_sine_wave_shape, 8, none, "Wave 9", "Wave 9"},
        {ct_midi_key, 60, none, "C4", "C4"},
        {ct_octave, -3, none, "-3", "-3"},
    };
    Instance instance;
    instance.filter_type = 16; // cutoff warp
    for (const Case& c : cases) {
        // The parameter is const and made once, so the change of precision below can only reach it
        // through the instance.
        const Parameter parameter = make(c.type, c.value, c.options, &instance);
        instance.high_precision = false;
        EXPECT_EQ(parameter.get_display_text(), c.normal);
        instance.high_precision = true;
        EXPECT_EQ(parameter.get_display_text(), c.precise);
    }
}

TEST(ParameterText, FollowsTheInstance)
{
    Instance instance;
    // The names of keys move down as this number goes up: key 60 is C4 at 1 and C3 at 2, and A4
    // becomes A3.
    instance.octave = 2;
    instance.keys = instance.channels = true;
    EXPECT_EQ(make(ct_midi_key, 60, none, &instance).get_display_text(), "C3");
    // Sixteen channels share the 128 keys, eight to each. 15 / 8 is cut to 1, which is the second
    // channel.
    EXPECT_EQ(make(ct_split_point, 15, none, &instance).get_display_text(), "Channel 2");
    EXPECT_EQ(make(ct_pitch_semitones, 1, none, &instance).get_display_text(), "1.00 keys");
    EXPECT_EQ(make(ct_frequency_audible, 0, none, &instance).get_secondary_display_text(), "~A3");
}

TEST(ParameterText, SecondReadouts)
{
    // 9.4 semitones below A4 is key 59.6, and the nearest key is 60. The next type counts in keys
    // itself, so 60 gives the same name.
    EXPECT_EQ(make(ct_frequency_audible, -9.4f).get_secondary_display_text(), "~C4");
    EXPECT_EQ(make(ct_note_frequency, 60).get_secondary_display_text(), "~C4");
    // The value is a fraction of 255, so 5 / 255 shows the bits of 5.
    EXPECT_EQ(make(ct_bit_pattern, 5.f / 255.f).get_secondary_display_text(), "00000101");
    EXPECT_EQ(make(ct_percent, 1).get_secondary_display_text(), "");
    Counted tables;
    Parameter morph = make(ct_counted_set_position, 0.5f);
    morph.set_user_data(&tables);
    EXPECT_EQ(morph.get_secondary_display_text(), "4.00 / 8");
}

TEST(ParameterText, NoteLengths)
{
    // Lengths are given in half notes because 0 octaves is a half note. A triplet has two thirds
    // of the length it is named after and a dotted note one and a half times: 4 / 3 halves are two
    // thirds of a whole note, and 3 halves are a dotted one. Long ones are counted in whole notes,
    // so 6 halves read as 3 whole notes.
    struct Case
    {
        double halves;
        const char* text;
    };
    for (const Case& c : {Case{2, "whole note"},
                          {1, "1/2 note"},
                          {0.25, "1/8 note"},
                          {0.75, "1/4 dotted"},
                          {2. / 3., "1/2 triplet"},
                          {4. / 3., "whole triplet"},
                          {3, "whole dotted"},
                          {8. / 3., "double whole triplet"},
                          {4, "double whole note"},
                          {16. / 3., "4 whole triplets"},
                          {6, "3 whole notes"},
                          {32. / 3., "8 whole triplets"},
                          {1024, "512 whole notes"}})
    {
        const float octaves = float(std::log2(c.halves));
        EXPECT_EQ(Parameter::tempo_sync_notation(octaves), c.text);
        // A whole number of octaves less a little would be cut to the octave below, and a half
        // note would then be looked up among the quarter notes.
        EXPECT_EQ(Parameter::tempo_sync_notation(octaves - 1e-6f), c.text); // as it comes back from the host
    }
}

TEST(ParameterText, EveryChoiceHasANameOfItsOwn)
{
    for (int type = 1; type < control_type_count; ++type) {
        Parameter parameter = make(type);
        // A subtype is named by the filter beside it, and numbers without a name read "None", so
        // its texts can repeat.
        if (parameter.value_kind != ValueKind::integer || type == ct_filter_subtype) continue;
        std::set<std::string> texts;
        for (int i = parameter.min_value.i; i <= parameter.max_value.i; ++i) {
            parameter.value.i = i;
            EXPECT_NE(parameter.get_display_text(), "") << "control type " << type;
            // insert() reports false for a text that is already in the set, which finds two
            // choices with the same name.
            EXPECT_TRUE(texts.insert(parameter.get_display_text()).second) << parameter.get_display_text();
        }
        // The lowest int is written as a difference because 2147483648 does not fit an int. The
        // result is not looked at: the call just has to return without reading outside a table of
        // names.
        for (int broken : {-2147483647 - 1, 2147483647}) { // as a damaged patch may have them
            parameter.value.i = broken;
            parameter.get_display_text();
        }
    }
}

// What a parameter shows can be typed into another one.
TEST(ParameterText, TypedBack)
{
    Instance instance;
    for (bool precise : {false, true}) {
        instance.high_precision = precise;
        for (int type = 1; type < control_type_count; ++type) {
            for (Options options : {none, extended, absolute}) {
                Parameter shown = make(type, 0, options, &instance);
                if (!shown.can_set_value_from_text()) continue;
                // Without these two checks a type that lacks the option would be tried again just
                // as it was with none.
                if (options == extended && !shown.can_extend_range()) continue;
                if (options == absolute && !shown.can_be_absolute()) continue;
                for (float position : {0.f, 0.1f, 0.5f, 0.77f, 1.f}) {
                    shown.set_value_normalized(position);
                    const std::string text = shown.get_display_text();
                    Parameter typed = shown;
                    // Moves the copy well away from the shown value. Text equal to the present one
                    // leaves a value as it is, so without this the parsing might not be tested.
                    typed.set_value_normalized(position > 0.6f ? 0.3f : 0.9f);
                    ASSERT_TRUE(typed.set_value_from_text(text)) << "control type " << type << ": " << text;
                    // Six decimals lead back to nearly the same value. With two decimals the value
                    // may differ, but it must read the same again.
                    if (precise) // has more digits than a value
                        EXPECT_NEAR(typed.get_value_normalized(), shown.get_value_normalized(), 1e-4f)
                            << text;
                    else
                        EXPECT_EQ(typed.get_display_text(), text) << "control type " << type;
                }
            }
        }
    }
}

TEST(ParameterText, TypedValues)
{
    // options comes last and has a default, so a case can leave it out.
    struct Case
    {
        int type;
        const char* text;
        float value;
        int options = none;
    };
    Instance instance;
    // A number and a name may mean the same key. Ab3 is key 56, 13 below A4. A ratio may have a
    // comma for its decimals, and 1/16.5 lies at 8 on the extended scale. In absolute mode 880 Hz
    // is an octave above the middle, and a step of 1 is 4.3125 semitones, which gives 18.78. A
    // quarter triplet is a third of a half note, thus -log2(3).
    for (const Case& c : {Case{ct_split_point, "c4", 60},
                          {ct_split_point, "C#4", 61},
                          {ct_split_point, "eb3", 51},
                          {ct_split_point, "c-1", 0},
                          {ct_split_point, "60", 60},
                          {ct_frequency_audible, "a4", 0},
                          {ct_frequency_audible, "Ab3", -13},
                          {ct_frequency_audible, "1000 Hz", hertz(1000)},
                          {ct_amplitude, "20", 1},
                          {ct_amplitude, "-18", 0.5f},
                          {ct_amplitude, "-inf dB", 0},
                          {ct_fm_ratio, "1/4", 0.25f},
                          {ct_fm_ratio, "1/16,5", 8, extended},
                          {ct_fm_ratio, "880", 16 + 12 / 4.3125f, absolute},
                          {ct_percent_unipolar_or_bipolar, "-50", 0.25f, extended},
                          {ct_compression_ratio, "1 : 4", 4},
                          {ct_envelope_time, "1/8 note", -2, synced},
                          {ct_envelope_time, "1/4 dotted", -1 + std::log2(1.5f), synced},
                          {ct_envelope_time, "1/4 triplet", -std::log2(3.f), synced},
                          {ct_lfo_rate, "1/8", 2, synced}})
    {
        Parameter parameter = make(c.type, 1, c.options, &instance);
        ASSERT_TRUE(parameter.set_value_from_text(c.text)) << c.text;
        const bool is_float = parameter.value_kind == ValueKind::floating;
        EXPECT_NEAR(is_float ? parameter.value.f : float(parameter.value.i), c.value, 1e-4f) << c.text;
    }
    // These must be refused: keys past 127, such as g#9, which would be 128; a note without its
    // octave; numbers out of range; NaN, which passes as a number in C; 0 Hz, which has no
    // logarithm; and a note length where the time is not synced. The value column is not used
    // here.
    for (const Case& c : {Case{ct_split_point, "g#9", 0},
                          {ct_split_point, "128", 0},
                          {ct_split_point, "-1", 0},
                          {ct_split_point, "c", 0},
                          {ct_split_point, "", 0},
                          {ct_percent, "loud", 0},
                          {ct_percent, "101", 0},
                          {ct_percent, "nan", 0},
                          {ct_amplitude, "6", 0},
                          {ct_frequency_audible, "0", 0},
                          {ct_fm_ratio, "0", 0, absolute},
                          {ct_fm_ratio, "33", 0},
                          {ct_envelope_time, "1/8 note", 0},
                          {ct_toggle_mute, "On", 0}})
    {
        Parameter parameter = make(c.type, 1, c.options, &instance);
        EXPECT_FALSE(parameter.set_value_from_text(c.text)) << c.text;
        // A refused text must leave the value where make() had put it, at 1.
        EXPECT_EQ(parameter.value.i, make(c.type, 1).value.i) << c.text;
    }
}

// A typing field starts with the present text; confirming it must not turn "1/8 note" into a second.
TEST(ParameterText, ConfirmingTheTextChangesNothing)
{
    for (Parameter parameter : {make(ct_envelope_time, -2, synced), make(ct_envelope_time_forever, 5),
                                make(ct_envelope_time, -8), make(ct_percent, 0.123456f)})
    {
        const float before = parameter.value.f;
        EXPECT_TRUE(parameter.set_value_from_text(parameter.get_display_text()));
        // Compared exactly. 0.123456 reads as 12.35 %, which would parse to 0.1235, so the
        // unchanged text must be recognised before it is taken for a new number.
        EXPECT_EQ(parameter.value.f, before);
    }
}

TEST(ParameterText, AttachedFormattersSpeakForTheirType)
{
    Percentage percentage;
    Parameter parameter = make(ct_formatted_float, 0.5f);
    // Until a formatter is attached, the type falls back to a plain number with three decimals.
    EXPECT_EQ(parameter.get_display_text(), "0.500");
    parameter.set_user_data(&percentage);
    EXPECT_EQ(parameter.get_display_text(), "50 parts");
    // The formatter makes 2.5 of this, and the parameter limits it to 1.
    EXPECT_TRUE(parameter.set_value_from_text("250 parts"));
    EXPECT_EQ(parameter.value.f, 1.f);
}

TEST(ModulationText, TellsTheDepthAndWhereItLeads)
{
    using Text = Parameter::ModulationText;
    // The depth is in the units that apply_extended_range() yields, not a normalized one. amount
    // is the text to type back, slider the one beside the control, and range leads from the value
    // to where the modulation takes it, with the opposite end in front if it is bipolar.
    struct Case
    {
        int type;
        float value, depth;
        int options;
        const char *amount, *slider, *bipolar_slider, *range, *bipolar_range;
    };
    // Amounts of curved scales depend on the value. An octave up from 440 Hz is 440 Hz more,
    // though the bipolar range goes down by just 220. A time of 4 with a depth of 2 goes from 16
    // to 64 s, which is 48 s, but 6 lies past the end at 5, so the slider says Forever. From an
    // amplitude of 0.5 a depth of 0.5 leads up to 0 dB and down to silence.
    const Case cases[] = {
        {ct_percent, 0.5f, 0.25f, none, "25.00 %", "25.00 %", "+/- 25.00 %", "50.00 > 75.00 %",
         "25.00 < 50.00 > 75.00 %"},
        {ct_pitch_semitones, 1, -24, extended, "-24.00 semitones", "-24.00 semitones", "-/+ 24.00 semitones",
         "12.00 > -12.00 semitones", "36.00 < 12.00 > -12.00 semitones"},
        {ct_percent_unipolar_or_bipolar, 0.5f, -0.5f, extended, "50.00 %", "50.00 %", "+/- 50.00 %",
         "0.00 > 50.00 %", "-50.00 < 0.00 > 50.00 %"}, // a quarter of the range
        {ct_frequency_audible, 0, 12, none, "440.00 Hz", "+440.00 Hz", "+440.00 Hz", "440.00 > 880.00 Hz",
         "220.00 < 440.00 > 880.00 Hz"},
        {ct_envelope_time_forever, 4, 2, none, "48.000 s", "Forever", "Forever", "16.000 > 64.000 s",
         "4.000 < 16.000 > 64.000 s"},
        {ct_lfo_rate, 2, 0.5f, synced, "50.00 %", "50.00 %", "+/- 50.00 %", "1/8 note > 50.00 %",
         "-50.00 < 1/8 note > 50.00 %"},
        {ct_amplitude, 0.5f, 0.5f, none, "18.00 dB", "18.00 dB", "18.00 dB", "-18.00 dB > 0.00 dB",
         "-inf dB < -18.00 dB > 0.00 dB"},
        {ct_fm_ratio, 2, 1, none, "C : 1.00", "C : 1.00", "C : +/- 1.00", "C: 2.00 +/- 1.00",
         "C: 2.00 +/- 1.00"},
    };
    for (const Case& c : cases) {
        const Parameter parameter = make(c.type, c.value, c.options);
        EXPECT_EQ(parameter.get_modulation_display_text(c.depth, false, Text::amount), c.amount);
        EXPECT_EQ(parameter.get_modulation_display_text(c.depth, false, Text::slider), c.slider);
        EXPECT_EQ(parameter.get_modulation_display_text(c.depth, true, Text::slider), c.bipolar_slider);
        EXPECT_EQ(parameter.get_modulation_display_text(c.depth, false, Text::range), c.range);
        EXPECT_EQ(parameter.get_modulation_display_text(c.depth, true, Text::range), c.bipolar_range);
    }
}

// The amount that is shown can be typed, and is the depth that is heard.
TEST(ModulationText, TypedBack)
{
    // Static, because the parameter keeps a pointer to it. It answers that the parameter is not
    // bipolar.
    static constexpr struct final : ParameterDynamicBoolFunction
    {
        bool value(const Parameter&) const override { return false; }
    } unipolar{};
    int checked = 0;
    for (int type = 1; type < control_type_count; ++type) {
        // 8 is none of the option bits, so make() sets no flag for it; it just marks the round
        // that attaches the function above.
        for (int options : {int(none), int(extended), int(absolute), int(synced), 8}) {
            Parameter parameter = make(type, 0, options);
            if (options == 8) parameter.dynamic_bipolar = &unipolar; // shown from 0 on
            if (parameter.value_kind != ValueKind::floating || !parameter.can_set_value_from_text()) continue;
            // Leaves room on both sides: the depths lead to 0.75 and 0.25 of the range, short of
            // its ends.
            parameter.set_value_normalized(0.45f);
            for (float depth : {0.3f, -0.2f}) {
                // From a fraction of the range to the units of the value, and then through the
                // extended scale, which is the form the text expects. The way back ends at the
                // fraction again, so typed is compared with depth.
                const float plain = parameter.normalized_to_modulation_depth(depth);
                std::string text = parameter.get_modulation_display_text(
                    parameter.apply_extended_range(plain), false, Parameter::ModulationText::amount);
                if (depth < 0.f) std::ranges::replace(text, '.', ','); // as people type it, too
                bool valid = false;
                const float typed = parameter.text_to_modulation_depth(text, valid);
                EXPECT_TRUE(valid) << type << ": " << text;
                // The text is rounded, so the depth comes back within a hundredth of the range.
                EXPECT_NEAR(typed, depth, 0.01f) << "control type " << type << ": " << text;
                ++checked;
            }
        }
    }
    // Guards against a test that passes because nearly everything was skipped by the continue
    // above.
    EXPECT_GT(checked, 500);
}

TEST(ModulationText, ExtendedRatiosTellWhatIsHeard)
{
    Parameter ratio = make(ct_fm_ratio, 20, extended);
    ModulationDisplayInfo info;
    // 20 is a ratio of 1 + 4 * 31 / 16 = 8.75. A depth of 8 goes up to 28, which is 24.25 and thus
    // 15.50 more, and down to 12, which is 1 / 8.75. The depth itself passes through the ratio
    // scale and arrives as -16.5, so the text has to undo that before adding.
    const std::string text = ratio.get_modulation_display_text(ratio.apply_extended_range(8), true,
                                                               Parameter::ModulationText::range, &info);
    EXPECT_EQ(info.value, "C : 8.75");
    EXPECT_EQ(info.value_plus, make(ct_fm_ratio, 28, extended).get_display_text());
    EXPECT_EQ(info.value_minus, make(ct_fm_ratio, 12, extended).get_display_text());
    EXPECT_EQ(info.delta_plus, "+15.50");
    EXPECT_EQ(text, "C: 8.75 +/- 15.50");

    // No depth at all arrives as -32 after the extended scale, and must still read as 0.
    EXPECT_EQ(ratio.get_modulation_display_text(ratio.apply_extended_range(0), false,
                                                Parameter::ModulationText::amount),
              "C : 0.00");
}

TEST(ModulationText, QuantisedDepthsReadAsRoundNumbers)
{
    struct Case
    {
        int type;
        float value, depth;
        const char* text;
    };
    // Depths are fractions of the range. 12.3 / 130 stands for 12.3 semitones, which become 12 and
    // so read 440 Hz above A4. From an amplitude of 0.5 a depth of 0.3 leads to 0.8, which is 12.2
    // dB more and reads 12.
    for (const Case& c : {Case{ct_percent, 0.2f, 0.256f, "25.00 %"},
                          {ct_decibel, 0, 0.1f, "9.00 dB"},
                          {ct_frequency_audible, 0, 12.3f / 130.f, "440.00 Hz"},
                          {ct_envelope_time, 0, 0.05f, "0.600 s"},
                          {ct_amplitude, 0.5f, 0.3f, "12.00 dB"}})
    {
        const Parameter parameter = make(c.type, c.value);
        // Quantising works on the normalized depth with the present value in mind, so the value
        // has to be set before. The result is turned back into the units of the value for the
        // text.
        const float depth =
            parameter.normalized_to_modulation_depth(parameter.quantize_modulation_depth(c.depth));
        EXPECT_EQ(parameter.get_modulation_display_text(depth, false, Parameter::ModulationText::amount),
                  c.text);
    }
}
