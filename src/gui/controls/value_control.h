#pragma once

#include "gui/skin/skin_consuming_component.h"
#include "gui/window/cursor_control.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

// A control of the editor that shows one value from 0 to 1. What the value belongs to is known to whoever
// made the control, who hears of everything that its user does.
class ValueControl : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    int parameter = -1; // in the patch, if the value is one's

    // onChange comes between the other two, which may come without it. None may delete the control.
    std::function<void()> onBeginEdit, onChange, onEndEdit;

    // A press that isn't plainly the left button's: opens menus, for instance. Answers whether it was taken.
    std::function<bool(const juce::MouseEvent&)> onModifierClick;

    float getValue() const { return value; }
    virtual void setValue(float); // from outside: calls nobody

    // Between onBeginEdit and onEndEdit. Whoever takes the control away ends that first.
    bool isBeingEdited() const { return isEdited; }
    void endOpenEdit();

    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;

protected:
    // Every press begins with this. True: the press is no business of the control's any more. Where a double
    // click brings back the default value, it is asked about too.
    bool isTakenByMenu(const juce::MouseEvent&, bool has_double_click = false);

    // The user's doings, as one call each.
    void beginEdit();
    void change(float new_value);
    void endEdit();
    void editOnce(float new_value)
    {
        beginEdit();
        change(new_value);
        endEdit();
    }

    float value = 0.f;
    bool hovered = false;
    Ovrin::UI::CursorControlAdapter cursor; // of those that are dragged

private:
    bool isEdited = false;
};

// The same press, had it come with other keys and buttons or as another click in a row.
juce::MouseEvent changed_press(const juce::MouseEvent&, juce::ModifierKeys, int clicks);

// Turns of a mouse's wheel in notches, upwards and to the right positive. Touchpads turn by fractions: whole
// notches are collected from them.
class WheelNotches
{
public:
    static float turned(const juce::MouseWheelDetails&);
    int collect(const juce::MouseWheelDetails&);

private:
    float collected = 0.f;
};

// A control's choices as values from 0 to 1: the first is 0, the last 1.
constexpr float value_of_cell(int cell, int cells)
{
    return cells > 1 ? static_cast<float>(cell) / static_cast<float>(cells - 1) : 0.f;
}
constexpr int cell_of_value(float value, int cells) // the nearest
{
    return cells > 1 ? static_cast<int>(static_cast<float>(cells - 1) * value + 0.5f) : 0;
}
