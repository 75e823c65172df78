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

// One of several things. Players find it by multiplying and cutting: the product must not fall short of it.
float to_member(float value, float count)
{
    const float member = std::floor(value * count + 0.001f);
    const float place = member / count;
    return place * count < member ? std::nextafter(place, 2.f) : place;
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
        if (is_absolute) return to_nearest(plain, control::semitones_per_ratio);
        return is_extended ? to_nearest(plain - 16.f, control::ratios_per_step) + 16.f : to_whole(plain);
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
        return count < 1 ? plain : to_member(plain, float(count));
    }
    case Steps::bits:
        return to_member(plain, 255);
    }
    return plain;
}

void Parameter::snap_value(bool snap)
{
    if (control_type == ct_band_count) value.i -= value.i % 4;

    if (value_kind == ValueKind::integer) {
        value.i = std::clamp<int>(value.i, min_value.i, max_value.i);
    }
    else if (value_kind == ValueKind::floating) {
        if (temposync) value.f = to_note_length(value.f);
        if (snap) value.f = to_step(value.f);
        // In this order what is no number becomes the minimum.
        const Range range = float_range();
        value.f = std::min(range.max, std::max<float>(range.min, value.f));
    }
}

// The normalised depth that reads as a round number beside the current value.
float Parameter::quantize_modulation_depth(float depth) const
{
    const Range range = float_range();
    const float span = range.max - range.min;
    if (temposync) return std::trunc(span * depth * 10.f) / 10.f / span;

    switch (display_kind) {
    case DisplayKind::custom:
        return std::round(depth * 100.f) / 100.f;
    case DisplayKind::linear:
    case DisplayKind::external: {
        const float steps =
            span * linear_factor() * (can_extend_range() && extend_range ? display.extend_factor : 1.f);
        return std::trunc(steps * depth) / steps;
    }
    case DisplayKind::decibel: {
        const float amplitude = value.f / range.max;
        const float from = amplitude_to_db(amplitude), to = amplitude_to_db(amplitude + depth);
        return std::exp2((std::floor(to - from) + from) / 18.f) - amplitude;
    }
    case DisplayKind::exponential:
        break;
    }
    if (display.note_name_entry) return std::floor(span * depth) / span; // semitones

    // Steps of a twentieth of the value, rounded up to its leading digits.
    const float from = display.exp_a * std::exp2(display.exp_b * value.f);
    const float to = display.exp_a * std::exp2(display.exp_b * (span * depth + value.f));
    const float digits = from < 1.f ? 100.f : from < 10.f ? 10.f : from > 100.f ? 0.1f : 1.f;
    const float step = std::ceil(from * 0.05f * digits) / digits;
    const float target = std::round((to - from) / step) * step + from;
    if (target <= 0.f) return -1.f;
    return std::clamp((std::log2(target / display.exp_a) / display.exp_b - value.f) / span, -1.f, 1.f);
}
