#include "common/base/text.h"

#include <algorithm>
#include <filesystem>

std::string combine_path(const std::string& folder, const std::string& name)
{
    constexpr char separator = char(std::filesystem::path::preferred_separator);
    return folder.ends_with(separator) ? folder + name : folder + separator + name;
}

std::string combine_path3(const std::string& a, const std::string& b, const std::string& c)
{
    return combine_path(combine_path(a, b), c);
}

std::string string_replace_all(std::string& text, std::string_view from, std::string_view to)
{
    const std::string before = text;
    if (from.empty()) return before;
    text.clear();
    std::size_t at = 0;
    for (std::size_t found; (found = before.find(from, at)) != before.npos; at = found + from.size())
        text.append(before, at, found - at).append(to);
    text.append(before, at);
    return before;
}

bool is_valid_utf8(std::string_view text)
{
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto lead = static_cast<unsigned char>(text[i]);
        int following = 0;
        if (lead >= 0xF8 || (lead & 0xC0) == 0x80) return false;
        if (lead >= 0xC0) following = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
        for (; following > 0; --following)
            if (++i == text.size() || (text[i] & 0xC0) != 0x80) return false;
    }
    return true;
}

bool is_valid_name_text(std::string_view text)
{
    const auto is_control = [](char c) { return static_cast<unsigned char>(c) < ' ' || c == 0x7F; };
    return is_valid_utf8(text) && std::none_of(text.begin(), text.end(), is_control) &&
           text.find_first_not_of(' ') != text.npos;
}
