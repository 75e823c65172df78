#include "common/parameters/control_type_info.h"
#include "common/parameters/parameter.h"

#include <algorithm>
#include <cmath>

namespace
{
float to_nearest(float value, float steps)
{
    return std::round(value * steps) / steps;
}

// A value that lies on a step already stays there, though its product falls a trifle short.
float to_step_below(float value, float steps)
{
    return std::floor(value * steps + 0.001f) / steps;
}

float to_whole(float value)
{
    return std::floor(value + 0.5f);
}

// Octaves of time: a plain, a dotted or a triplet length. One that comes back from the host a trifle short of
// a plain length is still that length.
float to_note_length(float value)
{
    const float whole = std::floor(value + 0.001f);
    const float length = std::exp2(value - whole);
    if (length > 1.41f) return whole + std::log2(1.5f);
    if (length > 1.167f) return whole + std::log2(4.f / 3.f);
    return whole;
}
}

float Parameter::to_step(float plain) const
{
    using control::Steps;
    const bool is_extended = extend_range && can_extend_range();
    const bool is_absolute = absolute && can_be_absolute();

    switch (control::type_info(control_type).scale.steps) {
    case Steps::whole:
        return to_whole(plain);
    case Steps::whole_below:
        return to_step_below(plain, 1);
    case Steps::tenths:
        return to_step_below(plain, 10);
    case Steps::hundredths:
        return to_step_below(plain, 100);
    case Steps::semitones:
        return is_extended ? plain : to_whole(plain);
    case Steps::hertz:
        return is_extended ? to_step_below(plain, 100) : to_whole(plain);
    case Steps::semitones_or_hertz:
        return is_absolute ? to_step_below(plain, is_extended ? 120 : 12) : to_whole(plain);
    case Steps::cents_or_hertz:
        return to_step_below(plain, is_absolute ? is_extended ? 192 : 16 : is_extended ? 120 : 100);
    case Steps::fm_ratio:
        if (is_absolute) return to_nearest(plain, 69.f / 16.f); // semitones
        return is_extended ? to_nearest(plain - 16.f, 31.f / 16.f) + 16.f : to_whole(plain);
    case Steps::loudness:
        return plain == 0.f ? 0.f : std::min(std::exp2(std::round(amplitude_to_db(plain)) / 18.f), 2.f);
    case Steps::time:
        return temposync ? to_whole(plain) : std::log2(to_nearest(std::exp2(plain), 10));
    case Steps::fine_time:
        return std::log2(to_nearest(std::exp2(plain), 100));
    case Steps::rate:
        return temposync ? to_whole(plain) : std::log2(to_nearest(std::exp2(plain), plain < 0.f ? 10 : 1));
    case Steps::members: {
        const auto* set = dynamic_cast<const CountedSetUserData*>(user_data);
        const int count = set ? set->count() : 0;
        return count < 1 ? plain : to_step_below(plain, float(count));
    }
    case Steps::bits:
        return to_step_below(plain, 255);
    }
    return plain;
}

void Parameter::snap_value(bool snap)
{
    if (control_type == ct_band_count) value.i -= value.i % 4;

    if (value_kind == ValueKind::integer) {
        value.i = std::clamp(value.i, min_value.i, max_value.i);
    }
    else if (value_kind == ValueKind::floating) {
        if (temposync) value.f = to_note_length(value.f);
        if (snap) value.f = to_step(value.f);
        // In this order what is no number becomes the minimum.
        const Range range = float_range();
        value.f = std::min(range.max, std::max(range.min, value.f));
    }
}
