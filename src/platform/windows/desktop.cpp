#include "platform/desktop.h"

#include "platform/windows/text.h"

#include <atomic>
#include <thread>

#include <windows.h> // before what needs it

#include <shellapi.h>
#include <shobjidl.h>

using PlatformDialogs::utf8ToWide;
using PlatformDialogs::wideToUtf8;

// A pipe that nobody reads would hold up whoever has a message.
void platform::write_to_error_stream(const std::string& text)
{
    const HANDLE stream = ::GetStdHandle(STD_ERROR_HANDLE);
    DWORD written;
    if (::GetFileType(stream) != FILE_TYPE_PIPE)
        ::WriteFile(stream, text.data(), DWORD(text.size()), &written, nullptr);
}

bool platform::open_with_desktop(const std::string& target)
{
    ::ShellExecuteW(nullptr, L"open", utf8ToWide(target).c_str(), nullptr, nullptr, SW_SHOWNORMAL);
    return true;
}

struct platform::FileChooser::State
{
    std::string path;
    std::atomic<bool> is_answered{false};
};

namespace
{
struct Release
{
    void operator()(IUnknown* object) const { object->Release(); }
};
template <class Interface> using Object = std::unique_ptr<Interface, Release>;

struct Question
{
    HWND owner;
    std::wstring folder, pattern, description;
    bool is_for_folder;
};

Object<IFileOpenDialog> make_dialog(const Question& question)
{
    IFileOpenDialog* made = nullptr;
    ::CoCreateInstance(CLSID_FileOpenDialog, nullptr, CLSCTX_INPROC_SERVER, IID_PPV_ARGS(&made));
    Object<IFileOpenDialog> dialog(made);
    if (!dialog) return dialog;
    FILEOPENDIALOGOPTIONS options = 0;
    dialog->GetOptions(&options);
    options |= FOS_FORCEFILESYSTEM | FOS_NOCHANGEDIR; // the current folder is the host's
    dialog->SetOptions(options | (question.is_for_folder ? FOS_PICKFOLDERS : FOS_FILEMUSTEXIST));
    const COMDLG_FILTERSPEC filter{question.description.c_str(), question.pattern.c_str()};
    if (question.is_for_folder)
        dialog->SetTitle(L"Browse for folder...");
    else
        dialog->SetFileTypes(1, &filter);
    IShellItem* start = nullptr;
    ::SHCreateItemFromParsingName(question.folder.c_str(), nullptr, IID_PPV_ARGS(&start));
    if (const Object<IShellItem> folder(start); folder) dialog->SetFolder(folder.get());
    return dialog;
}

std::string ask(const Question& question)
{
    const auto dialog = make_dialog(question);
    IShellItem* chosen = nullptr;
    if (!dialog || FAILED(dialog->Show(question.owner)) || FAILED(dialog->GetResult(&chosen))) return {};
    const Object<IShellItem> item(chosen);
    wchar_t* name = nullptr;
    if (FAILED(item->GetDisplayName(SIGDN_FILESYSPATH, &name))) return {};
    const std::string path = wideToUtf8(name);
    ::CoTaskMemFree(name);
    return path;
}

// The host may close the module while the user chooses: the thread that waits for them needs it, for good.
void keep_module()
{
    HMODULE module;
    ::GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_PIN,
                         reinterpret_cast<const wchar_t*>(&keep_module), &module);
}
}

// The dialog of this system waits for the user, and handles the host's messages meanwhile: on our thread the
// host could remove the plug-in from inside our call. It stays in front of the window that is in use now.
bool platform::FileChooser::open(const std::string& folder, const std::string& extension,
                                 const std::string& description, bool choose_folder)
{
    keep_module();
    state = std::make_shared<State>();
    std::thread([state = state,
                 question = Question{::GetActiveWindow(), utf8ToWide(folder), utf8ToWide("*" + extension),
                                     utf8ToWide(description), choose_folder}] {
        ::CoInitializeEx(nullptr, COINIT_APARTMENTTHREADED);
        state->path = ask(question);
        ::CoUninitialize();
        state->is_answered = true;
    }).detach();
    return true;
}

std::optional<std::string> platform::FileChooser::answer()
{
    return state->is_answered ? std::optional(state->path) : std::nullopt;
}
