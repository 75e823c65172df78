#include "gui/controls/switch_control.h"

void CSwitchControl::onSkinChanged()
{
    if (skin && skin_control) picture = skin->backgroundBitmapForControl(skin_control, bitmaps);
    hover_picture =
        skin ? skin->hoverBitmapOverlayForBackgroundBitmap(picture, bitmaps, Ovrin::UI::Skin::HOVER)
             : nullptr;
    repaint();
}

void CSwitchControl::setRow(int new_row, int new_count)
{
    has_rows = true;
    row = new_row;
    count = new_count;
    repaint();
}

void CSwitchControl::paint(juce::Graphics& g)
{
    const auto place = getLocalBounds().toFloat();
    const juce::Point<float> frame(0.f, place.getHeight() * float(has_rows ? row : isOn()));
    if (picture) picture->draw(g, place, frame);
    if (hovered && hover_picture) hover_picture->draw(g, place, frame);
}

void CSwitchControl::mouseDown(const juce::MouseEvent& event)
{
    if (opensMenu) {
        if (const auto open = onModifierClick) open(event); // it may delete the control
        return;
    }
    if (isTakenByMenu(event) || !event.mods.isLeftButtonDown()) return;
    step = 1;
    editOnce(has_rows ? value : isOn() ? 0.f : 1.f);
}

void CSwitchControl::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    if (!has_rows || count == 0) return juce::Component::mouseWheelMove(event, wheel);
    const int turn = notches.collect(wheel);
    if (turn == 0) return;
    step = turn > 0 ? 1 : -1;
    editOnce(value);
}
