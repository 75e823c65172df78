/*
 * Turns a control's value into text and typed text back into a value, both by the control's law.
 * parse() undoes the steps of text() in reverse order, so a change to one needs its counterpart in
 * the other. What parse() can't place between 0 and 1 it refuses.
 */
#include "common/effects/collection/controls.h"

#include "common/base/numbers.h"

#include <algorithm>
#include <cmath>

constexpr float silent_gain = 0.00001f;

static bool equals_ignoring_case(std::string_view a, std::string_view b)
{
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; };
    return std::ranges::equal(a, b, {}, lower, lower);
}

std::string Control::text(float value, int decimals) const
{
    const double reach = double(law.high) - law.low;
    if (law.kind == Law::choice)
        return law
            .choices[std::size_t(std::clamp(choice_of(value, int(law.choices.size())), 0, last_choice()))];

    if (law.kind == Law::decibels) {
        const float gain = std::min(float(law.low + reach * value), law.most_shown);
        // At -100 dB and below, which also keeps 0 away from the logarithm.
        if (gain <= silent_gain) return std::string("-inf") + law.unit;
        return fixed_text(float(20. * std::log10(gain)), decimals) + law.unit;
    }

    const double shown = law.low + reach * std::pow(value, law.power);
    return fixed_text(float(shown), law.is_whole ? 0 : decimals) + law.unit;
}

std::optional<float> Control::parse(std::string_view typed) const
{
    if (!law.is_typed) return {};
    if (law.kind == Law::choice) {
        for (std::size_t i = 0; i < law.choices.size(); ++i)
            if (equals_ignoring_case(typed, law.choices[i]))
                return value_of_choice(int(i), int(law.choices.size()));
        return {};
    }

    const bool is_silence = law.kind == Law::decibels && typed.starts_with("-inf");
    const std::optional<double> number = is_silence ? 0. : read_float(typed);
    if (!number || !std::isfinite(*number)) return {};

    double shown = *number;
    if (law.kind == Law::decibels && !is_silence) shown = std::pow(10., shown / 20.);
    double share = (shown - law.low) / (double(law.high) - law.low);
    if (law.power % 2 == 0) share = std::max(share, 0.); // a little below the range means its end
    // pow() of a negative number with a broken exponent is not a number, so the sign is set aside.
    // With power 2 from 0 to 100, "25" gives 0.25 and then 0.5.
    if (law.power != 1) share = std::copysign(std::pow(std::abs(share), 1. / law.power), share);

    // Rounding to float comes first, so that a tiny excess over 1 still counts as 1.
    const float value = float(share);
    if (!(value >= 0.f && value <= 1.f)) return {};
    return value;
}
