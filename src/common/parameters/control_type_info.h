#pragma once

#include "common/parameters/control_types.h"
#include "common/parameters/parameter.h"

namespace control
{
// What parameters of a control type can do.
enum Ability : unsigned
{
    none = 0,
    syncs = 1 << 0, // to the tempo
    extends = 1 << 1,
    absolutes = 1 << 2,
    switches_off = 1 << 3,
    typed = 1 << 4, // takes typed text
    constant_rate = 1 << 5,
    deforms = 1 << 6,
    bipolar = 1 << 7,
    menu = 1 << 8,
    redraws = 1 << 9, // the panel changes with the value
    renames = 1 << 10,
};

// The steps that a value keeps to while the user holds the snap key.
enum class Steps
{
    whole,
    whole_below,
    tenths,
    hundredths,
    semitones, // free when extended
    hertz,
    semitones_or_hertz,
    cents_or_hertz,
    fm_ratio,
    loudness, // whole decibels
    time,     // tenths of a second, or whole note lengths
    fine_time,
    rate,
    members, // of a counted set
    bits,
};

// How values of a type are shown and stepped.
struct Scale
{
    DisplayKind kind = DisplayKind::custom;
    Steps steps = Steps::whole;
    ParamDisplayFormat format = {};
    float move_rate = 1.f;

    constexpr Scale extended(float factor) const
    {
        Scale scale = *this;
        scale.format.extend_factor = factor;
        return scale;
    }
    constexpr Scale moving(float rate) const
    {
        Scale scale = *this;
        scale.move_rate = rate;
        return scale;
    }
    constexpr Scale stepping(Steps other) const
    {
        Scale scale = *this;
        scale.steps = other;
        return scale;
    }
};

struct TypeInfo
{
    ValueKind kind = ValueKind::integer;
    float min = 0.f, max = 0.f, initial = 0.f;
    Scale scale;
    unsigned abilities = none;
};

const TypeInfo& type_info(int type); // an empty one for a number that is no type
inline bool is_type(int number)
{
    return number > ct_none && number < control_type_count;
}

// Modulation readouts of frequencies end an octave above their range.
float highest_modulated_frequency(float max);

// An FM ratio that is extended reaches 1/32 to 32 over its range of 0 to 32.
inline constexpr float ratios_per_step = 31.f / 16.f;

// An FM ratio with the absolute option on counts semitones instead, 69 on each side of 440 Hz.
inline constexpr float semitones_per_ratio = 69.f / 16.f;
float ratio_to_hertz(float ratio);
float hertz_to_ratio(float hertz);
}
