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
    // JUCE paints when the screen is refreshed. Remote sessions and some drivers never say so:
    // then this does it.
    void timerCallback() override
    {
        for (int i = juce::ComponentPeer::getNumPeers(); --i >= 0;)
            juce::ComponentPeer::getPeer(i)->performAnyPendingRepaintsNow();
    }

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
