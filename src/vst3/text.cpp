/*
 * Converts between UTF-8 and the host's UTF-16, one character at a time in either direction.
 */
#include "vst3/text.h"

#include "common/base/text.h"

#include <cstddef>

namespace vst3
{
void write_text(std::string_view utf8, Steinberg::Vst::String128 field)
{
    std::size_t end = 0;
    while (!utf8.empty()) {
        const char32_t character = take_character(utf8);
        // Unit 127 is kept for the terminator. With 126 units written a pair no longer fits and
        // the text ends there.
        if (end + (character > 0xFFFF ? 2 : 1) > 127) break;
        if (character > 0xFFFF) {
            // 0xD7C0 is 0xD800 less 0x10000 >> 10. U+1F600 gives 0xD7C0 + 0x7D = 0xD83D, then
            // 0xDC00 | 0x200 = 0xDE00.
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
    // The number of bytes after the first: U+20AC has 2 and becomes E2 82 AC.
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
            // Reading text[1] is fine even at the end, where it is the terminator and makes no
            // pair.
            const bool pair = character < 0xDC00 && text[1] >= 0xDC00 && text[1] < 0xE000;
            character =
                pair ? 0x10000 + ((character & 0x3FF) << 10 | (text[1] & 0x3FF)) : replacement_character;
            text += pair;
        }
        append(utf8, character);
    }
    return utf8;
}
}
