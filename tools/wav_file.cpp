/*
 * Builds the file in one growing buffer: two small lambdas append chunk names and numbers, first
 * for the header, then for the samples, interleaved frame by frame. The first channel sets the
 * length for all.
 */
#include "wav_file.h"

#include <cstdint>
#include <cstring>
#include <string_view>

namespace host
{
std::vector<std::byte> make_wav_file(const std::vector<std::vector<float>>& channels, int sample_rate)
{
    std::vector<std::byte> file;
    const auto tag = [&](std::string_view text) {
        for (const char c : text) file.push_back(std::byte(c));
    };
    const auto number = [&](std::size_t value, int bytes) {
        // Lowest byte first: 48000 in four bytes is 80 BB 00 00.
        for (int i = 0; i < bytes; ++i) file.push_back(std::byte(value >> 8 * i & 0xFF));
    };

    const std::size_t frames = channels.empty() ? 0 : channels[0].size(), frame_size = 4 * channels.size();
    // The header takes 12 + 26 + 12 + 8 = 58 bytes; the RIFF size omits its own first 8, hence 50.
    file.reserve(58 + frames * frame_size);
    tag("RIFF"), number(50 + frames * frame_size, 4), tag("WAVE");
    tag("fmt "), number(18, 4), number(3, 2); // float
    number(channels.size(), 2), number(std::size_t(sample_rate), 4),
        number(std::size_t(sample_rate) * frame_size, 4);
    number(frame_size, 2), number(32, 2), number(0, 2);
    tag("fact"), number(4, 4), number(frames, 4);
    tag("data"), number(frames * frame_size, 4);
    for (std::size_t i = 0; i < frames; ++i)
        for (const auto& channel : channels) {
            std::uint32_t bits;
            std::memcpy(&bits, &channel[i], 4);
            number(bits, 4);
        }
    return file;
}
}
