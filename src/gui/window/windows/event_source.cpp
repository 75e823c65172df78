/*
 * Connects the editor to Windows' own events. The object that open returns holds a timer, which
 * calls handle_late_events 40 times a second, and a hook that rewrites thumb-button messages for
 * JUCE's windows. Both last as long as that object does. The hook is installed with the module
 * handle that DllMain has stored when the library was loaded.
 */
#include "gui/window/event_source.h"

#include <windows.h>

#include <juce_audio_plugin_client/utility/juce_WindowsHooks.h>

namespace
{
// JUCE knows three buttons. Those at the thumb do what the middle one does.
class ThumbButtons
{
public:
    ~ThumbButtons() { UnhookWindowsHookEx(hook); }

private:
    static bool is_ours(HWND window)
    {
        for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
            if (juce::ComponentPeer::getPeer(i)->getNativeHandle() == window) return true;
        return false;
    }
    // Runs as this thread takes a message from its queue and edits it in place, so the window
    // procedure gets the changed one.
    static LRESULT CALLBACK complete(int code, WPARAM removal, LPARAM address)
    {
        MSG& message = *reinterpret_cast<MSG*>(address);
        const bool is_press = message.message == WM_XBUTTONDOWN;
        if (code == HC_ACTION && (is_press || message.message == WM_XBUTTONUP) && is_ours(message.hwnd)) {
            message.message = is_press ? WM_MBUTTONDOWN : WM_MBUTTONUP;
            // The high word says which thumb button it was, and a middle-button message has no
            // such thing, so only the low word stays. A press with 0x00010020 becomes 0x0030.
            message.wParam = GET_KEYSTATE_WPARAM(message.wParam) | (is_press ? MK_MBUTTON : 0);
        }
        return CallNextHookEx(nullptr, code, removal, address);
    }

    const HHOOK hook =
        SetWindowsHookExW(WH_GETMESSAGE, complete, HINSTANCE(juce::Process::getCurrentModuleInstanceHandle()),
                          GetCurrentThreadId());
};

class WindowsEvents final : public EventSource, private juce::Timer
{
public:
    WindowsEvents() { startTimerHz(40); }

private:
    void timerCallback() override { handle_late_events(); }

    juce::WindowsHooks hooks; // else the host takes the keys that are typed into our text fields
    ThumbButtons thumbButtons;
};
}

// Call it on the thread that runs the windows, since the hook sees the messages of that thread
// only.
std::unique_ptr<EventSource> EventSource::open(Steinberg::IPlugFrame*)
{
    return std::make_unique<WindowsEvents>();
}

void EventSource::begin() {}
void EventSource::end() {}

bool give_key_to_host(juce::ComponentPeer&, const juce::KeyPress&)
{
    return false;
}

extern "C" BOOL WINAPI DllMain(HINSTANCE module, DWORD reason, LPVOID)
{
    if (reason == DLL_PROCESS_ATTACH) juce::Process::setCurrentModuleInstanceHandle(module);
    return TRUE;
}
