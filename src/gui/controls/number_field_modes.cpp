/*
 * Turns a number field's reading into text, in the way its mode asks for. The table holds a text
 * function for each mode, with steps and a range where they differ from the defaults, and
 * NumberFieldMode::of() picks the entry. An entry's position is its number, known to skins and to
 * the enumeration, so new ones belong at the end.
 */
#include "gui/controls/number_field_modes.h"

#include "common/base/numbers.h"

#include <algorithm>
#include <cmath>

namespace
{
using Reading = const NumberFieldReading&;

std::string with_sign(double value, int decimals)
{
    // A negative number brings its own sign; zero counts as positive and reads "+0.0" with one
    // decimal.
    return (value < 0. ? "" : "+") + fixed_text(value, decimals);
}

std::string hertz(float frequency)
{
    // Exactly 1000 still reads "1000.0 Hz", while 1500 reads "1.50 kHz".
    return frequency > 1000.f ? fixed_text(frequency * 0.001f, 2) + " kHz" : fixed_text(frequency, 1) + " Hz";
}

std::string four_digits(float number)
{
    // Fewer decimals for larger numbers keep four digits in all: 2.5 gives "2.500", 25 gives
    // "25.00" and 250 gives "250.0". The space at the end is for the unit that callers append.
    return fixed_text(number, number >= 100.f ? 1 : number >= 10.f ? 2 : 3) + " ";
}

std::string seconds(float time)
{
    // 0.25 reads "250.0 ms" and 2.5 reads "2.500 s".
    return time < 1.f ? four_digits(time * 1000.f) + "ms" : four_digits(time) + "s";
}

std::string percent(float share)
{
    // Takes a share of one, so 0.5 reads "50.0%".
    return fixed_text(100. * share, 1) + "%";
}

std::string signed_percent(Reading reading)
{
    return with_sign(100. * reading.value, 1) + "%";
}

std::string integer(Reading reading)
{
    return std::to_string(reading.integer);
}

std::string dash(Reading)
{
    return "-";
}

std::string nothing(Reading)
{
    return "";
}

std::string loudness(Reading reading)
{
    // The amplitude is the square of the value: 0.5 gives 0.25, which is "-12.0dB". Zero has no
    // logarithm and is caught first.
    const float squared = reading.value * reading.value;
    return squared > 0.f ? fixed_text(20. * std::log10(squared), 1) + "dB" : "-inf";
}

std::string long_time(Reading reading)
{
    // The cube spreads the short times over more of the way, up to 30 seconds at 1. A value of 0.2
    // gives 240 and reads "240ms"; 0.5 gives 3750, beyond the limit for milliseconds, and reads
    // "3.75s".
    const float cube = reading.value * reading.value * reading.value;
    return cube * 30000.f > 999.9f ? fixed_text(cube * 30.f, 2) + "s" : fixed_text(cube * 30000.f, 0) + "ms";
}

std::string slow_frequency(Reading reading)
{
    // Rises steeply towards the end: "0.031 Hz" at 0, "0.248 Hz" at 0.5 and "31.247 Hz" at 1. The
    // added 1.f keeps the divisor from becoming zero there.
    const float rest = 1.f - reading.value;
    return fixed_text(0.022675738f * 1378.f / (rest * rest * rest * 1000.f + 1.f), 3) + " Hz";
}

std::string channel_or_omni(Reading reading)
{
    // Channels are counted from zero, so 0 to 15 read "1" to "16". The mode's range goes on to
    // 127, and all above 16 show a dash.
    return reading.integer < 16 ? std::to_string(reading.integer + 1) : reading.integer == 16 ? "omni" : "-";
}

template <int most> std::string count(Reading reading)
{
    // Limited first and then cut off, not rounded: 2.9 reads "2", 0 reads "1", and 7 with a most
    // of 4 reads "4".
    return std::to_string(int(std::clamp(reading.value, 1.f, float(most))));
}

// The decimals are a template argument because the table needs a function that takes nothing but
// the reading.
template <int decimals> std::string plain(Reading reading)
{
    return fixed_text(reading.value, decimals);
}

// In the order of their numbers.
constexpr NumberFieldMode modes[] = {
    {dash},
    {integer, true},
    {[](Reading r) { return note_name(r.integer, r.octave_offset); }, true},
    {plain<2>},
    {[](Reading r) { return percent(r.value); }},
    {signed_percent},
    {[](Reading r) { return fixed_text(r.value, 1) + "dB"; }},
    {loudness},
    {long_time},
    {slow_frequency},
    {channel_or_omni, true},
    {[](Reading r) { return "Ch " + std::to_string(r.integer / 8 + 1); }, true},
    {[](Reading r) { return r.integer ? integer(r) : "off"; }, true},
    {[](Reading r) { return r.value == -10.f ? "sum" : seconds(std::exp2(r.value)); }},
    {integer, true, {0, 24}},
    {[](Reading r) { return hertz(20.f * std::pow(10.f, 3.f * r.value)); }},
    {[](Reading r) { return hertz(50.f * std::pow(10.f, 3.f * r.value)); }},
    {[](Reading r) { return fixed_text(16.f * r.value, 1) + " bits"; }},
    {[](Reading r) { return hertz(2000.f * r.value); }},
    {[](Reading r) { return "+" + fixed_text(12.f * r.value, 1) + " dB"; }},
    {[](Reading r) { return fixed_text(3.f * r.value, 1) + " oct"; }},
    {[](Reading r) { return four_digits(std::exp2(r.value)) + "Hz"; }},
    {[](Reading r) { return seconds(std::exp2(r.value)); }},
    {[](Reading r) { return hertz(440.f * std::exp2(r.value)); }},
    {[](Reading r) { return hertz(440.f * std::exp2(r.value)); }},
    {[](Reading r) { return fixed_text(r.value, 2) + " kHz"; }},
    {[](Reading r) { return with_sign(r.value, 2) + " kHz"; }},
    {[](Reading r) { return with_sign(r.value, 2) + " Hz"; }},
    {[](Reading r) { return fixed_text(r.value, 2) + "oct"; }},
    {[](Reading r) { return r.value == 0.f ? "mono" : percent(r.value); }},
    {[](Reading r) { return with_sign(r.value, 1) + "dB"; }},
    {[](Reading r) { return with_sign(r.value, 1) + "st"; }},
    {[](Reading r) { return fixed_text(r.value, 2) + "oct"; }},
    {signed_percent},
    {[](Reading r) { return with_sign(r.value, 1) + "to"; }},
    {[](Reading r) { return std::to_string(r.playing_voices) + " / " + integer(r); }, true, {2, 64}},
    {plain<1>},
    {count<16>},
    {count<4>},
    {[](Reading r) -> std::string { return r.integer ? "yes" : "no"; }, true, {0, 1}},
    {nothing},
    {dash},
    {integer, true, {1, 100}},
    {integer, true, {1, 100}},
};
}

const NumberFieldMode& NumberFieldMode::of(int number)
{
    // Static, since a reference to it is returned and must outlive the call.
    static constexpr NumberFieldMode unknown{nothing};
    // Skins may give any number, so both ends are checked before the table is read. -1 and 44 get
    // the empty text, without steps.
    return number >= 0 && number < int(std::size(modes)) ? modes[number] : unknown;
}
