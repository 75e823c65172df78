#include "platform/windows/text.h"

#include <windows.h>

std::wstring PlatformDialogs::utf8ToWide(std::string_view text)
{
    const int size = int(text.size());
    std::wstring wide(std::size_t(::MultiByteToWideChar(CP_UTF8, 0, text.data(), size, nullptr, 0)), 0);
    ::MultiByteToWideChar(CP_UTF8, 0, text.data(), size, wide.data(), int(wide.size()));
    return wide;
}

std::string PlatformDialogs::wideToUtf8(std::wstring_view wide)
{
    const int size = int(wide.size());
    const auto convert = [&](char* to, int room) {
        return ::WideCharToMultiByte(CP_UTF8, 0, wide.data(), size, to, room, nullptr, nullptr);
    };
    std::string text(std::size_t(convert(nullptr, 0)), 0);
    convert(text.data(), int(text.size()));
    return text;
}
