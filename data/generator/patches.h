#pragma once

#include <filesystem>

// Makes a patch file from every text CATEGORY/NAME.txt, with the wavetables that the data already has.
void write_patches(const std::filesystem::path& texts, const std::filesystem::path& data);

// Likewise, from the first LFO that a text describes.
void write_modulators(const std::filesystem::path& texts, const std::filesystem::path& data);
