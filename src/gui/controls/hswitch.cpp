#include "gui/controls/hswitch.h"

#include <algorithm>

using Property = Ovrin::Skin::Component;

void CHSwitch2::onSkinChanged()
{
    SheetControl::onSkinChanged();
    rows = std::max(1, skin_number(Property::ROWS).value_or(rows));
    columns = std::max(1, skin_number(Property::COLUMNS).value_or(columns));
    frame_offset = skin_number(Property::FRAME_OFFSET).value_or(frame_offset);
    draggable = skin_number(Property::DRAGGABLE_HSWITCH).value_or(draggable);
}

void CHSwitch2::paint(juce::Graphics& g)
{
    const auto draw = [&](CScalableBitmap& bitmap, int cell) {
        bitmap.draw(g, getLocalBounds().toFloat(), {0.f, float(cell + frame_offset) * float(getHeight())});
    };
    const int chosen = getCellIndex();
    if (sheet.image) draw(*sheet.image, chosen);
    if (!hovered) return;
    if (sheet.hover_on && pointed_cell == chosen)
        draw(*sheet.hover_on, chosen);
    else if (sheet.hover)
        draw(*sheet.hover, pointed_cell);
}

int CHSwitch2::cell_at(juce::Point<float> place) const
{
    const auto index = [](float position, int length, int count) {
        return std::clamp(int(position * float(count) / float(std::max(1, length))), 0, count - 1);
    };
    return columns * index(place.y, getHeight(), rows) + index(place.x, getWidth(), columns);
}

void CHSwitch2::point_at(juce::Point<float> place)
{
    const int cell = cell_at(place);
    if (cell != std::exchange(pointed_cell, cell)) repaint();
}

void CHSwitch2::mouseEnter(const juce::MouseEvent& event)
{
    pointed_cell = cell_at(event.position);
    SheetControl::mouseEnter(event);
}

void CHSwitch2::mouseMove(const juce::MouseEvent& event)
{
    point_at(event.position);
}

void CHSwitch2::mouseDown(const juce::MouseEvent& event)
{
    if (isTakenByMenu(event) || !event.mods.isLeftButtonDown()) return;
    point_at(event.position);
    const float chosen = value_of_cell(cell_at(event.position), cells());
    if (beginEdit() && change(chosen) && !draggable) endEdit();
}

void CHSwitch2::mouseDrag(const juce::MouseEvent& event)
{
    point_at(event.position);
    const int cell = cell_at(event.position);
    if (isBeingEdited() && cell != getCellIndex()) change(value_of_cell(cell, cells()));
}

void CHSwitch2::mouseUp(const juce::MouseEvent&)
{
    endOpenEdit();
}

// Upwards in a column, to the right elsewhere.
void CHSwitch2::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& details)
{
    if (cells() < 2) return SheetControl::mouseWheelMove(event, details);
    const int notches = wheel.collect(details);
    if (!notches || isBeingEdited()) return;
    const int cell = std::clamp(getCellIndex() + (columns > 1 ? notches : -notches), 0, cells() - 1);
    editOnce(value_of_cell(cell, cells()));
}
