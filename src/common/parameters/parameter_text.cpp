// The value of a parameter as text.

#include "common/base/numbers.h"
#include "common/parameters/control_type_info.h"
#include "common/parameters/filter_types.h"
#include "common/parameters/parameter.h"
#include "common/parameters/value_names.h"

#include <cmath>

namespace
{
// Digits after the point that decimals() gives in place of the caller's usual count while the
// storage asks for high precision.
constexpr int high_precision = 6;
}

// ---- What readouts have in common

int Parameter::decimals(int usual) const
{
    return storage && storage->high_precision_readouts() ? high_precision : usual;
}

int Parameter::octave_offset() const
{
    // typed_text.cpp adds the same offset to a typed octave, so names are read back as they are
    // shown. With 1, the value without a storage, c4 is 0 + 12 * (4 + 1) = note 60.
    return storage ? storage->middle_c_octave() : 1;
}

bool Parameter::is_shown_absolute() const
{
    // The flag alone isn't enough: it may be set on a parameter that can't be absolute, and then
    // changes neither factor nor unit.
    return absolute && can_be_absolute();
}
bool Parameter::is_shown_unipolar() const
{
    return display.unipolar_view && !is_bipolar();
}
bool Parameter::is_shown_synced() const
{
    return temposync && can_temposync();
}

float Parameter::linear_factor() const
{
    // linear_text multiplies by this factor; typed_float and normalized_depth_of divide by it. A
    // change here therefore changes reading and writing together, and the factor must not be 0.
    return display.scale * (is_shown_absolute() ? display.absolute_factor : 1.f);
}

std::string Parameter::unit() const
{
    if (is_shown_absolute()) return display.absolute_unit;
    if (display.unit_is_semitones) return storage && storage->semitones_are_keys() ? "keys" : "semitones";
    return display.unit;
}

std::string Parameter::with_unit(float number) const
{
    const std::string text = fixed_text(number, decimals()), suffix = unit();
    return suffix.empty() ? text : text + " " + suffix;
}

// ---- Values

std::string Parameter::get_display_text() const
{
    return text_of(value);
}
std::string Parameter::get_display_text_at(float position) const
{
    return text_of(value_at(position));
}

std::string Parameter::text_of(ParameterValue word) const
{
    // The order matters: integers and booleans are done before display_kind is looked at, so
    // everything below may read word.f.
    if (!control_type) return "-";
    if (value_kind == ValueKind::integer) return integer_text(word.i);
    if (value_kind == ValueKind::boolean) return is_on(word) ? "On" : "Off";

    switch (display_kind) {
    case DisplayKind::external:
        // User data that is missing or of another class fails the cast, and the value then reads
        // as a linear one.
        if (const auto* formatter = dynamic_cast<const ParameterExternalFormatter*>(user_data))
            return formatter->format(word.f, decimals(2));
        [[fallthrough]];
    case DisplayKind::linear:
        return linear_text(word.f);
    case DisplayKind::exponential:
        return exponential_text(word.f);
    case DisplayKind::decibel:
        // Zero has no finite logarithm, so it gets a text of its own. For other amplitudes
        // typed_float goes back with 2^(dB / 18).
        return word.f == 0.f ? "-inf dB" : fixed_text(amplitude_to_db(word.f), decimals()) + " dB";
    case DisplayKind::custom:
        break;
    }
    switch (control_type) {
    case ct_fm_ratio:
        return ratio_text(word.f);
    case ct_compression_ratio:
        return "1 : " + fixed_text(word.f, decimals());
    case ct_float_toggle:
        return word.f > 0.5f ? "On" : "Off";
    default:
        return fixed_text(word.f, decimals());
    }
}

std::string Parameter::integer_text(int number) const
{
    // Named choices and filter types end here, even if the name is an empty text. The switch below
    // sees the control types that value_name doesn't know.
    if (auto name = value_name(control_type, number)) return *name;

    const std::string text = std::to_string(number);
    // Counted in 64 bits, as adding 1 to the largest int would overflow.
    const std::string next = std::to_string(std::int64_t(number) + 1);
    switch (control_type) {
    case ct_fm_ratio_int:
        return "C : " + text;
    case ct_room_shape:
        return "Type " + next;
    case ct_unison_voices:
    case ct_unison_voices_wavetable:
        return text + (number < 2 ? " voice" : " voices");
    case ct_sine_wave_shape:
        // The first eight waves have a second name: 7 gives "Wave 8 (TX 8)", 8 gives just "Wave
        // 9".
        return "Wave " + next + (number <= 7 ? " (TX " + next + ")" : "");
    case ct_band_count:
        return text + " bands";
    case ct_stage_count:
        return number == 1 ? "Legacy (4 stages)" : text;
    case ct_split_point:
        // Eight key values share a channel: 32 to 39 all read "Channel 5". typed_int turns a typed
        // 5 into 39, the last of them.
        if (storage && storage->is_channel_split()) return "Channel " + std::to_string(number / 8 + 1);
        [[fallthrough]];
    case ct_midi_key:
        return note_name(number, octave_offset());
    case ct_filter_subtype:
        // A subtype has a meaning only together with the filter type next to it, which is found
        // through the storage. Without one the bare number is shown.
        return storage ? filter_subtype_name(storage->filter_type_beside(*this), number) : text;
    case ct_remapped_choice:
        if (const auto* choices = dynamic_cast<const ParameterDiscreteIndexRemapper*>(user_data))
            return choices->name(number);
        return text;
    case ct_formatted_int:
        if (const auto* formatter = dynamic_cast<const ParameterExternalFormatter*>(user_data))
            return formatter->format(normalized({.i = number}), decimals(2));
        return text;
    default:
        return text;
    }
}

std::string Parameter::linear_text(float plain) const
{
    // Labels win over numbers, and the default's label wins over those of the limits if the
    // default is a limit too.
    if (plain == default_value.f && display.default_label) return display.default_label;
    if (plain <= min_value.f && display.min_label) return display.min_label;
    if (plain >= max_value.f && display.max_label) return display.max_label;

    // The unipolar view maps -1..1 to 0..1 before extension and factor: -0.5 becomes 0.25.
    // typed_float undoes the three steps in the opposite order, so they have to change together.
    const float shown = extended(is_shown_unipolar() ? (plain + 1.f) * 0.5f : plain);
    return with_unit(shown * linear_factor());
}

std::string Parameter::exponential_text(float plain) const
{
    if (is_shown_synced()) return tempo_sync_notation(plain * display.temposync_multiplier);

    const Range range = float_range();
    if (plain >= range.max && display.max_label) return display.max_label;
    // A power of two doesn't reach zero, so a parameter whose minimum means zero needs this case
    // before the formula.
    if (plain <= range.min && display.zero_at_minimum) return with_unit(0.f);
    // With exp_a and exp_b both 1, a value of 3 reads 8. typed_float inverts this as log2(number /
    // exp_a) / exp_b.
    return with_unit(display.exp_a * std::exp2(plain * display.exp_b));
}

// Modulator frequency against a carrier of 1, or a frequency of its own.
std::string Parameter::ratio_text(float plain) const
{
    if (absolute) return fixed_text(control::ratio_to_hertz(plain), decimals()) + " Hz";
    return "C : " + ratio_number(plain);
}

std::string Parameter::ratio_number(float plain) const
{
    const float ratio = extended(plain);
    // Extended ratios below zero are divisions: -4 is written as "1 / " and 4, with the sign
    // dropped by fabs.
    return (ratio < 0.f ? "1 / " : "") + fixed_text(std::fabs(ratio), decimals());
}

std::string Parameter::get_secondary_display_text() const
{
    if (display.note_name_entry) {
        // Values count semitones from note 69, so 0 names note 69 and 2.6 rounds to note 72. For
        // ct_note_frequency the value is the note number itself.
        const int note_at_zero = control_type == ct_note_frequency ? 0 : 69;
        return '~' + note_name(int(std::round(value.f)) + note_at_zero, octave_offset());
    }
    switch (control_type) {
    case ct_note_pitch:
        return '~' + note_name(int(value.f), octave_offset());
    case ct_counted_set_position:
        if (const auto* set = dynamic_cast<const CountedSetUserData*>(user_data))
            return fixed_text(value.f * float(set->count()), 2) + " / " + std::to_string(set->count());
        return {};
    case ct_bit_pattern: {
        // The value is scaled to eight bits and cut off, then written from the highest bit down:
        // 0.5 gives 127 and "01111111".
        const int bits = int(value.f * 255.f);
        std::string text;
        for (int bit = 7; bit >= 0; --bit) text += bits >> bit & 1 ? '1' : '0';
        return text;
    }
    default:
        return {};
    }
}

std::string Parameter::get_value_as_storage_text() const
{
    // Independent of labels, units and the precision chosen for readouts, unlike text_of.
    switch (value_kind) {
    case ValueKind::integer:
        return std::to_string(value.i);
    case ValueKind::boolean:
        return is_on(value) ? "1" : "0";
    case ValueKind::floating:
        return stored_fixed_text(value.f);
    }
    return {};
}

// A length in octaves as a note value: 0 is a half note, 1 a whole one.
std::string Parameter::tempo_sync_notation(float length)
{
    const float octaves = length + 0.00001f; // what comes back from the host may fall short of a step
    // Three whole triplets last as long as two whole notes, hence the 1.5: 2.667 wholes are 4
    // triplets. The 0.02 keeps a product just short of an integer from being cut to the one below.
    const auto whole_triplets = [](double wholes) {
        return std::to_string(int(wholes * 1.5 + 0.02)) + " whole triplets";
    };
    // Set a little below the exact 4/3 and 3/2, so that slightly short lengths are still
    // recognized.
    constexpr double triplet_from = 1.3, dotted_from = 1.4; // times the plain length

    if (octaves < 1.f) {
        // The whole octave gives the plain note, the rest its kind: -2 gives 2^3 = 8 and "1/8
        // note", and -1.415 leaves a rest of about 1.5, "1/8 dotted".
        const double shortest = std::floor(octaves);
        const double beyond = std::exp2(octaves - shortest);
        double fraction = std::exp2(1. - shortest);
        std::string kind = " note";
        if (beyond >= dotted_from) {
            kind = " dotted";
        }
        else if (beyond >= triplet_from) {
            kind = " triplet"; // two thirds of the next longer note
            // A length of -1.585 is a sixth of a whole note: 4/3 of an eighth, but named after the
            // quarter as "1/4 triplet". Halving the divisor from 8 to 4 does that.
            fraction *= 0.5;
        }
        // The divisor is an exact power of two, so it can be compared with ==. It is 1 just for
        // triplets between a half and a whole note.
        return (fraction == 1. ? "whole" : "1/" + std::to_string(int(fraction))) + kind;
    }

    const double wholes = std::exp2(octaves - 1.);
    if (wholes >= 3.) {
        // Adding 0.01 before the floor lets a length slightly below an integer count as that
        // integer. What is further off, such as 5.333, is given in triplets: 8.
        const double nearest = std::floor(wholes + 0.01);
        if (std::fabs(wholes - nearest) < 0.01) return std::to_string(int(nearest)) + " whole notes";
        return whole_triplets(wholes);
    }
    const bool is_double = wholes >= 2.;
    const double beyond = is_double ? wholes * 0.5 : wholes;
    const std::string name = is_double ? "double whole" : "whole";
    if (beyond < triplet_from) return name + " note";
    if (beyond >= dotted_from) return name + " dotted";
    // 4/3 of a whole note is two thirds of a double one, hence the longer name. 4/3 of a double
    // whole is 2.667 wholes, which reads "4 whole triplets".
    return is_double ? whole_triplets(wholes) : "double whole triplet";
}
