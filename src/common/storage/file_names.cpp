/*
 * Builds paths from typed names, checking each part before it is joined to a folder, and returns
 * nothing as soon as one is refused.
 */
#include "common/storage/file_names.h"

#include "platform/files.h"

#include <algorithm>
#include <string>

namespace fs = std::filesystem;

namespace
{
// Both separators on every system: files and categories travel between them.
bool is_file_name(std::string_view name)
{
    const auto is_forbidden = [](char c) {
        // Without the cast, bytes of UTF-8 letters would be negative where char is signed, and
        // count as control characters.
        return c == '/' || c == '\\' || c == 0x7F || static_cast<unsigned char>(c) < ' ';
    };
    if (name.empty() || name == "." || name == ".." || std::any_of(name.begin(), name.end(), is_forbidden))
        return false;
    return platform::is_possible_name(name);
}
}

std::optional<fs::path> file_in_folder(const fs::path& folder, std::string_view name,
                                       std::string_view extension)
{
    if (!is_file_name(name)) return {};
    return platform::path_in(folder, std::string(name).append(extension));
}

std::optional<fs::path> category_folder(const fs::path& base, std::string_view category)
{
    fs::path folder = base;
    // "Leads\Mono" gives Leads, then Mono. A doubled or leading separator yields an empty level
    // and is refused; a trailing one is accepted.
    while (!category.empty()) {
        const auto level = category.substr(0, category.find_first_of("\\/"));
        if (!is_file_name(level)) return {};
        folder = platform::path_in(folder, level);
        category.remove_prefix(std::min(level.size() + 1, category.size()));
    }
    return folder;
}
