#include "gui/window/window_zoom.h"

#include <windows.h>

#include <juce_gui_basics/juce_gui_basics.h>

namespace juce
{
double getScaleFactorForWindow(HWND); // which its headers don't have
}

// JUCE knows whether there is one, but counts in larger units for some hosts.
juce::Rectangle<int> getScreenDimensions()
{
    if (juce::Desktop::getInstance().getDisplays().displays.isEmpty()) return {};
    return {::GetSystemMetrics(SM_XVIRTUALSCREEN), ::GetSystemMetrics(SM_YVIRTUALSCREEN),
            ::GetSystemMetrics(SM_CXVIRTUALSCREEN), ::GetSystemMetrics(SM_CYVIRTUALSCREEN)};
}

float scale_on_screen(void* host_window, float told)
{
    if (told > 0.f) return told;
    const auto scale = float(juce::getScaleFactorForWindow(HWND(host_window)));
    return scale > 0.f ? scale : 1.f;
}
