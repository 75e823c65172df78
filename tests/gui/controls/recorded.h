/*
 * Puts its own functions in place of a control's four callbacks and gathers what they tell until
 * take() empties the text. They hold its address, so it must stay where it is as long as the
 * control may call them.
 */
#pragma once

#include "common/base/numbers.h"
#include "gui/controls/value_control.h"

#include <string>

// What a control tells of its user, as text: "[ 0.50 0.75 ] ".
struct Recorded
{
    std::string told;
    bool take_clicks = false;

    explicit Recorded(ValueControl& control)
    {
        control.onBeginEdit = [this] { told += "[ "; };
        control.onChange = [this, &control] { told += fixed_text(control.getValue(), 2) + " "; };
        control.onEndEdit = [this] { told += "] "; };
        control.onModifierClick = [this](const juce::MouseEvent&) {
            told += "menu ";
            return take_clicks;
        };
    }
    std::string take() { return std::exchange(told, {}); }
};
