#include "vst3/text.h"

#include <cstddef>
#include <cstdint>

namespace vst3
{
static constexpr char32_t unreadable = 0xFFFD;

// Takes one character from the front. Bytes that are no UTF-8 become one replacement character each.
static char32_t take_character(std::string_view& utf8)
{
    const auto lead = std::uint8_t(utf8[0]);
    const std::size_t length = lead < 0x80   ? 1
                               : lead < 0xC2 ? 0
                               : lead < 0xE0 ? 2
                               : lead < 0xF0 ? 3
                               : lead < 0xF5 ? 4
                                             : 0;
    char32_t character = length < 2 ? lead : lead & (0x7F >> length);
    bool good = length > 0 && length <= utf8.size();
    for (std::size_t i = 1; good && i < length; ++i) {
        good = (utf8[i] & 0xC0) == 0x80;
        character = character << 6 | (utf8[i] & 0x3F);
    }
    good = good && !(length == 3 && (character < 0x800 || (character >= 0xD800 && character < 0xE000))) &&
           !(length == 4 && (character < 0x10000 || character > 0x10FFFF));
    utf8.remove_prefix(good ? length : 1);
    return good ? character : unreadable;
}

void write_text(std::string_view utf8, Steinberg::Vst::String128 field)
{
    std::size_t end = 0;
    while (!utf8.empty()) {
        const char32_t character = take_character(utf8);
        if (end + (character > 0xFFFF ? 2 : 1) > 127) break;
        if (character > 0xFFFF) {
            field[end++] = char16_t(0xD7C0 + (character >> 10));
            field[end++] = char16_t(0xDC00 | (character & 0x3FF));
        }
        else {
            field[end++] = char16_t(character);
        }
    }
    field[end] = 0;
}

static void append(std::string& utf8, char32_t character)
{
    if (character < 0x80) {
        utf8 += char(character);
        return;
    }
    const int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    utf8 += char((0xFF00 >> (more + 1) & 0xFF) | character >> 6 * more);
    for (int i = more - 1; i >= 0; --i) utf8 += char(0x80 | (character >> 6 * i & 0x3F));
}

std::string read_text(const Steinberg::Vst::TChar* text)
{
    std::string utf8;
    for (; *text; ++text) {
        char32_t character = *text;
        if (character >= 0xD800 && character < 0xE000) {
            const bool pair = character < 0xDC00 && text[1] >= 0xDC00 && text[1] < 0xE000;
            character = pair ? 0x10000 + ((character & 0x3FF) << 10 | (text[1] & 0x3FF)) : unreadable;
            text += pair;
        }
        append(utf8, character);
    }
    return utf8;
}
}
