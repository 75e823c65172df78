#include "platform/desktop.h"

#include "platform/windows/text.h"

#include <windows.h> // before what needs it

#include <commdlg.h>
#include <shellapi.h>
#include <shlobj.h>

using PlatformDialogs::utf8ToWide;
using PlatformDialogs::wideToUtf8;

namespace
{
// As the host's main thread does. Any other, above all the one that plays, must not wait for the user.
bool this_thread_shows_windows()
{
    bool shows = false;
    const auto look = [](HWND window, LPARAM found) -> BOOL {
        if (::IsWindowVisible(window)) *reinterpret_cast<bool*>(found) = true;
        return TRUE;
    };
    ::EnumThreadWindows(::GetCurrentThreadId(), look, LPARAM(&shows));
    return shows;
}

// The host may close the module while the user chooses: what waits for the answer has to stay, for good.
void keep_module()
{
    HMODULE module;
    ::GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_PIN,
                         reinterpret_cast<const wchar_t*>(&keep_module), &module);
}

std::wstring choose_file(const std::string& folder, const std::string& extension,
                         const std::string& description)
{
    const std::wstring filter = utf8ToWide(description + '\0' + "*" + extension + '\0');
    const std::wstring start = utf8ToWide(folder);
    wchar_t path[1024] = {};
    OPENFILENAMEW dialog{};
    dialog.lStructSize = sizeof dialog;
    dialog.hwndOwner = ::GetActiveWindow(); // else that one could cover the dialog
    dialog.lpstrFilter = filter.c_str();
    dialog.lpstrFile = path;
    dialog.nMaxFile = std::size(path);
    dialog.lpstrInitialDir = start.c_str();
    dialog.Flags = OFN_FILEMUSTEXIST | OFN_PATHMUSTEXIST;
    dialog.Flags |= OFN_NOCHANGEDIR; // the current folder is the host's
    return ::GetOpenFileNameW(&dialog) ? path : L"";
}

int CALLBACK select_folder(HWND dialog, UINT message, LPARAM, LPARAM folder)
{
    if (message == BFFM_INITIALIZED) ::SendMessageW(dialog, BFFM_SETSELECTIONW, TRUE, folder);
    return 0;
}

std::wstring choose_folder_from(const std::string& folder)
{
    const std::wstring start = utf8ToWide(folder);
    BROWSEINFOW dialog{};
    dialog.hwndOwner = ::GetActiveWindow();
    dialog.lpszTitle = L"Browse for folder...";
    dialog.ulFlags = BIF_RETURNONLYFSDIRS | BIF_NEWDIALOGSTYLE;
    dialog.lpfn = select_folder;
    dialog.lParam = LPARAM(start.c_str());
    const auto item = ::SHBrowseForFolderW(&dialog);
    if (!item) return {};
    wchar_t path[MAX_PATH] = {};
    ::SHGetPathFromIDListW(item, path);
    ::CoTaskMemFree(item);
    return path;
}
}

std::optional<int> platform::show_message_box(PlatformDialogs::Kind kind, const std::string& message,
                                              const std::string& title)
{
    if (!this_thread_shows_windows()) return {};
    const UINT style = kind == PlatformDialogs::Kind::error  ? MB_ICONERROR
                       : kind == PlatformDialogs::Kind::info ? MB_ICONINFORMATION
                                                             : MB_ICONQUESTION | MB_YESNO;
    keep_module();
    const int answer =
        ::MessageBoxW(::GetActiveWindow(), utf8ToWide(message).c_str(), utf8ToWide(title).c_str(), style);
    return answer == IDYES ? 0 : 1;
}

// A pipe that nobody reads would hold up whoever has a message.
void platform::write_to_error_stream(const std::string& text)
{
    const HANDLE stream = ::GetStdHandle(STD_ERROR_HANDLE);
    DWORD written;
    if (::GetFileType(stream) != FILE_TYPE_PIPE)
        ::WriteFile(stream, text.data(), DWORD(text.size()), &written, nullptr);
}

void platform::open_with_desktop(const std::string& target)
{
    ::ShellExecuteW(nullptr, L"open", utf8ToWide(target).c_str(), nullptr, nullptr, SW_SHOWNORMAL);
}

// The dialogs of this system return when the user has chosen: the answer lies ready for whoever asks.
struct platform::FileChooser::State
{
    std::string path;
};

bool platform::FileChooser::open(const std::string& folder, const std::string& extension,
                                 const std::string& description, bool choose_folder)
{
    keep_module();
    state = std::make_shared<State>();
    state->path =
        wideToUtf8(choose_folder ? choose_folder_from(folder) : choose_file(folder, extension, description));
    return true;
}

std::optional<std::string> platform::FileChooser::answer()
{
    return state->path;
}
