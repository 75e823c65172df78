#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// Also one that was pressed during a drag, whose events know only the button that began it.
inline bool is_right_button_held(const juce::MouseEvent& event)
{
    return event.mods.isRightButtonDown() || juce::ModifierKeys::currentModifiers.isRightButtonDown();
}
