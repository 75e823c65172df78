/*
 * Checks the Windows file dialog with a real window as its host: the dialog belongs to the host,
 * disables it while open, and delivers nothing when cancelled. The test runs the message loop
 * itself between its checks, as a host would.
 */
#include "platform/dialogs.h"

#include <gtest/gtest.h>

#include <windows.h>

namespace
{
// Dispatches this thread's messages until the condition holds, and gives up after 20 seconds so
// that a missing dialog fails the test instead of hanging it.
template <class Condition> bool run_until(Condition reached)
{
    const auto end = ::GetTickCount64() + 20000;
    for (MSG message; !reached(); ::Sleep(1)) {
        if (::GetTickCount64() > end) return false;
        while (::PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) ::DispatchMessageW(&message);
    }
    return true;
}

// Returns the visible window that the given one owns, or null. The callback returns false once it
// has found one, which ends the enumeration.
HWND dialog_of(HWND owner)
{
    std::pair search(owner, HWND());
    const auto look = [](HWND window, LPARAM found) -> BOOL {
        auto& [owner, dialog] = *reinterpret_cast<decltype(search)*>(found);
        if (::GetWindow(window, GW_OWNER) == owner && ::IsWindowVisible(window)) dialog = window;
        return !dialog;
    };
    ::EnumWindows(look, LPARAM(&search));
    return search.second;
}
}

// It may even close its window, with the plug-in in it.
TEST(Dialogs, ForFilesStayInFrontOfTheHostWhichGoesOn)
{
    const HWND host = ::CreateWindowW(L"STATIC", L"", WS_POPUP | WS_VISIBLE, 0, 0, 300, 200, nullptr, nullptr,
                                      nullptr, nullptr);
    // The folder dialog comes last because its turn destroys the host, which no later turn could
    // use.
    for (const bool is_for_folder : {false, true}) {
        ::SetActiveWindow(host);
        int choices = 0;
        const auto take = [&](auto&) { ++choices; };
        ASSERT_TRUE(PlatformDialogs::promptFileOpen("C:\\", ".scl", "Scales", take, is_for_folder));
        HWND dialog = nullptr;
        ASSERT_TRUE(run_until([&] { return (dialog = dialog_of(host)) != nullptr; }));
        EXPECT_FALSE(::IsWindowEnabled(host));
        if (is_for_folder) ::DestroyWindow(host);
        ::PostMessageW(dialog, WM_COMMAND, IDCANCEL, 0);
        // The dialog must still close on a cancel after its owner was destroyed.
        EXPECT_TRUE(run_until([&] { return !::IsWindow(dialog); }));
        PlatformDialogs::deliver_choices();
        EXPECT_EQ(choices, 0);
    }
}
