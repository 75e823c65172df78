#pragma once

#include "gui/controls/value_control.h"

// A picture that is off or on, and changes when it is clicked. Or one with a row for each of several values,
// which a click and the wheel step through.
class CSwitchControl final : public ValueControl
{
public:
    // Without a picture of its own it shows the one that its skin gives it.
    explicit CSwitchControl(CScalableBitmap* picture = nullptr) : picture(picture) {}

    bool isOn() const { return value > 0.5f; }

    // For several values, of which none may be chosen (row 0). Which one follows a step is up to whoever
    // hears of the change: they take the step, 1 or -1, and set the row.
    void setRow(int new_row, int new_count);
    int takeStep() { return std::exchange(step, 0); }

    bool opensMenu = false; // a click changes nothing, it goes to onModifierClick like all others

    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    void onSkinChanged() override;

    CScalableBitmap *picture = nullptr, *hover_picture = nullptr;
    int row = 0, count = 0, step = 0;
    bool has_rows = false;
    WheelNotches notches;
};
