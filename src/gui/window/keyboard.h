#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// Gives a component the keyboard, and for a moment sees to it that the component keeps it: hosts and window
// managers answer each click by giving it to the host's window, often after we have taken it.
void take_keyboard(juce::Component&);
