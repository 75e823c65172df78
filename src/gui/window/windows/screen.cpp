/*
 * Finds the area of the monitor that a window is on, and the scale to draw at. The area falls back
 * to the whole virtual screen when the window has no peer yet. The scale weighs what the host told
 * against what JUCE reads from the window.
 */
#include "gui/window/window_zoom.h"

#include <cmath>

#include <windows.h>

#include <juce_gui_basics/juce_gui_basics.h>

namespace juce
{
double getScaleFactorForWindow(HWND); // which its headers don't have
}

// JUCE knows whether there is one, but counts in larger units for some hosts.
juce::Rectangle<int> getScreenDimensions(const juce::Component& window)
{
    if (juce::Desktop::getInstance().getDisplays().displays.isEmpty()) return {};
    const auto* peer = window.getPeer();
    MONITORINFO screen{};
    screen.cbSize = sizeof screen;
    if (peer && ::GetMonitorInfo(::MonitorFromWindow(HWND(peer->getNativeHandle()), MONITOR_DEFAULTTONEAREST),
                                 &screen))
    {
        const RECT& area = screen.rcMonitor;
        return {area.left, area.top, area.right - area.left, area.bottom - area.top};
    }
    return {::GetSystemMetrics(SM_XVIRTUALSCREEN), ::GetSystemMetrics(SM_YVIRTUALSCREEN),
            ::GetSystemMetrics(SM_CXVIRTUALSCREEN), ::GetSystemMetrics(SM_CYVIRTUALSCREEN)};
}

float scale_on_screen(void* host_window, float told)
{
    const auto screens_own = float(juce::getScaleFactorForWindow(HWND(host_window)));
    if (screens_own <= 0.f) return told > 0.f ? told : 1.f;
    // Told 2 on a screen of 1.5, the screen wins: 2 is whole and only 0.5 away. Told 1.25 or 3,
    // the host wins.
    const bool is_rounded = told == std::round(told) && std::abs(told - screens_own) < 1.f; // by some hosts
    return told > 0.f && !is_rounded ? told : screens_own;
}
