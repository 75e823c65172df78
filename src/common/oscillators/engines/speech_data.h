#pragma once

#include <cstdint>
#include <span>

// Written by data/generator/speech while this is built.

namespace quenna
{
inline constexpr int word_banks = 5, pulse_length = 640;

extern const std::span<const std::uint8_t> coded_words[word_banks]; // as speech_codes.h explains

// The air that a throat gets each time its vocal folds open, 32 values for each of its samples.
extern const std::int8_t glottal_pulse[pulse_length];
}
