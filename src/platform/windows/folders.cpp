#include "platform/files.h"

#include <cstdio>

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
    return name;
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
