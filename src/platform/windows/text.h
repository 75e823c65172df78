#pragma once

#include <string>
#include <string_view>

// Texts on their way to the system's calls and back. Bytes that are no text become U+FFFD: a patch with a
// damaged name still has to be named in a message.
namespace PlatformDialogs
{
std::wstring utf8ToWide(std::string_view);
std::string wideToUtf8(std::wstring_view);
}
