#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// Gives a component the keyboard, now and once more a moment later: some window managers give it back to the
// host's window with each click, and JUCE then returns it to whichever component had it before.
inline void take_keyboard(juce::Component& component)
{
    component.grabKeyboardFocus();
    juce::MessageManager::callAsync([component = juce::Component::SafePointer(&component)] {
        if (component && component->isShowing()) component->grabKeyboardFocus();
    });
}
