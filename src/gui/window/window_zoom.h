#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <vector>

// How large an editor is drawn, in percent, and what that means for its window, in pixels.
struct WindowZoom
{
    int baseWidth = 904, baseHeight = 569; // at 100 %
    float screenScale = 1.f;               // 2 where everything is twice as large at 100 %
    int minimumZoom = 50;
    static constexpr int largestZoom = 500;
    std::vector<int> levels; // the zooms that a skin was drawn for, ascending; empty: any

    // Within these limits; of a skin's levels the one below it, or 100 where there is none.
    float accepted(float zoom) const;
    juce::Point<int> windowSize(float zoom) const;

    // The host proposes a size: it gets the editor's proportions.
    void constrain(int& width, int& height) const;

    // The zoom for a window that the host has resized: everything is to be seen, to the last pixel. It stays
    // as it is where nobody would see the difference.
    float zoomForWindow(int width, int height, float zoom_now) const;

    // From largest to smallest in steps; the smallest one when even that leaves the part of the screen.
    int largestZoomThatFits(int smallest, int largest, int step, int percent_of_screen,
                            juce::Rectangle<int> screen) const;

    // The largest one that a window takes by itself: with room for the host around it. Without a screen any.
    float largestOnScreen(juce::Rectangle<int> screen) const
    {
        return screen.isEmpty() ? float(largestZoom)
                                : float(largestZoomThatFits(100, largestZoom, 5, 90, screen));
    }
};

// In the pixels of windows: the screen that this one is on, or all together where the system doesn't say
// which. Empty without any.
juce::Rectangle<int> getScreenDimensions(const juce::Component& window);

// How much larger than by the user's zoom a host expects our window to be, where it has said so (else 0) or
// where it gives us a window of its own.
float scale_on_screen(void* host_window, float told);
