#include "platform/library.h"

#include "platform/windows/text.h"

#include <system_error>

#include <windows.h>

namespace platform
{
// Only from the system's own folder: a library of that name beside a song must not get into the host.
Library::Library(const char* name)
    : handle(::LoadLibraryExW(PlatformDialogs::utf8ToWide(std::string("LIB") + name + ".dll").c_str(),
                              nullptr, LOAD_LIBRARY_SEARCH_SYSTEM32))
{
}

Library::Library(const std::filesystem::path& file, std::string* why_not)
    : handle(::LoadLibraryExW(std::filesystem::absolute(file).make_preferred().c_str(), nullptr,
                              LOAD_WITH_ALTERED_SEARCH_PATH))
{
    if (!handle && why_not) *why_not = std::system_category().message(int(::GetLastError()));
}

Library::~Library()
{
    if (handle) ::FreeLibrary(HMODULE(handle));
}

Library::AnyFunction Library::find(const char* name) const
{
    return handle ? reinterpret_cast<AnyFunction>(::GetProcAddress(HMODULE(handle), name)) : nullptr;
}
}
