#pragma once

// JUCE's own access to the X server, which it keeps from the names of its other headers.
#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include <juce_gui_basics/juce_gui_basics.h>
