/*
 * Shows and edits a value as one cell of a grid, numbered along the rows from the top left. Mouse
 * positions become cells, cells become values, and the edit opened by a press lasts until the
 * release if the switch is draggable. The cell under the mouse is kept apart from the chosen one,
 * for the hover pictures.
 */
#include "gui/controls/hswitch.h"

#include <algorithm>

using Property = Ovrin::Skin::Component;

void CHSwitch2::onSkinChanged()
{
    SheetControl::onSkinChanged();
    // At least one row and column, whatever the skin says: cellAt clamps to count - 1, which
    // mustn't be negative.
    rows = std::max(1, skinNumber(Property::ROWS).value_or(rows));
    columns = std::max(1, skinNumber(Property::COLUMNS).value_or(columns));
    frameOffset = skinNumber(Property::FRAME_OFFSET).value_or(frameOffset);
    draggable = skinNumber(Property::DRAGGABLE_HSWITCH).value_or(draggable);
}

void CHSwitch2::paint(juce::Graphics& g)
{
    const auto draw = [&](CScalableBitmap& bitmap, int cell) {
        // Frames lie below each other, each as high as the control. With an offset of 4 and a
        // height of 20, cell 2 starts at 120.
        bitmap.draw(g, getLocalBounds().toFloat(), {0.f, float(cell + frameOffset) * float(getHeight())});
    };
    const int chosen = getCellIndex();
    if (sheet.image) draw(*sheet.image, chosen);
    if (!hovered) return;
    if (sheet.hover_on && pointedCell == chosen)
        draw(*sheet.hover_on, chosen);
    else if (sheet.hover)
        draw(*sheet.hover, pointedCell);
}

int CHSwitch2::cellAt(juce::Point<float> place) const
{
    const auto index = [](float position, int length, int count) {
        // With a length of 60 and 3 cells, position 45 gives 2.25 and so cell 2. Positions outside
        // go to the nearest cell.
        return std::clamp(int(position * float(count) / float(std::max(1, length))), 0, count - 1);
    };
    return columns * index(place.y, getHeight(), rows) + index(place.x, getWidth(), columns);
}

void CHSwitch2::pointAt(juce::Point<float> place)
{
    const int cell = cellAt(place);
    if (cell != std::exchange(pointedCell, cell)) repaint();
}

void CHSwitch2::mouseEnter(const juce::MouseEvent& event)
{
    pointedCell = cellAt(event.position);
    SheetControl::mouseEnter(event);
}

void CHSwitch2::mouseMove(const juce::MouseEvent& event)
{
    pointAt(event.position);
}

void CHSwitch2::mouseDown(const juce::MouseEvent& event)
{
    if (isTakenByMenu(event) || !event.mods.isLeftButtonDown()) return;
    pointAt(event.position);
    const float chosen = value_of_cell(cellAt(event.position), cells());
    beginEdit();
    change(chosen);
    // With the edit closed at once, mouseDrag finds none open and changes nothing.
    if (!draggable) endEdit();
}

void CHSwitch2::mouseDrag(const juce::MouseEvent& event)
{
    pointAt(event.position);
    const int cell = cellAt(event.position);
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
    // Stops at the ends instead of going round.
    const int cell = std::clamp(getCellIndex() + (columns > 1 ? notches : -notches), 0, cells() - 1);
    editOnce(value_of_cell(cell, cells()));
}
