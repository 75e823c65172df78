#pragma once

#include <optional>
#include <string>
#include <string_view>

// Numbers as text, the same in every locale: a host that sets a decimal comma changes no file and no readout.

std::string fixed_text(double value, int decimals);     // 0.5, 2 -> "0.50"
std::string general_text(double value, int digits = 6); // the shorter of plain and exponent notation, as "%g"

// For files: the same float is read again. Six decimals or significant digits do for most.
std::string stored_fixed_text(float);
std::string stored_text(float);

// Lenient readers: leading blanks and a sign are allowed, the number ends at the first character that doesn't
// belong to it. Nothing is returned when there is no number or it is too large for the type.
std::optional<int> read_int(std::string_view text);
std::optional<double> read_float(std::string_view text); // "inf" counts, "nan" doesn't

std::string with_decimal_point(std::string typed); // "0,5" -> "0.5", for what people type

std::string numbered(const char* stem, int number); // "osc", 2 -> "osc2"
std::string note_name(int note, int octave_offset); // note 60 with offset 1 is "C4"
