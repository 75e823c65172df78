/*
 * Builds, at compile time, one constant table with a row for each control type: its kind, range,
 * default, scale and abilities. The scales come first, so that they exist by name when the rows of
 * control_type_list.h expand. Readers reach the rows through type_info, and the functions after it
 * turn pitches and FM ratios into hertz for display and text entry.
 */
#include "common/parameters/control_type_info.h"

#include "common/parameters/filter_types.h"

#include <cmath>

namespace control
{
namespace
{
constexpr auto integer = ValueKind::integer;
constexpr auto boolean = ValueKind::boolean;
constexpr auto floating = ValueKind::floating;

constexpr float twelfth = 1.f / 12.f;
constexpr float log2_of_100 = 6.643856f;

// ---- The scales of the table
constexpr Scale linear(const char* unit, float factor = 1.f, Steps steps = Steps::whole)
{
    return {DisplayKind::linear, steps, {.unit = unit, .scale = factor}};
}

constexpr Scale in(const char* unit)
{
    return linear(unit);
}

constexpr Scale percent_between(const char* lowest, const char* middle, const char* highest)
{
    Scale scale = linear("%", 100, Steps::hundredths);
    scale.format.min_label = lowest;
    scale.format.default_label = middle;
    scale.format.max_label = highest;
    return scale;
}

// Works on a copy, so that cents and semitones themselves keep no hertz and no extend factor.
constexpr Scale with_hertz(Scale scale, float factor, Steps steps)
{
    scale.steps = steps;
    scale.format.absolute_unit = "Hz";
    scale.format.absolute_factor = factor;
    return scale.extended(12);
}

// One unit of the value is a semitone: with 440 at zero, 12 shows as 880 Hz and -12 as 220 Hz.
constexpr Scale pitch_in_hertz(float at_zero)
{
    return {DisplayKind::exponential,
            Steps::whole,
            {.unit = "Hz", .exp_a = at_zero, .exp_b = twelfth, .note_name_entry = true}};
}

// Values from 0 to 1 span a factor of 100: with a shortest of 10, they run from 10 to 1000 ms.
constexpr Scale milliseconds(float shortest)
{
    return {DisplayKind::exponential, Steps::whole, {.unit = "ms", .exp_a = shortest, .exp_b = log2_of_100}};
}

constexpr Scale plain;
constexpr Scale ratio = plain.stepping(Steps::fm_ratio);
constexpr Scale percent = linear("%", 100, Steps::hundredths);
constexpr Scale left_to_right = percent_between("-100.00 % (Left)", "0.00 % (Stereo)", "100.00 % (Right)");
constexpr Scale string_1_to_2 =
    percent_between("-100.00 % (String 1)", "0.00 % (Strings 1+2)", "100.00 % (String 2)");
constexpr Scale percent_by_polarity{
    DisplayKind::linear, Steps::hundredths, {.unit = "%", .scale = 100, .unipolar_view = true}};
constexpr Scale cents = linear("cents", 100, Steps::hundredths);
constexpr Scale cents_or_hertz = with_hertz(cents, 0.16f, Steps::cents_or_hertz);
constexpr Scale semitones{DisplayKind::linear, Steps::semitones, {.unit_is_semitones = true}};
constexpr Scale semitones_or_hertz = with_hertz(semitones, 10, Steps::semitones_or_hertz);
constexpr Scale octaves = linear("octaves", 1, Steps::tenths);
constexpr Scale hertz = linear("Hz", 1, Steps::hertz);
constexpr Scale decibels = linear("dB", 1, Steps::whole_below);
constexpr Scale loudness{DisplayKind::decibel, Steps::loudness, {.unit = "dB"}};
constexpr Scale frequency = pitch_in_hertz(440);
constexpr Scale note_frequency = pitch_in_hertz(8.175798f);
constexpr Scale external{DisplayKind::external, Steps::hundredths, {.decimals = 3}};
constexpr Scale time{
    DisplayKind::exponential, Steps::time, {.unit = "s", .decimals = 3, .zero_at_minimum = true}};
constexpr Scale fine_time = time.stepping(Steps::fine_time);
constexpr Scale time_or_forever{
    DisplayKind::exponential,
    Steps::time,
    {.unit = "s", .decimals = 3, .max_label = "Forever", .zero_at_minimum = true}};
// The multiplier of -1 turns the exponent round for note lengths, since doubling a rate halves its
// length.
constexpr Scale rate{DisplayKind::exponential,
                     Steps::rate,
                     {.unit = "Hz", .decimals = 3, .temposync_multiplier = -1, .modulation_ceiling = 4096},
                     0.33f};

// The number of a type isn't used here, so its place in the list has to match it. The empty row in
// front takes number 0.
constexpr TypeInfo types[] = {
    {},
#define CONTROL_TYPE(number, name, kind, min, max, initial, scale, abilities)                                \
    {kind, min, max, initial, scale, abilities},
#include "common/parameters/control_type_list.h"
#undef CONTROL_TYPE
};
static_assert(std::size(types) == control_type_count);
// Keeps the range in step with the filter enum: 33 types need a maximum of 32.
static_assert(types[ct_filter_type].max == filter_type_count - 1, "control_type_list.h has the range");
}

const TypeInfo& type_info(int type)
{
    return types[is_type(type) ? type : 0];
}

// Takes max in semitones from 440 Hz: a max of 60 is 14080 Hz, so the result is 28160.
float highest_modulated_frequency(float max)
{
    return 880.f * std::exp2(max / 12.f);
}

// Ratio 16 is the centre at 440 Hz; 0 gives about 8.18 Hz and 32 about 23680 Hz.
float ratio_to_hertz(float ratio)
{
    return 440.f * std::exp2((ratio - 16.f) * semitones_per_ratio / 12.f);
}
// The inverse of ratio_to_hertz. It needs a frequency above 0 for the logarithm, and doesn't limit
// the result to 0 to 32.
float hertz_to_ratio(float hertz)
{
    return 12.f * std::log2(hertz / 440.f) / semitones_per_ratio + 16.f;
}
}
