#include "gui/window/event_source.h"

#include <windows.h>

#include <juce_audio_plugin_client/utility/juce_WindowsHooks.h>

namespace
{
class WindowsEvents final : public EventSource, private juce::Timer
{
public:
    WindowsEvents() { startTimerHz(40); }

private:
    void timerCallback() override { handle_late_events(); }

    juce::WindowsHooks hooks; // else the host takes the keys that are typed into our text fields
};
}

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
