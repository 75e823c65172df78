// What a user types into a parameter, or into the depth of a modulation.

#include "common/base/numbers.h"
#include "common/parameters/control_type_info.h"
#include "common/parameters/parameter.h"

#include <algorithm>
#include <cmath>

namespace
{
char lower(char c)
{
    // Changes ASCII letters and leaves other characters alone, whatever the locale.
    return c >= 'A' && c <= 'Z' ? char(c + 32) : c;
}

// Semitones of the white keys a to g.
int pitch_class(char letter)
{
    // Counted from c as 0 and indexed from a, so the letter must already be lower case and within
    // a to g. Both callers see to that.
    constexpr int classes[] = {9, 11, 0, 2, 4, 5, 7};
    return classes[letter - 'a'];
}

// From the first digit, so that a text may begin with words: "Channel 5".
std::string_view from_number(std::string_view text, const char* starts = "0123456789.")
{
    // Without a starting character find_first_of gives npos; min turns it into the size, as substr
    // would throw beyond that. The result is then empty.
    return text.substr(std::min(text.find_first_of(starts), text.size()));
}

// "C : 1 / 4" or "4"
std::optional<double> read_ratio(std::string_view text)
{
    text = from_number(text);
    const auto number = read_float(text);
    const auto slash = text.find('/');
    if (!number || slash == text.npos) return number;
    const double divisor = read_float(text.substr(slash + 1)).value_or(0.);
    // "C : 1 / 4" gives 0.25. A divisor that is zero or can't be read makes the ratio 1 instead of
    // dividing by zero.
    return divisor == 0. ? 1. : *number / divisor;
}

// In whole notes: "1/8 note", "1/4 dotted", "double whole triplet", "3 whole notes".
std::optional<double> read_note_length(std::string_view text)
{
    const auto has = [text](std::string_view word) { return text.find(word) != text.npos; };
    const auto slash = text.find('/');
    const auto divisor = slash == text.npos ? std::nullopt : read_float(text.substr(slash + 1));
    // Without a fraction or the word "whole" this is no note length, and typed_float goes on to
    // read a plain number such as "440".
    if (!divisor && !has("whole")) return {};
    // A missing count means one: "double whole triplet" is 1 * 2 / 1.5 = 1.333 whole notes, the
    // length tempo_sync_notation gives that name.
    double length = read_float(text).value_or(1.) / divisor.value_or(1.);
    if (has("double")) length *= 2.;
    if (has("dotted")) length *= 1.5;
    if (has("triplet")) length /= 1.5;
    // Turns down a divisor of zero, which makes the length infinite, as well as zero and negative
    // lengths.
    return std::isfinite(length) && length > 0. ? std::optional(length) : std::nullopt;
}

// What is beyond any keyboard is so far beyond it that nothing overflows.
int read_octave(std::string_view text, int otherwise)
{
    return std::clamp(read_int(text).value_or(otherwise), -100, 100);
}

// "a4", "c#-1"
std::optional<double> read_note_frequency(std::string_view text, int octave_offset)
{
    if (text.empty() || lower(text[0]) < 'a' || lower(text[0]) > 'g') return {};
    int semitones = pitch_class(lower(text[0]));
    text.remove_prefix(1);
    for (; text.starts_with('#'); text.remove_prefix(1)) ++semitones;
    // The first letter is already gone, so a b here is a flat: "bb3" is 11 - 1 + 12 * (3 + 1) =
    // note 58 with an octave offset of 1.
    for (; text.starts_with('b'); text.remove_prefix(1)) --semitones;
    const int note = semitones + 12 * (read_octave(text, 0) + octave_offset);
    // Equal temperament around note 69 at 440 Hz; with an octave offset of 1 that is "a4".
    return 440. * std::exp2((note - 69.) / 12.);
}

// The name may stand among other words: "key Eb3".
std::optional<int> read_key(std::string text, int octave_offset)
{
    std::ranges::transform(text, text.begin(), lower);
    auto at = text.npos;
    // Letters are tried in this order, not by their place in the text. The b comes last because in
    // "eb3" it is the flat sign and not the note.
    for (char letter : {'c', 'd', 'e', 'f', 'g', 'a', 'b'}) {
        at = text.find(letter);
        if (at != text.npos) break;
    }
    if (at == text.npos) return {};

    int semitones = pitch_class(text[at++]);
    // One accidental counts, and a sharp wins over a flat. "eb3" gives 4 - 1 = 3, and with an
    // octave offset of 1 it becomes key (1 + 3) * 12 + 3 = 51.
    if (text.find('#', at) != text.npos) {
        ++semitones;
        ++at;
    }
    else if (text.find('b', at) != text.npos) {
        --semitones;
        ++at;
    }
    const auto minus = text.find('-', at);
    const auto rest = std::string_view(text).substr(std::min(minus == text.npos ? at : minus, text.size()));
    // Without a readable octave the key lands around 1200, so that parse_text_to_value refuses it
    // by its range check unless max_value reaches that far.
    return (octave_offset + read_octave(rest, 100)) * 12 + semitones;
}
}

bool Parameter::set_value_from_text(const std::string& text)
{
    // Parsing works on a copy, so a refused text leaves the value as it was.
    ParameterValue typed = value;
    if (!parse_text_to_value(text, typed)) return false;
    value = typed;
    return true;
}

bool Parameter::parse_text_to_value(const std::string& text, ParameterValue& out) const
{
    // Whoever confirms the text that is there changes nothing. Readouts of the limits may
    // be words: "Forever".
    if (can_set_value_from_text())
        for (const ParameterValue known : {ParameterValue(value), min_value, max_value})
            if (text == text_of(known)) {
                // Takes the known value with all its digits, not the rounded ones of the text. The
                // current value is compared first, so it stays even if a limit reads the same.
                out = known;
                return true;
            }
    if (value_kind == ValueKind::integer) {
        const auto number = typed_int(text);
        // Integers beyond the limits are refused, not moved to the nearest limit.
        if (!number || *number < min_value.i || *number > max_value.i) return false;
        out.i = *number;
        return true;
    }
    // Switches have no number to type: they are set by the readouts compared above, such as "On"
    // and "Off".
    if (value_kind == ValueKind::boolean || control_type == ct_float_toggle) return false;

    const Range range = float_range();
    // With a range of 0 to 10 the tolerance is 0.001: 10.0005 is accepted and becomes 10, while
    // 10.01 is refused.
    const float rounding = 1e-4f * (range.max - range.min); // a limit is typed as it is shown
    const auto number = typed_float(with_decimal_point(text));
    // Written as a negation so that NaN is refused too, for instance from the logarithm of a
    // negative number in typed_float.
    if (!number || !(*number >= range.min - rounding && *number <= range.max + rounding)) return false;
    out.f = std::clamp(*number, range.min, range.max);
    return true;
}

std::optional<int> Parameter::typed_int(const std::string& text) const
{
    const bool is_key = control_type == ct_midi_key || control_type == ct_split_point;
    if (control_type == ct_split_point && storage && storage->is_channel_split()) {
        const auto channel = read_float(from_number(text));
        // Channel 5 becomes 5 * 8 - 1 = 39, the highest value that integer_text shows as channel
        // 5. The bound of 100 keeps the conversion to int in range; the caller checks the real
        // limits.
        return channel && *channel < 100. ? std::optional(int(*channel * 8. - 1.)) : std::nullopt;
    }
    const auto number = read_int(text);
    // A number wins over a key name, so read_key is tried when no number can be read.
    return is_key && !number ? read_key(text, octave_offset()) : number;
}

std::optional<float> Parameter::typed_float(const std::string& text) const
{
    const Range range = float_range();
    const auto* formatter = dynamic_cast<const ParameterExternalFormatter*>(user_data);
    if (display_kind == DisplayKind::external && formatter) {
        float parsed = 0.f;
        if (!formatter->parse(text, parsed)) return {};
        // What the formatter reads is moved into the range, where other kinds of typed numbers may
        // be refused for being outside.
        return std::clamp(parsed, range.min, range.max);
    }
    if (control_type == ct_fm_ratio) return typed_ratio(text);

    // "1/8 note" gives log2(2 / 8) = -2, before the multiplier is divided out. When the readout
    // isn't synced, a note length is refused here, so that its 1 isn't taken for the number.
    if (const auto length = read_note_length(text))
        return is_shown_synced()
                   ? std::optional(float(std::log2(2. * *length) / display.temposync_multiplier))
                   : std::nullopt;

    // "1 : 4" means 4
    auto number = read_float(control_type == ct_compression_ratio ? text.substr(text.find(':') + 1) : text);
    if (display.note_name_entry && !number) number = read_note_frequency(text, octave_offset());
    if (!number) return {};

    switch (display_kind) {
    case DisplayKind::exponential:
        // Zero and numbers of the wrong sign give an infinity or NaN here, which
        // parse_text_to_value then refuses.
        return float(std::log2(*number / display.exp_a) / display.exp_b);
    case DisplayKind::decibel: {
        const float amplitude = float(std::clamp(std::exp2(*number / 18.), 0., 2.));
        // From 12 dB up the result is held to the range, so typing too much gives the maximum.
        // Smaller numbers go to the caller's range check as they are.
        return *number >= 12. ? std::clamp(amplitude, range.min, range.max) : amplitude;
    }
    default:
        break;
    }
    // Undoes linear_text from the end: first the factor, then the extension, then the unipolar
    // view, where 0.25 becomes -0.5.
    const float plain = unextended(float(*number / linear_factor()));
    return is_shown_unipolar() ? 2.f * plain - 1.f : plain;
}

std::optional<float> Parameter::typed_ratio(const std::string& text) const
{
    if (absolute) {
        const auto hertz = read_float(text);
        return hertz ? std::optional(control::hertz_to_ratio(float(*hertz))) : std::nullopt;
    }
    const auto ratio = read_ratio(text);
    if (!ratio) return {};
    // In an extended range, ratios below 1 are held as negative divisors: "1/4" is 0.25 and
    // becomes -4, which ratio_number shows as a division again.
    return unextended(float(extend_range && *ratio < 1. ? -1. / *ratio : *ratio));
}

// Reads what ModulationText::amount writes.
float Parameter::text_to_modulation_depth(const std::string& text, bool& valid) const
{
    const std::string typed = with_decimal_point(text);
    auto number = read_float(from_number(typed, "+-0123456789."));
    if (control_type == ct_fm_ratio && extend_range && typed.find('/') != typed.npos) {
        number = read_ratio(typed); // "1/4" leads four down
        if (number && *number < 1.) number = -1. / *number;
    }
    // An unreadable text becomes NaN, which fails both comparisons below. One test thus covers bad
    // text and depths beyond the full range, and the result is then 0.
    const float depth = number ? normalized_depth_of(float(*number)) : std::nanf("");
    valid = depth >= -1.f && depth <= 1.f;
    return valid ? depth : 0.f;
}

float Parameter::normalized_depth_of(float amount) const
{
    if (amount == 0.f) return 0.f; // exactly, as that ends a routing
    const Range range = float_range();
    // Where the readout isn't linear, the same amount means a different depth at each value. The
    // target is worked out first, and its distance from the current value is taken: from 2 to 7 in
    // a range of 0 to 10 is 0.5.
    const auto depth_to = [&](float plain) { return (plain - value.f) / (range.max - range.min); };
    const auto depth_of = [&](float plain) { return plain / (range.max - range.min); };

    if (control_type == ct_fm_ratio && absolute)
        return depth_to(control::hertz_to_ratio(control::ratio_to_hertz(value.f) + amount));
    if (control_type == ct_fm_ratio && extend_range) return depth_of(amount / control::ratios_per_step);
    if (display_kind == DisplayKind::exponential) {
        if (is_shown_synced()) return depth_of(amount / 100.f);
        // Adds in displayed units, then goes back: with exp_a and exp_b 1, a value of 3 shows 8,
        // and an amount of 8 leads to 16, which is a value of 4. A sum below zero gives NaN and so
        // an invalid depth.
        const float number = std::exp2(display.exp_b * value.f) + amount / display.exp_a;
        return depth_to(std::log2(number) / display.exp_b);
    }
    if (display_kind == DisplayKind::decibel)
        return depth_to(std::exp2((amplitude_to_db(value.f) + amount) / 18.f));
    // The unipolar view shows a span of 2 as 1, so an amount of 0.25 moves the value by 0.5.
    if (is_shown_unipolar()) amount *= 2.f;
    // An amount is a difference, so whatever unextended makes of zero is taken off again.
    return depth_of(unextended(amount / linear_factor()) - unextended(0.f));
}
