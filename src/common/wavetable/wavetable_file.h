#pragma once

#include "common/wavetable/wavetable.h"

#include <cstddef>
#include <filesystem>
#include <string>
#include <vector>

// What a wavetable file holds: the arguments of Wavetable::build_from_data.
struct WavetableFile
{
    WavetableHeader header{};
    std::vector<std::byte> samples; // empty: the file can't be used
    bool append_silence = false;
    std::string error, error_title; // for the user; some files are refused without a word
};

// Reads .wt and .wav files, whatever the case of their extension. Touches nothing but the file.
WavetableFile read_wavetable_file(const std::filesystem::path&);

// What they hold. The path is for messages.
WavetableFile read_wt(std::span<const std::byte> contents, const std::string& path);
WavetableFile read_wav(std::span<const std::byte> contents, const std::string& path);

// The full-resolution tables as a 32-bit float WAV file that reads back as they are.
std::vector<std::byte> wavetable_to_wav(const Wavetable&);
