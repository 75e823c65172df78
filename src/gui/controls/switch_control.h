#pragma once

#include "gui/controls/sheet_control.h"

// A button that is on or off, or one that goes through a number of choices. Its sheet has a frame for off and
// one for on, or else one for no choice and one for each.
class CSwitchControl final : public SheetControl
{
public:
    using SheetControl::SheetControl;

    bool opensMenu = false; // a click changes nothing, it goes to onModifierClick like all others

    void setValue(float) override; // on above 0.5
    bool isOn() const { return value > 0.5f; }

    void setChoices(int count, int chosen); // makes it one of those; there may be none at present
    int getChoice() const { return choice; }

    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    void step(int by);

    std::optional<int> choices;
    int choice = 0;
    WheelNotches wheel;
};
