/*
 * Helpers for paths, categories and UTF-8 text. The UTF-8 functions rest on first_character, which
 * decodes one character or reports a length of 0; callers that go on after that skip a single
 * byte, so their loops end. Lengths and positions are in bytes throughout.
 */
#include "common/base/text.h"

#include <algorithm>
#include <filesystem>
#include <utility>

std::string combine_path(const std::string& folder, const std::string& name)
{
    // The system's separator is a wide character on Windows, hence the cast.
    constexpr char separator = char(std::filesystem::path::preferred_separator);
    return folder.ends_with(separator) ? folder + name : folder + separator + name;
}

std::string combine_path3(const std::string& a, const std::string& b, const std::string& c)
{
    return combine_path(combine_path(a, b), c);
}

std::string last_level(const std::string& path)
{
    // Without a separator, npos + 1 wraps to 0 and the whole text is returned.
    return path.substr(path.find_last_of("\\/") + 1);
}

std::string category_name(std::string typed)
{
    std::replace(typed.begin(), typed.end(), '/', '\\');
    if (typed.starts_with('\\')) typed.erase(0, 1);
    if (typed.ends_with('\\')) typed.pop_back();
    return typed;
}

std::string string_replace_all(std::string& text, std::string_view from, std::string_view to)
{
    const std::string before = text;
    if (from.empty()) return before;
    text.clear();
    std::size_t at = 0;
    // Searches the copy, so text that was put in can't match again.
    for (std::size_t found; (found = before.find(from, at)) != before.npos; at = found + from.size())
        text.append(before, at, found - at).append(to);
    text.append(before, at);
    return before;
}

// The character in front, and its bytes: 0 when there is none that Unicode knows.
static std::pair<char32_t, std::size_t> first_character(std::string_view text)
{
    const auto lead = static_cast<unsigned char>(text[0]);
    if (lead < 0x80) return {lead, 1};
    const std::size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
    // Bytes from 0x80 to 0xBF only continue a character and can't start one.
    if (lead < 0xC0 || lead >= 0xF8 || length > text.size()) return {};
    // Keeps the payload of the first byte, and each later one adds six bits: E2 82 AC gives 2,
    // 0x82 and then 0x20AC.
    char32_t character = lead & (0x7F >> length);
    for (const char next : text.substr(1, length - 1)) {
        if ((next & 0xC0) != 0x80) return {};
        character = character << 6 | (next & 0x3F);
    }
    // Indexed by length, this refuses characters written longer than needed, such as C0 80 for 0.
    constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000}; // that needs so many
    const bool is_half_of_one = character >= 0xD800 && character < 0xE000;
    if (character < smallest[length] || character >= 0x110000 || is_half_of_one) return {};
    return {character, length};
}

char32_t take_character(std::string_view& utf8)
{
    // The text must not be empty, since its first byte is read unchecked.
    const auto [character, length] = first_character(utf8);
    utf8.remove_prefix(std::max<std::size_t>(length, 1));
    return length ? character : replacement_character;
}

std::string lower_case(std::string_view text)
{
    std::string lower(text);
    for (char& c : lower)
        if (c >= 'A' && c <= 'Z') c = char(c - 'A' + 'a');
    return lower;
}

bool is_valid_utf8(std::string_view text)
{
    while (!text.empty()) {
        const std::size_t length = first_character(text).second;
        if (length == 0) return false;
        text.remove_prefix(length);
    }
    return true;
}

std::string repaired_utf8(std::string_view text)
{
    if (is_valid_utf8(text)) return std::string(text);
    std::string result;
    while (!text.empty()) {
        const std::size_t length = first_character(text).second;
        result += length ? text.substr(0, length) : "?";
        text.remove_prefix(std::max<std::size_t>(length, 1));
    }
    return result;
}

void copy_text(char* to, std::size_t size, std::string_view text)
{
    // The size must be at least 1, for the closing zero.
    std::size_t length = std::min(text.size(), size - 1);
    // If the first byte left out continues a character, the cut moves back to that character's
    // start: "aé" into three bytes leaves "a".
    if (length < text.size())
        while (length > 0 && (text[length] & 0xC0) == 0x80) --length;
    text.copy(to, length);
    to[length] = '\0';
}

bool is_valid_name_text(std::string_view text)
{
    // Without the cast, bytes of other scripts could be negative and pass for control characters.
    const auto is_control = [](char c) { return static_cast<unsigned char>(c) < ' ' || c == 0x7F; };
    return is_valid_utf8(text) && std::none_of(text.begin(), text.end(), is_control) &&
           text.find_first_not_of(' ') != text.npos;
}
