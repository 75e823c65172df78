#include "platform/files.h"

#include "platform/replace_file.h"
#include "platform/windows/text.h"

#include <algorithm>
#include <atomic>
#include <random>

#include <windows.h>

namespace fs = std::filesystem;

namespace
{
constexpr DWORD share_all = FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE;

// In the terms of all systems: the user reads the same message, and not one in this system's code page.
std::error_code last_error()
{
    const std::error_code error(int(::GetLastError()), std::system_category());
    const auto condition = error.default_error_condition();
    return {condition.value(), condition.category()};
}

std::error_code write_all(HANDLE file, std::span<const std::byte> bytes)
{
    while (!bytes.empty()) {
        DWORD written;
        const auto part = DWORD(std::min<std::size_t>(bytes.size(), 64u << 20));
        if (!::WriteFile(file, bytes.data(), part, &written, nullptr)) return last_error();
        bytes = bytes.subspan(written);
    }
    return {};
}

// Full disks and lost network drives may tell only when the data is on its way.
std::error_code write_and_close(HANDLE file, std::span<const std::byte> bytes)
{
    auto error = write_all(file, bytes);
    if (!error && !::FlushFileBuffers(file)) error = last_error();
    if (!::CloseHandle(file) && !error) error = last_error();
    return error;
}

HANDLE create(const fs::path& name)
{
    return ::CreateFileW(name.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW, FILE_ATTRIBUTE_NORMAL, nullptr);
}

// The file that is to be replaced, behind links: itself when there is none yet.
std::error_code find_target(fs::path& path)
{
    const HANDLE file = ::CreateFileW(path.c_str(), GENERIC_WRITE, share_all, nullptr, OPEN_EXISTING,
                                      FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return ::GetLastError() == ERROR_FILE_NOT_FOUND ? std::error_code() : last_error();
    std::wstring name(32768, 0); // no path is longer
    const DWORD length = ::GetFinalPathNameByHandleW(file, name.data(), DWORD(name.size()), 0);
    ::CloseHandle(file);
    name.resize(length);
    if (length) path = name;
    return {};
}

std::error_code replace(fs::path target, std::span<const std::byte> bytes)
{
    if (const auto error = find_target(target)) return error;
    static std::atomic<unsigned> count{0};
    fs::path name;
    HANDLE file = INVALID_HANDLE_VALUE;
    for (int tries = 0; tries < 100 && file == INVALID_HANDLE_VALUE; ++tries) {
        name = target.parent_path() / (".ovrin-" + std::to_string(::GetCurrentProcessId()) + "-" +
                                       std::to_string(count++) + ".part");
        file = create(name);
        if (file == INVALID_HANDLE_VALUE && ::GetLastError() != ERROR_FILE_EXISTS) break;
    }
    if (file == INVALID_HANDLE_VALUE) return last_error();
    auto error = write_and_close(file, bytes);
    if (!error &&
        !::MoveFileExW(name.c_str(), target.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH))
        error = last_error();
    if (error) ::DeleteFileW(name.c_str());
    return error;
}
}

fs::path platform::path_from_utf8(std::string_view text)
{
    return fs::path(PlatformDialogs::utf8ToWide(text)).make_preferred();
}

std::string platform::path_to_utf8(const fs::path& path)
{
    return PlatformDialogs::wideToUtf8(path.native());
}

bool platform::is_possible_name(std::string_view name)
{
    if (name.find_first_not_of(". ") == name.npos || name.find_first_of("<>:\"|?*") != name.npos)
        return false;
    wchar_t path[MAX_PATH] = {}; // that of a device, as "aux", which is found in every folder
    ::GetFullPathNameW((L"C:\\" + path_from_utf8(name).native()).c_str(), MAX_PATH, path, nullptr);
    return !std::wstring_view(path).starts_with(L"\\\\.\\");
}

fs::path platform::path_in(const fs::path& folder, std::string_view name)
{
    name = name.substr(0, name.find_last_not_of(". ") + 1); // the system doesn't see what follows
    const fs::path path = folder / path_from_utf8(name);
    WIN32_FIND_DATAW found;
    const HANDLE search = ::FindFirstFileW(path.c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return path;
    ::FindClose(search);
    return folder / found.cFileName;
}

std::optional<platform::FileVersion> platform::version_of(const fs::path& path)
{
    const HANDLE file = ::CreateFileW(path.c_str(), FILE_READ_ATTRIBUTES, share_all, nullptr, OPEN_EXISTING,
                                      FILE_FLAG_BACKUP_SEMANTICS, nullptr); // behind links
    if (file == INVALID_HANDLE_VALUE) return {};
    BY_HANDLE_FILE_INFORMATION known;
    const bool is_known = ::GetFileInformationByHandle(file, &known);
    ::CloseHandle(file);
    if (!is_known) return {};
    const auto whole = [](DWORD high, DWORD low) { return std::uint64_t(high) << 32 | low; };
    return FileVersion{
        std::int64_t(whole(known.ftLastWriteTime.dwHighDateTime, known.ftLastWriteTime.dwLowDateTime)),
        whole(known.nFileSizeHigh, known.nFileSizeLow)};
}

std::error_code platform::replace_file(const fs::path& path, std::span<const std::byte> bytes)
{
    // Virus scanners, indexers and other instances hold on to a file for a moment.
    const auto is_in_use = [](const std::error_code& error) {
        return error == std::errc::device_or_resource_busy || error == std::errc::permission_denied;
    };
    auto error = replace(path, bytes);
    for (int tries = 0; is_in_use(error) && tries < 10; ++tries) {
        ::Sleep(10);
        error = replace(path, bytes);
    }
    return error;
}

// The temporary folder belongs to the user.
fs::path platform::write_private_text(std::string_view stem, std::string_view extension,
                                      std::string_view text)
{
    std::random_device random;
    const std::string name = std::string(stem) + "." + std::to_string(random()) + std::to_string(random());
    const fs::path path = temporary_folder() / path_from_utf8(name + std::string(extension));
    const HANDLE file = create(path);
    if (file == INVALID_HANDLE_VALUE) return {};
    std::string lines; // end here as in every text file of this system
    for (const char c : text) lines.append(c == '\n' ? "\r\n" : std::string_view(&c, 1));
    if (!write_and_close(file, std::as_bytes(std::span(lines)))) return path;
    ::DeleteFileW(path.c_str());
    return {};
}
