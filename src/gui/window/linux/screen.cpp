#include "gui/window/window_zoom.h"

#include <juce_gui_basics/juce_gui_basics.h>

juce::Rectangle<int> getScreenDimensions()
{
    return juce::Desktop::getInstance().getDisplays().getTotalBounds(false);
}

// The zoom says all, whatever hosts tell.
float scale_on_screen(void*, float)
{
    return 1.f;
}
