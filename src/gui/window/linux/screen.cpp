#include "gui/window/window_zoom.h"

#include <juce_gui_basics/juce_gui_basics.h>

// JUCE would start other programs to tell them apart.
juce::Rectangle<int> getScreenDimensions(const juce::Component&)
{
    return juce::Desktop::getInstance().getDisplays().getTotalBounds(false);
}

// The zoom says all, whatever hosts tell.
float scale_on_screen(void*, float)
{
    return 1.f;
}
