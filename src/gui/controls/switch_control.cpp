/*
 * Keeps a button's state, on or off or one of several choices, and turns clicks and wheel notches
 * into edits.
 */
#include "gui/controls/switch_control.h"

#include <algorithm>

void CSwitchControl::setValue(float new_value)
{
    SheetControl::setValue(new_value > 0.5f ? 1.f : 0.f);
}

void CSwitchControl::setChoices(int count, int chosen)
{
    choices = std::max(0, count);
    // An empty range would make the upper bound -1, which clamp doesn't allow.
    choice = std::clamp(chosen, 0, std::max(0, count - 1));
    repaint();
}

void CSwitchControl::paint(juce::Graphics& g)
{
    // Unset choices mean on or off, frames 0 and 1. With choices, frame 0 is for none, so choice 2
    // shows frame 3.
    const int frame = !choices ? isOn() : *choices ? choice + 1 : 0;
    for (auto* bitmap : {sheet.image, hovered ? sheet.hover : nullptr})
        if (bitmap) bitmap->draw(g, getLocalBounds().toFloat(), {0.f, float(frame * getHeight())});
}

void CSwitchControl::mouseDown(const juce::MouseEvent& event)
{
    if (isTakenByMenu(event) || !event.mods.isLeftButtonDown()) return;
    if (opensMenu) {
        if (onModifierClick) onModifierClick(event);
    }
    else if (choices)
        step(1);
    else
        editOnce(isOn() ? 0.f : 1.f);
}

void CSwitchControl::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& details)
{
    if (!choices || !*choices) return SheetControl::mouseWheelMove(event, details);
    if (const int notches = wheel.collect(details)) step(notches);
}

void CSwitchControl::step(int by)
{
    if (!*choices) return;
    // A remainder can be negative: from choice 0 of 4, one step back gives -1, then 3.
    choice = ((choice + by) % *choices + *choices) % *choices;
    // The value stays as it is; listeners read getChoice.
    editOnce(value);
}
