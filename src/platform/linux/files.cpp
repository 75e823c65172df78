/*
 * Replaces files so that a reader finds either the old content or the new. The bytes go to a
 * hidden file in the target's folder, are synced and closed, and only then is that file renamed
 * over the target. On any error it is deleted and the target stays. Private texts use the same
 * writing step, but on a new file in the temporary folder. Errors travel as errno, so each is read
 * right after the call that failed.
 */
#include "platform/files.h"

#include "platform/replace_file.h"

#include <atomic>
#include <cerrno>

#include <fcntl.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
std::error_code last_error()
{
    return {errno, std::generic_category()};
}

std::error_code write_all(int file, std::span<const std::byte> bytes)
{
    while (!bytes.empty()) {
        const auto written = ::write(file, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return last_error();
        // A write may take only a part: if 4 of 10 bytes went, the other 6 are next.
        bytes = bytes.subspan(std::size_t(written));
    }
    return {};
}

// Full disks and lost network drives may tell only when the data is on its way, or when the file is closed.
std::error_code write_and_close(int file, std::span<const std::byte> bytes)
{
    auto error = write_all(file, bytes);
    if (!error && ::fsync(file) != 0 && errno != EINVAL)
        error = last_error(); // EINVAL: the drive has no such thing
    // Closes the file in every case, but the first error is the one reported.
    if (::close(file) != 0 && !error) error = last_error();
    return error;
}

// A new file in this folder, hidden and with a name of its own.
int create_beside(const fs::path& target, fs::path& name)
{
    static std::atomic<unsigned> count{0};
    for (int tries = 0; tries < 100; ++tries) {
        // The process number keeps hosts apart, the count keeps threads apart.
        name = target.parent_path() /
               (".ovrin-" + std::to_string(::getpid()) + "-" + std::to_string(count++) + ".part");
        // O_EXCL refuses a name that is taken. Then the next count is tried, while other errors
        // end the search with errno still set for the caller.
        const int file = ::open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (file >= 0 || errno != EEXIST) return file;
    }
    return -1;
}

std::error_code replace(const fs::path& target, std::span<const std::byte> bytes)
{
    struct stat old;
    const bool exists = ::stat(target.c_str(), &old) == 0;
    if (exists && S_ISDIR(old.st_mode)) return std::make_error_code(std::errc::is_a_directory);
    // Renaming needs rights to the folder only, so a write-protected file would be replaced
    // without this question.
    if (exists && ::faccessat(AT_FDCWD, target.c_str(), W_OK, AT_EACCESS) != 0) return last_error();

    fs::path name;
    const int file = create_beside(target, name);
    if (file < 0) return last_error();
    // The new file would otherwise get default permissions. Only the permission bits are carried
    // over: 0100640 gives 0640.
    if (exists) (void)!::fchmod(file, old.st_mode & 0777);
    auto error = write_and_close(file, bytes);
    // Both names are in one folder, hence on one file system, where a rename swaps them in a
    // single step.
    if (!error && ::rename(name.c_str(), target.c_str()) != 0) error = last_error();
    if (error) ::unlink(name.c_str());
    return error;
}
}

fs::path platform::path_from_utf8(std::string_view text)
{
    return text;
}

std::string platform::path_to_utf8(const fs::path& path)
{
    return path.native();
}

bool platform::is_possible_name(std::string_view)
{
    return true;
}

fs::path platform::path_in(const fs::path& folder, std::string_view name)
{
    return folder / name;
}

std::optional<platform::FileVersion> platform::version_of(const fs::path& path)
{
    struct stat file;
    if (::stat(path.c_str(), &file) != 0) return {};
    // In nanoseconds: 2 s and 5 ns give 2000000005.
    return FileVersion{file.st_mtim.tv_sec * std::int64_t(1'000'000'000) + file.st_mtim.tv_nsec,
                       std::uintmax_t(file.st_size)};
}

std::error_code platform::replace_file(const fs::path& path, std::span<const std::byte> bytes)
{
    std::error_code unresolved;
    // This fails for a file that doesn't exist yet, and then the path is used as given.
    const auto behind_links = fs::canonical(path, unresolved); // the link stays, what it names is replaced
    return replace(unresolved ? path : behind_links, bytes);
}

fs::path platform::write_private_text(std::string_view stem, std::string_view extension,
                                      std::string_view text)
{
    std::string name = (temporary_folder() / stem).native() + ".XXXXXX";
    name += extension;
    // Replaces the six X in name itself, and needs the length of the ending to find them: 5 for
    // ".html".
    const int file = ::mkostemps(name.data(), int(extension.size()), O_CLOEXEC); // created anew, mode 0600
    if (file < 0) return {};
    if (!write_and_close(file, std::as_bytes(std::span(text)))) return name;
    ::unlink(name.c_str());
    return {};
}
