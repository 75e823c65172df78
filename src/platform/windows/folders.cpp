#include "platform/files.h"

#include <cstdio>
#include <string>
#include <string_view>
#include <utility>

#include <windows.h> // before what needs it

#include <shlobj.h>

namespace fs = std::filesystem;

// Where it is, also while its drive or network share is away.
static fs::path known_folder(const KNOWNFOLDERID& id)
{
    wchar_t* name = nullptr;
    const bool found = SUCCEEDED(::SHGetKnownFolderPath(id, KF_FLAG_DONT_VERIFY, nullptr, &name));
    fs::path folder = found ? fs::path(name) : fs::path();
    ::CoTaskMemFree(name);
    return folder;
}

// Most programs reach no path of more than MAX_PATH characters, and our data may lie some folders below the
// module: where that one is long already, its folders' short names help.
static fs::path within_reach(std::wstring path)
{
    constexpr std::wstring_view of_any_length = LR"(\\?\)"; // some hosts load modules so
    if (path.starts_with(of_any_length)) path.erase(0, of_any_length.size());
    constexpr std::size_t below = 120;
    if (path.size() + below < MAX_PATH) return path;
    const std::wstring whole = std::wstring(of_any_length) + path;
    std::wstring name(whole.size() + 1, 0);
    name.resize(::GetShortPathNameW(whole.c_str(), name.data(), DWORD(name.size())));
    return name.starts_with(of_any_length) ? name.substr(of_any_length.size()) : path;
}

fs::path platform::module_file()
{
    constexpr DWORD from_address =
        GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT;
    const auto here = reinterpret_cast<const wchar_t*>(&platform::module_file);
    HMODULE module;
    if (!::GetModuleHandleExW(from_address, here, &module)) {
        std::printf("GetModuleHandle failed, error = %d\n", int(::GetLastError()));
        return {};
    }
    std::wstring name(32768, 0); // no path is longer
    const DWORD length = ::GetModuleFileNameW(module, name.data(), DWORD(name.size()));
    if (length == 0) std::printf("GetModuleFileName failed, error = %d\n", int(::GetLastError()));
    name.resize(length);
    return within_reach(std::move(name));
}

fs::path platform::common_data_folder()
{
    return known_folder(FOLDERID_ProgramData);
}

fs::path platform::local_data_folder()
{
    return known_folder(FOLDERID_LocalAppData);
}

fs::path platform::documents_folder()
{
    return known_folder(FOLDERID_Documents);
}
