/*
 * Reads whole files up to a limit and writes them through replace_file, which differs by system.
 * The text functions share the path of the byte functions. A write first makes the folder, then
 * replaces the file, and after a success clears old leftovers from that folder.
 */
#include "platform/files.h"

#include "platform/replace_file.h"

#include <chrono>
#include <fstream>

namespace fs = std::filesystem;

namespace
{
// An empty file gives an empty buffer, while a missing, too large or shortened one gives nothing.
template <typename Buffer> std::optional<Buffer> read_whole(const fs::path& path, std::size_t limit)
{
    std::error_code error;
    if (!fs::is_regular_file(path, error)) return {};
    // Opened at its end, so that the position is the size; it is -1 when opening failed.
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    const std::streamoff size = file.tellg(); // of this one: another may take its place at any time
    // Checked before the buffer is made, so a huge file costs no memory.
    if (size < 0 || std::uintmax_t(size) > limit) return {};
    file.seekg(0);
    Buffer buffer(std::size_t(size), {});
    if (!file.read(reinterpret_cast<char*>(buffer.data()), std::streamsize(size))) return {};
    return buffer;
}

// Hosts that ended while they saved have left files that nobody finishes any more.
void remove_unfinished_files(const fs::path& folder)
{
    const auto a_day_ago = fs::file_time_type::clock::now() - std::chrono::hours(24);
    std::error_code error;
    fs::directory_iterator entry(folder, error);
    for (const fs::directory_iterator end; !error && entry != end; entry.increment(error)) {
        const std::string name = platform::path_to_utf8(entry->path().filename());
        if (!name.starts_with(".ovrin-") || !name.ends_with(".part")) continue;
        // Apart from the loop's own error: another host may remove the file first, and the search
        // should go on.
        std::error_code gone;
        const auto time = fs::last_write_time(entry->path(), gone);
        // A younger one may belong to a host that is still writing it.
        if (!gone && time < a_day_ago) fs::remove(entry->path(), gone);
    }
}
}

std::optional<std::vector<std::byte>> platform::read_file(const fs::path& path, std::size_t limit)
{
    return read_whole<std::vector<std::byte>>(path, limit);
}

std::optional<std::string> platform::read_text(const fs::path& path, std::size_t limit)
{
    return read_whole<std::string>(path, limit);
}

bool platform::write_file(const fs::path& path, std::span<const std::byte> bytes, std::error_code* why)
{
    std::error_code error;
    if (path.is_absolute())
        fs::create_directories(path.parent_path(), error);
    else
        error = std::make_error_code(std::errc::no_such_file_or_directory);
    if (!error) error = replace_file(path, bytes);
    if (!error) remove_unfinished_files(path.parent_path());
    // Set after a success too, which clears what the caller had in it.
    if (why) *why = error;
    return !error;
}

bool platform::write_text(const fs::path& path, std::string_view text, std::error_code* why)
{
    return write_file(path, std::as_bytes(std::span(text)), why);
}

fs::path platform::temporary_folder()
{
    std::error_code error;
    return fs::temp_directory_path(error);
}
