/*
 * Converts numbers to text and back with to_chars and from_chars, which ignore the locale. The
 * stored variants try a short usual form first, read it back, and fall back to the shortest exact
 * one when the float has changed.
 */
#include "common/base/numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace
{
std::string_view skip_blanks_and_plus(std::string_view text)
{
    const auto start = text.find_first_not_of(" \t\n\v\f\r");
    text.remove_prefix(start == text.npos ? text.size() : start);
    // from_chars accepts a minus but no plus. "+-5" keeps its plus and so is no number.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    return text;
}

template <class Number, class... Format> std::string to_text(Number value, Format... format)
{
    // The largest double has 309 digits in fixed notation; the rest is for sign, point and
    // decimals.
    char buffer[std::numeric_limits<double>::max_exponent10 + 64];
    const auto result = std::to_chars(buffer, std::end(buffer), value, format...);
    return {buffer, result.ptr};
}

template <class Number> std::optional<Number> read(std::string_view text)
{
    text = skip_blanks_and_plus(text);
    Number number{};
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc{}) return {};
    return number;
}

bool reads_back(const std::string& text, float value)
{
    // NaN never equals itself, so values that aren't finite skip the comparison.
    return !std::isfinite(value) || float(read<double>(text).value_or(0.)) == value;
}
}

std::string fixed_text(double value, int decimals)
{
    return to_text(value, std::chars_format::fixed, decimals);
}

std::string general_text(double value, int digits)
{
    return to_text(value, std::chars_format::general, digits);
}

std::string stored_fixed_text(float value)
{
    const std::string usual = fixed_text(value, 6);
    // 1e-7 would become "0.000000" and read back as 0, so it is written as "0.0000001".
    return reads_back(usual, value) ? usual : to_text(value, std::chars_format::fixed);
}

std::string stored_text(float value)
{
    const std::string usual = general_text(value);
    return reads_back(usual, value) ? usual : to_text(value);
}

std::optional<int> read_int(std::string_view text)
{
    return read<int>(text);
}

std::optional<double> read_float(std::string_view text)
{
    const auto number = read<double>(text);
    return number && std::isnan(*number) ? std::nullopt : number;
}

std::string with_decimal_point(std::string typed)
{
    std::ranges::replace(typed, ',', '.');
    return typed;
}

std::string numbered(const char* stem, int number)
{
    std::string text = stem;
    return text += std::to_string(number);
}

std::string note_name(int note, int octave_offset)
{
    static const char* const names[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    // Division rounds towards zero, so negative notes need one octave less: note -1 is B in octave
    // -1, before the offset.
    const int octave = note / 12 - (note % 12 < 0);
    return names[(note % 12 + 12) % 12] + std::to_string(octave - octave_offset);
}
