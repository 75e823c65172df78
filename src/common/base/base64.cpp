/*
 * Turns bytes into padded base64 text and back, with one alphabet for both directions. Decoding
 * stops at the first character outside it, which includes the padding, and keeps the bytes so far.
 */
#include "common/base/base64.h"

#include <array>
#include <cstdint>

namespace
{
constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr auto digits = [] {
    std::array<std::int8_t, 256> table{};
    table.fill(-1);
    for (int i = 0; i < 64; ++i) table[std::uint8_t(alphabet[i])] = std::int8_t(i);
    return table;
}();
}

std::string base64_encode(std::string_view bytes)
{
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t at = 0; at < bytes.size(); at += 3) {
        const auto group = bytes.substr(at, 3);
        std::uint32_t bits = 0;
        // Missing bytes count as zero: "A" gives the digits 16 and 16, then two signs of padding,
        // "QQ==".
        for (std::size_t i = 0; i < 3; ++i)
            bits = bits << 8 | (i < group.size() ? std::uint8_t(group[i]) : 0u);
        for (std::size_t i = 0; i < 4; ++i)
            text += i <= group.size() ? alphabet[bits >> (18 - 6 * i) & 63] : '=';
    }
    return text;
}

std::string base64_decode(std::string_view text)
{
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3);
    std::uint32_t bits = 0;
    int waiting = 0;
    for (char c : text) {
        const int digit = digits[std::uint8_t(c)];
        if (digit < 0) break;
        bits = bits << 6 | std::uint32_t(digit);
        waiting += 6;
        // Six bits come in at a time, and a byte leaves once eight are waiting.
        if (waiting < 8) continue;
        waiting -= 8;
        bytes += char(bits >> waiting & 255);
    }
    return bytes;
}
