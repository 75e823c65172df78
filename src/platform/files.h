#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

// Files and folders, the same on every system.
namespace platform
{
std::filesystem::path path_from_utf8(std::string_view);
std::string path_to_utf8(const std::filesystem::path&);

// Whether a file or folder may be called so here: one name, without separators.
bool is_possible_name(std::string_view);

// What has that name in a folder, as it is written there: on some systems "cat" and "Cat." are the same.
std::filesystem::path path_in(const std::filesystem::path& folder, std::string_view name);

// The whole file; nothing when it can't be read or is larger than the limit.
std::optional<std::vector<std::byte>> read_file(const std::filesystem::path&, std::size_t limit = 256u << 20);
std::optional<std::string> read_text(const std::filesystem::path&, std::size_t limit = 64u << 20);

// Tells whether a file is still the one that was read; nothing when there is none.
struct FileVersion
{
    std::int64_t time = 0; // of the last change, as finely as the system knows it
    std::uintmax_t size = 0;
    auto operator<=>(const FileVersion&) const = default;
};
std::optional<FileVersion> version_of(const std::filesystem::path&);

// Makes the folders that are missing, writes beside the target, checks, and renames over it: a failure leaves
// the old file as it was. Paths are whole, since the current folder is the host's: no other path is written.
bool write_file(const std::filesystem::path&, std::span<const std::byte>, std::error_code* why = nullptr);
bool write_text(const std::filesystem::path&, std::string_view, std::error_code* why = nullptr);

// A new file in the temporary folder that only this user can read and nobody can foresee;
// empty when that fails.
std::filesystem::path write_private_text(std::string_view stem, std::string_view extension,
                                         std::string_view text);

// Known folders; empty when there is none.
std::filesystem::path module_file(); // the shared library or program that this code lies in
std::filesystem::path common_data_folder();
std::filesystem::path local_data_folder();
std::filesystem::path documents_folder();
std::filesystem::path temporary_folder();
}
