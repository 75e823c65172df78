#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

// Names that users type and that become files. Whatever they type, the file lies in the folder that it
// belongs to.

// Nothing for a name that is empty, "." or "..", that holds a separator or a control character, or that this
// system has no files of.
std::optional<std::filesystem::path> file_in_folder(const std::filesystem::path& folder,
                                                    std::string_view name, std::string_view extension);

// The folder of a category such as "Leads\Mono"; the base folder for an empty one.
std::optional<std::filesystem::path> category_folder(const std::filesystem::path& base,
                                                     std::string_view category);
