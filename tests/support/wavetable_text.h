#pragma once

#include "common/wavetable/wavetable.h"

#include <cstdint>
#include <cstring>
#include <string>

// The contents of a wavetable file whose 16-bit samples are all the same.
inline std::string wavetable_text(std::int16_t sample, int size = 64, int count = 2)
{
    WavetableHeader header{
        {'m', 'o', 'w', 't'}, std::uint32_t(size), std::uint16_t(count), WavetableHeader::samples_are_int16};
    std::string text(sizeof header + header.data_bytes(), 0);
    std::memcpy(text.data(), &header, sizeof header);
    for (std::size_t at = sizeof header; at < text.size(); at += 2) std::memcpy(&text[at], &sample, 2);
    return text;
}
