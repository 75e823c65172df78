#pragma once

#include <cstddef>
#include <vector>

namespace host
{
// A WAV file of 32-bit float samples, all channels of one length.
std::vector<std::byte> make_wav_file(const std::vector<std::vector<float>>& channels, int sample_rate);
}
