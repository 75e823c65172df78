/*
 * Sets up a parameter from its identity and control type, and converts its value between the plain
 * word, the host's 0 to 1 position and the extended range. assign stores the identity and lets
 * set_type copy range, kind and display format from the type table; later conversions switch on
 * that kind. Questions about abilities go back to the table through the current control type, so
 * another set_type changes their answers too. Data and functions that other code attaches must
 * come after set_type, which clears them.
 */
#include "common/parameters/parameter.h"

#include "common/parameters/control_type_info.h"
#include "common/parameters/integer_range.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>

namespace
{
// Doubles as a marker: set_type writes it for a number that is no type, and get_full_name compares
// against it to fall back on first_label.
constexpr char no_label[] = "-";

bool can(const Parameter& parameter, unsigned ability)
{
    return control::type_info(parameter.control_type).abilities & ability;
}

// Relies on the band frequency types being numbered in one unbroken run from low to high.
bool is_band_frequency(int control_type)
{
    return control_type >= ct_frequency_low_band && control_type <= ct_frequency_high_band;
}

// Where a parameter belongs, in front of its label: "Osc 1", "LFO 3", "FX A1".
std::string group_label(ControlGroup group, int entry)
{
    static const char* const slots[] = {"FX A1", "FX A2", "FX B1", "FX B2",
                                        "FX S1", "FX S2", "FX M1", "FX M2"};
    // LFO entries are numbers of modulation sources, not counts from 0: entry 17 reads "LFO 1", 22
    // "LFO 6" and 23 "Scene LFO 1".
    constexpr int first_lfo = 17, first_scene_lfo = 23; // modulation sources

    switch (group) {
    case ControlGroup::oscillator:
        return "Osc " + std::to_string(entry + 1);
    case ControlGroup::filter:
        return "Filter " + std::to_string(entry + 1);
    case ControlGroup::envelope:
        return entry == 0 ? "Amp EG" : "Filter EG";
    case ControlGroup::lfo:
        return entry < first_scene_lfo ? "LFO " + std::to_string(entry - first_lfo + 1)
                                       : "Scene LFO " + std::to_string(entry - first_scene_lfo + 1);
    case ControlGroup::effect:
        // Effect entries index the table directly, so its order must follow theirs. Entry 2 is "FX
        // B1" here, and "fx3_" in make_storage_name.
        return entry >= 0 && entry < 8 ? slots[entry] : "FXERR";
    default:
        return {};
    }
}

// The key of patch files: "a_filter1_cutoff", "fx3_p5", "volume".
std::string make_storage_name(const ParameterIdentity& identity)
{
    const auto numbered = [&](const char* group) {
        return group + std::to_string(identity.group_entry + 1) + "_";
    };
    std::string prefix = identity.scene == 1 ? "a_" : identity.scene == 2 ? "b_" : "";
    switch (identity.group) {
    case ControlGroup::oscillator:
        prefix += numbered("osc");
        break;
    case ControlGroup::filter:
        prefix += numbered("filter");
        break;
    case ControlGroup::envelope:
        prefix += numbered("env");
        break;
    case ControlGroup::effect:
        prefix += numbered("fx");
        break;
    // The other groups, LFOs among them, add no number, so the name itself must tell their entries
    // apart. A changed prefix here changes the keys under which values are stored.
    default:
        break;
    }
    return prefix + identity.name;
}
}

// Half the amplitude is 18 less: 1 gives 0, 0.5 gives -18. Zero, negative input and NaN fail the
// comparison and give the floor of -192, so the logarithm never sees them.
float amplitude_to_db(float amplitude)
{
    return amplitude > 0.f ? std::clamp(18.f * std::log2(amplitude), -192.f, 96.f) : -192.f;
}

// ---- Set-up

void Parameter::assign(const ParameterIdentity& identity)
{
    id = identity.id;
    scene_index = identity.scene_index;
    name = identity.name;
    storage_name = make_storage_name(identity);
    ui_identifier = identity.ui_identifier;
    pos_x = identity.pos_x;
    pos_y = identity.pos_y;
    scene = identity.scene;
    per_voice = scene != 0;
    control_group = identity.group;
    control_group_entry = identity.group_entry;
    control_style = identity.control_style;
    modulatable = identity.modulatable;
    storage = nullptr;
    midictrl = -1;
    reset_option_flags();
    // Must follow reset_option_flags, which sets this switch to true whatever the identity says.
    deactivated = identity.deactivated;

    first_label = identity.label;
    // Comes before set_type, which may replace the label with "-"; the other way round, a
    // parameter without a type would keep its own label. first_label holds the original text in
    // either case.
    set_label(identity.label);
    set_type(identity.control_type);
    // Only floats start from their default here. An integer keeps the word that it had, and
    // snap_value then clamps it into the new range.
    if (value_kind == ValueKind::floating) value = default_value;
    snap_value(false);
}

// Leaves value and the option switches alone, so after a change of type the word may lie outside
// the new range, or belong to another kind, until the caller sets or snaps it.
void Parameter::set_type(int type)
{
    const control::TypeInfo& info = control::type_info(type);

    control_type = type;
    pos_y_offset = 0;
    move_rate = info.scale.move_rate;
    user_data = nullptr;
    dynamic_name = nullptr;
    dynamic_deactivation = nullptr;
    dynamic_bipolar = nullptr;

    value_kind = info.kind;
    if (!control::is_type(type)) {
        set_label(no_label);
        // The full integer range stands for "no range": has_range recognises it by its maximum.
        min_value.i = std::numeric_limits<std::int32_t>::min();
        max_value.i = std::numeric_limits<std::int32_t>::max();
        default_value.i = 0;
    }
    else if (value_kind == ValueKind::floating) {
        min_value.f = info.min;
        max_value.f = info.max;
        default_value.f = info.initial;
    }
    else {
        min_value.i = int(info.min);
        max_value.i = int(info.max);
        default_value.i = int(info.initial);
    }

    display_kind = info.scale.kind;
    display = info.scale.format;
}

// The control type decides which class of data is accepted, so set_type has to run first. Null,
// data of another class, or a type not listed here leaves user_data null rather than keeping the
// former pointer.
void Parameter::set_user_data(ParamUserData* data)
{
    bool fits = false;
    switch (control_type) {
    case ct_filter_type:
    case ct_remapped_choice:
    case ct_alias_wave_type:
        fits = dynamic_cast<ParameterDiscreteIndexRemapper*>(data);
        break;
    case ct_counted_set_position:
        fits = dynamic_cast<CountedSetUserData*>(data);
        break;
    case ct_formatted_float:
    case ct_formatted_float_bipolar:
    case ct_formatted_int:
        fits = dynamic_cast<ParameterExternalFormatter*>(data);
        break;
    default:
        std::puts("Setting userdata on a non-supporting param ignored");
    }
    user_data = fits ? data : nullptr;
}

void Parameter::reset_option_flags()
{
    temposync = extend_range = absolute = false;
    deactivated = true;
    porta_const_rate = porta_gliss = porta_retrigger = false;
    porta_curve = 0;
}

// Stores the switches as given. The value and the range fields stay as they are until snap_value
// or apply_extended_range runs.
void Parameter::set_switches(const ParameterSwitches& switches)
{
    temposync = switches.temposync;
    extend_range = switches.extend_range;
    absolute = switches.absolute;
    deactivated = switches.deactivated;
}

// ---- Names

const char* Parameter::label_text() const
{
    const auto* function = dynamic_name;
    const char* const own = label;
    return function && supports_dynamic_name() ? function->name(*this) : own;
}

std::string Parameter::get_full_name() const
{
    const std::string text = get_label();
    // Without a type and with "-" as its label, a parameter goes by first_label. A label set after
    // set_type counts as a name again, even when there is still no type.
    const bool has_name = control_type || text != no_label;
    return create_full_name(has_name ? text : first_label, control_group, control_group_entry);
}

std::string Parameter::create_full_name(const std::string& label, ControlGroup group, int entry,
                                        const char* group_text)
{
    // Only LFOs can be renamed by group_text; for other groups, and for null or empty text, the
    // usual group label stands. Groups without one yield the bare label.
    const bool renamed = group == ControlGroup::lfo && group_text && *group_text;
    const std::string prefix = renamed ? group_text : group_label(group, entry);
    return prefix.empty() ? label : prefix + " " + label;
}

// ---- Normalised values

Parameter::Range Parameter::float_range() const
{
    if (!is_band_frequency(control_type)) return {min_value.f, max_value.f};
    // Extended, each band reaches over all three.
    const auto& lowest = control::type_info(extend_range ? ct_frequency_low_band : control_type);
    const auto& highest = control::type_info(extend_range ? ct_frequency_high_band : control_type);
    return {lowest.min, highest.max};
}

// value_kind picks the union member to read, so the word must have been written under the same
// kind.
float Parameter::normalized(ParameterValue word) const
{
    switch (value_kind) {
    case ValueKind::integer:
        return IntegerRange{min_value.i, max_value.i}.normalized(word.i);
    case ValueKind::boolean:
        return is_on(word) ? 1.f : 0.f;
    case ValueKind::floating:
        return value_to_normalized(word.f);
    }
    return 0.f;
}

ParameterValue Parameter::value_at(float position) const
{
    ParameterValue word{};
    switch (value_kind) {
    case ValueKind::integer:
        word.i = IntegerRange{min_value.i, max_value.i}.at(position);
        break;
    case ValueKind::boolean:
        // Writes the whole word as 0 or 1, leaving no stray upper bytes. Exactly 0.5 is off.
        word.i = position > 0.5f;
        break;
    case ValueKind::floating:
        word.f = normalized_to_value(position);
        break;
    }
    return word;
}

// A parameter without a type still counts as ranged once its maximum has been lowered from the
// integer limit that set_type gave it.
bool Parameter::has_range() const
{
    return control_type != ct_none || max_value.i != std::numeric_limits<std::int32_t>::max();
}

float Parameter::get_value_normalized() const
{
    return has_range() ? normalized(value) : 0.f;
}
float Parameter::get_default_value_normalized() const
{
    return has_range() ? normalized(default_value) : 0.f;
}

float Parameter::value_to_normalized(float plain) const
{
    switch (value_kind) {
    case ValueKind::integer:
        // Goes straight along the range, without IntegerRange: in 0 to 4, plain 1 gives 0.25. The
        // span is taken in double because the full integer range would overflow an int.
        return float((double(plain) - min_value.i) / (double(max_value.i) - min_value.i));
    case ValueKind::boolean:
        return plain > 0.5f ? 1.f : 0.f;
    case ValueKind::floating: {
        const Range range = float_range();
        return (plain - range.min) / (range.max - range.min);
    }
    }
    return 0.f;
}

float Parameter::normalized_to_value(float position) const
{
    switch (value_kind) {
    case ValueKind::integer:
        return float(min_value.i + (double(max_value.i) - min_value.i) * position);
    case ValueKind::boolean:
        return position > 0.5f ? 1.f : 0.f;
    case ValueKind::floating: {
        const Range range = float_range();
        return range.min + (range.max - range.min) * position;
    }
    }
    return 0.f;
}

void Parameter::set_value_normalized(float position, bool snap)
{
    if (!has_range()) return; // a host writes back the 0 that it read, and the word may mean something later
    // value_at doesn't clamp floats, so snap_value has to follow even when snap is false. In a
    // range of 0 to 10 without tempo sync, position 1.2 becomes 12 and is then cut to 10.
    value = value_at(position);
    snap_value(snap);
}

float Parameter::modulation_depth_to_normalized(float depth) const
{
    if (value_kind != ValueKind::floating || !control_type) return 0.f;
    const Range range = float_range();
    return std::clamp(depth / (range.max - range.min), -1.f, 1.f);
}

// Undoes modulation_depth_to_normalized but doesn't clamp: 0.25 in -5 to 5 gives 2.5, and 2 gives
// 20.
float Parameter::normalized_to_modulation_depth(float depth) const
{
    if (value_kind != ValueKind::floating || !control_type) return 0.f;
    const Range range = float_range();
    return (range.max - range.min) * depth;
}

// ---- Extended range

float Parameter::extended(float plain) const
{
    if (!extend_range || !can_extend_range()) return plain;
    switch (control_type) {
    case ct_fm_ratio: { // 0 to 32 becomes 1/32 to 32; what lies below 1 is told as its negative inverse
        const float steps = (plain - 16.f) * control::ratios_per_step;
        // Results skip the gap between -1 and 1. The centre, 16, gives -1, the inverse of ratio 1,
        // and anything just above it gives slightly more than 1, so the ratio itself runs on
        // without a jump.
        return plain > 16.f ? steps + 1.f : steps - 1.f;
    }
    case ct_percent_unipolar_or_bipolar:
        // 0 to 1 becomes -1 to 1: 0.75 gives 0.5, and 0.25 gives -0.5.
        return 2.f * plain - 1.f;
    default:
        return plain * display.extend_factor;
    }
}

float Parameter::unextended(float shown) const
{
    if (!extend_range || !can_extend_range()) return shown;
    switch (control_type) {
    case ct_fm_ratio:
        // Both 1 and -1 lead back to the centre, 16, as both mean ratio 1.
        return 16.f + (shown > 0.f ? shown - 1.f : shown + 1.f) / control::ratios_per_step;
    case ct_percent_unipolar_or_bipolar:
        return (shown + 1.f) * 0.5f;
    default:
        return shown / display.extend_factor;
    }
}

// Not a pure conversion: for band frequencies it first brings min_value and max_value in line with
// extend_range. Code that reads those fields directly sees the old limits until this has run after
// a switch.
float Parameter::apply_extended_range(float plain)
{
    if (is_band_frequency(control_type)) {
        const Range range = float_range();
        if (min_value.f != range.min) min_value.f = range.min;
        if (max_value.f != range.max) max_value.f = range.max;
    }
    return extended(plain);
}

// ---- Abilities

bool Parameter::can_temposync() const
{
    return can(*this, control::syncs);
}
bool Parameter::can_extend_range() const
{
    return can(*this, control::extends);
}
bool Parameter::can_be_absolute() const
{
    return can(*this, control::absolutes);
}
bool Parameter::can_deactivate() const
{
    return can(*this, control::switches_off);
}
bool Parameter::can_set_value_from_text() const
{
    return can(*this, control::typed);
}
bool Parameter::can_be_constant_rate() const
{
    return can(*this, control::constant_rate);
}
bool Parameter::has_deform_type() const
{
    return can(*this, control::deforms);
}
bool Parameter::is_discrete_menu() const
{
    return can(*this, control::menu);
}
bool Parameter::change_redraws_frame() const
{
    return can(*this, control::redraws);
}
bool Parameter::supports_dynamic_name() const
{
    return can(*this, control::renames);
}

// An attached function overrides everything else. Two types then depend on their switches, and an
// FM ratio that is both extended and absolute is not bipolar; the table answers for the rest.
bool Parameter::is_bipolar() const
{
    if (const auto* function = dynamic_bipolar) return function->value(*this);
    if (control_type == ct_fm_ratio) return extend_range && !absolute;
    if (control_type == ct_percent_unipolar_or_bipolar) return extend_range;
    return can(*this, control::bipolar);
}

bool Parameter::is_deactivated() const
{
    const auto* function = dynamic_deactivation;
    // The switch starts out true in reset_option_flags, so without the test of can_deactivate,
    // types that have no such switch would read as deactivated.
    return function ? function->value(*this) : can_deactivate() && deactivated;
}

// Null has two sources: no function is attached, or the attached one names no driver. Callers must
// expect it even when is_deactivated is decided by a function.
Parameter* Parameter::get_deactivation_driver() const
{
    const auto* function = dynamic_deactivation;
    return function ? function->driver(*this) : nullptr;
}
