// The depth of a modulation as text.

#include "common/base/numbers.h"
#include "common/parameters/control_type_info.h"
#include "common/parameters/parameter.h"

#include <algorithm>
#include <cmath>

// One request for text, passed whole to the function for the parameter's kind of display. The info
// always refers to a real object, so those functions fill it without asking whether the caller
// wanted it.
struct Parameter::Modulation
{
    float depth;
    bool bipolar;
    ModulationText text;
    ModulationDisplayInfo& info;
};

namespace
{
// What a bipolar source reaches below and any source above the value.
struct Reach
{
    // Below and above follow the source, not the numbers: with a negative depth, below is the
    // greater one.
    double below, value, above;
};

// Only the plus has to be added, since a negative number brings its own sign; zero gets none.
std::string signed_text(double number, int decimals)
{
    const std::string text = fixed_text(number, decimals);
    return number > 0. ? '+' + text : text;
}

// The first sign is the direction in which a rising source moves the value.
std::string sway(float depth)
{
    return depth < 0.f ? "-/+" : "+/-";
}

// Returns text such as "40.00 < 50.00 > 60.00 %", with the unit once at the end. In info only the
// value itself carries the unit. The minus fields are left alone for a source that isn't bipolar.
std::string range_text(const Reach& reach, int decimals, const std::string& unit, bool bipolar,
                       ModulationDisplayInfo& info)
{
    const std::string suffix = unit.empty() ? "" : " " + unit;
    info.value = fixed_text(reach.value, decimals) + suffix;
    info.value_plus = fixed_text(reach.above, decimals);
    info.delta_plus = signed_text(reach.above - reach.value, decimals);
    if (bipolar) {
        info.value_minus = fixed_text(reach.below, decimals);
        info.delta_minus = signed_text(reach.below - reach.value, decimals);
    }
    return (bipolar ? info.value_minus + " < " : "") + fixed_text(reach.value, decimals) + " > " +
           info.value_plus + suffix;
}
}

std::string Parameter::get_modulation_display_text(float depth, bool bipolar, ModulationText text,
                                                   ModulationDisplayInfo* info) const
{
    // Takes the details when the caller wants none. It has to outlive the calls below, which write
    // to it through a reference.
    ModulationDisplayInfo unused;
    // Clears what an earlier call left, as the minus fields are not written for every source and
    // the return below writes none at all.
    if (info) *info = {};
    if (value_kind != ValueKind::floating) return {};

    const Modulation modulation{depth, bipolar, text, info ? *info : unused};
    if (control_type == ct_fm_ratio)
        return absolute ? ratio_frequency_modulation(modulation) : ratio_modulation(modulation);
    if (display_kind == DisplayKind::exponential)
        return is_shown_synced() ? synced_modulation(modulation) : exponential_modulation(modulation);
    if (display_kind == DisplayKind::decibel) return loudness_modulation(modulation);
    return linear_modulation(modulation);
}

std::string Parameter::linear_modulation(const Modulation& modulation) const
{
    float depth = modulation.depth - extended(0.f);
    // A range of -1 to 1 shown as 0 to 1 is half as wide, so the depth halves too.
    if (is_shown_unipolar()) depth *= 0.5f;
    depth *= linear_factor();

    switch (modulation.text) {
    case ModulationText::amount:
        return with_unit(depth);
    case ModulationText::slider:
        // The sway already tells the sign, so the number after it goes without one.
        return modulation.bipolar ? sway(depth) + " " + with_unit(std::fabs(depth)) : with_unit(depth);
    case ModulationText::range:
        break;
    }
    // The value needs the shift as well as the halving. Unextended, 0.5 shows as 0.75, and a depth
    // of 0.5 counts as 0.25, which makes the reach 0.5 to 1 before the factor.
    const float plain = is_shown_unipolar() ? (value.f + 1.f) * 0.5f : value.f;
    const double shown = extended(plain) * linear_factor();
    return range_text({shown - depth, shown, shown + depth}, decimals(), unit(), modulation.bipolar,
                      modulation.info);
}

std::string Parameter::exponential_modulation(const Modulation& modulation) const
{
    const Range range = float_range();
    // Scales that take note names count in semitones, so their limit follows from the range; the
    // others bring a fixed one. A ceiling of 0 means no limit.
    const float ceiling = display.note_name_entry ? control::highest_modulated_frequency(range.max)
                                                  : display.modulation_ceiling;
    const auto shown = [&](float plain) {
        // The formula never comes down to 0, so the lowest setting and anything under it are set
        // to 0 here.
        if (plain <= range.min && display.zero_at_minimum) return 0.f;
        const float number = display.exp_a * std::exp2(display.exp_b * plain);
        return ceiling > 0.f ? std::min(number, ceiling) : number;
    };
    // The depth is added before the exponential, so equal depths are equal ratios, not equal
    // differences. On the 440 Hz scale, value 0 with depth 12 reaches from 220 to 880 Hz: 220 down
    // but 440 up. Amount and slider texts give the upward difference.
    const float below = value.f - modulation.depth, above = value.f + modulation.depth;
    const Reach reach{shown(below), shown(value.f), shown(above)};
    const float difference = float(reach.above - reach.value);

    switch (modulation.text) {
    case ModulationText::amount:
        return with_unit(difference);
    case ModulationText::slider:
        if (display.max_label && above > range.max) return display.max_label;
        return (difference > 0.f ? "+" : "") + with_unit(difference);
    case ModulationText::range:
        break;
    }
    ModulationDisplayInfo& info = modulation.info;
    // This fills the fields of info with numbers, so it has to run before the labels replace some
    // of them.
    const std::string text = range_text(reach, decimals(), unit(), modulation.bipolar, info);
    if (display.max_label) {
        if (value.f >= range.max) info.value = display.max_label;
        if (above >= range.max) info.value_plus = info.delta_plus = display.max_label;
        // Below passes the maximum when the depth is negative: value 5 with depth -1 puts it at 6.
        if (below >= range.max && modulation.bipolar) info.value_minus = info.delta_minus = display.max_label;
    }
    return text;
}

// How far a note length moves doesn't read as another note length,
// so the depth is told in percent of an octave.
std::string Parameter::synced_modulation(const Modulation& modulation) const
{
    // One unit of depth is an octave, so 0.25 gives "-25.00" and "25.00 %". The lower text has no
    // unit yet, because the range text names it only at its end.
    const std::string below = fixed_text(modulation.depth * -100.f, decimals(2));
    const std::string above = fixed_text(modulation.depth * 100.f, decimals(2)) + " %";
    switch (modulation.text) {
    case ModulationText::amount:
        return above;
    case ModulationText::slider:
        return modulation.bipolar ? "+/- " + above : above;
    case ModulationText::range:
        break;
    }
    ModulationDisplayInfo& info = modulation.info;
    // For a rate the multiplier is -1, so a value of 1 is passed on as -1.
    info.value = tempo_sync_notation(value.f * display.temposync_multiplier);
    info.value_plus = info.delta_plus = above;
    if (modulation.bipolar) info.value_minus = info.delta_minus = below + " %";
    return (modulation.bipolar ? below + " < " : "") + info.value + " > " + above;
}

// Adds the depth to the stored value and converts each end on its own, as decibels don't rise
// evenly with it. The steps up and down therefore differ in size.
std::string Parameter::loudness_modulation(const Modulation& modulation) const
{
    const Reach level{amplitude_to_db(value.f - modulation.depth), amplitude_to_db(value.f),
                      amplitude_to_db(value.f + modulation.depth)};
    if (modulation.text != ModulationText::range) return with_unit(float(level.above - level.value));

    const auto text = [&](double decibels) {
        // Levels of -192 dB and less read as silence. The differences below stay numbers even
        // then.
        return decibels <= -192.f ? "-inf dB" : with_unit(float(decibels));
    };
    ModulationDisplayInfo& info = modulation.info;
    info.value = text(level.value);
    info.value_plus = text(level.above);
    info.delta_plus = signed_text(level.above - level.value, decimals()) + " dB";
    if (modulation.bipolar) {
        info.value_minus = text(level.below);
        info.delta_minus = signed_text(level.below - level.value, decimals()) + " dB";
    }
    return (modulation.bipolar ? info.value_minus + " < " : "") + info.value + " > " + info.value_plus;
}

std::string Parameter::ratio_modulation(const Modulation& modulation) const
{
    const float plain = unextended(modulation.depth);
    // Over the 16 steps from the middle to an end, an extended ratio covers 31, so a plain depth
    // of 8 is told as 15.5.
    const float depth = extend_range ? plain * control::ratios_per_step : plain;
    const std::string amount = fixed_text(std::fabs(depth), decimals());

    switch (modulation.text) {
    case ModulationText::amount:
        return "C : " + fixed_text(depth, decimals());
    case ModulationText::slider:
        return "C : " + (modulation.bipolar ? sway(depth) + " " + amount : fixed_text(depth, decimals()));
    case ModulationText::range:
        break;
    }
    // The ends are added up in the units of the stored value, with plain and not with depth;
    // ratio_text then does the conversion for an extended ratio.
    const auto end = [&](float end) { return extend_range ? ratio_text(end) : fixed_text(end, decimals()); };
    ModulationDisplayInfo& info = modulation.info;
    info.value = ratio_text(value.f);
    info.value_plus = end(value.f + plain);
    info.delta_plus = signed_text(depth, decimals());
    if (modulation.bipolar) {
        info.value_minus = end(value.f - plain);
        info.delta_minus = signed_text(-depth, decimals());
    }
    return "C: " + ratio_number(value.f) + " " + sway(depth) + " " + amount;
}

std::string Parameter::ratio_frequency_modulation(const Modulation& modulation) const
{
    const float plain = unextended(modulation.depth);
    // Steps of the ratio are steps in pitch here, so each end is converted after the depth is
    // added. Value 16 with a plain depth of 16 reaches from about 8.18 through 440 to about 23680
    // Hz.
    const Reach reach{control::ratio_to_hertz(value.f - plain), control::ratio_to_hertz(value.f),
                      control::ratio_to_hertz(value.f + plain)};
    if (modulation.text != ModulationText::range)
        return fixed_text(reach.above - reach.value, decimals()) + " Hz";
    return range_text(reach, decimals(), "Hz", modulation.bipolar, modulation.info);
}
