/*
 * Shows a number and lets it be changed by dragging, clicking or turning the wheel; the mode
 * behind modeNumber supplies its text, range and steps. Drags and wheel turns both go through
 * moveChangesValue(), which adds to position and derives value from it, so movements too small for
 * a step add up. A drag lasts from beginEdit in mouseDown to endEdit in mouseUp, and
 * isBeingEdited() guards everything between.
 */
#include "gui/controls/number_field.h"

#include "common/storage/storage.h"
#include "gui/window/fonts.h"
#include "gui/window/held_buttons.h"

#include <algorithm>

using Property = Ovrin::Skin::Component;

CNumberField::CNumberField(const OvrinStorage* storage, CScalableBitmap* picture)
    : SheetControl(picture), storage(storage)
{
    setMouseCursor(juce::MouseCursor::UpDownResizeCursor);
    setIntValue(60);
}

void CNumberField::onSkinChanged()
{
    SheetControl::onSkinChanged();
    // A skin that names no mode leaves the one set before.
    if (const auto number = skinNumber(Property::NUMBERFIELD_CONTROLMODE)) setControlMode(*number);
}

void CNumberField::setControlMode(int number)
{
    modeNumber = number;
    repaint();
}

void CNumberField::setValue(float new_value)
{
    // Setting the same value again must not touch position, or the part of a step gathered so far
    // would be lost.
    if (new_value == value) return;
    position = new_value;
    SheetControl::setValue(new_value);
}

void CNumberField::setPlayingVoices(int count)
{
    if (count != std::exchange(playingVoices, count)) repaint();
}

std::string CNumberField::text() const
{
    const int octave_offset = storage ? storage->middle_c_octave() : 1;
    return mode().text({value, getIntValue(), playingVoices, octave_offset});
}

void CNumberField::paint(juce::Graphics& g)
{
    for (auto* bitmap : {sheet.image, hovered ? sheet.hover : nullptr})
        if (bitmap) bitmap->draw(g, getLocalBounds().toFloat());
    if (!skin) return;
    const auto color =
        hovered ? skin->propertyValue(skinControl, Property::TEXT_HOVER_COLOR, "numberfield.text.hover")
                : skin->propertyValue(skinControl, Property::TEXT_COLOR, "numberfield.text");
    g.setColour(skin->getColor(color));
    g.setFont(mainLabelFont());
    g.drawText(drawable_text(text()), getLocalBounds().toFloat(), juce::Justification::centred, false);
}

void CNumberField::mouseDown(const juce::MouseEvent& event)
{
    if (modeNumber == NumberFieldMode::off) return;
    if (modeNumber == NumberFieldMode::yes_or_no) { // with any button
        // Turns 0 into 1 and anything else into 0, with no drag to follow.
        editOnce(mode().range.normalized(!getIntValue()));
        return;
    }
    // The second press of a double click begins no edit, so the drag and release after it are
    // ignored.
    if (isTakenByMenu(event, true) || !event.mods.isLeftButtonDown() || cursor.clicks(event) == 2) return;
    cursor.press(event, storage && Ovrin::UI::cursorKeptVisible(*storage));
    // Drops what an earlier drag or wheel turn left over between two steps.
    position = value;
    beginEdit();
}

void CNumberField::mouseDrag(const juce::MouseEvent& event)
{
    if (!isBeingEdited()) return;
    const auto movement = cursor.movement(event);
    float speed = 0.01f;
    if (event.mods.isShiftDown()) speed *= 0.1f;
    if (is_right_button_held(event)) speed *= 0.1f;
    if (modeNumber == NumberFieldMode::note) speed *= 0.4f;
    // Y grows downwards, so it is subtracted to make upward movement raise the number. Ten pixels
    // up add 0.1, with shift 0.01, and for notes 0.04. The value is already the new one when
    // change() is called.
    if (moveChangesValue(speed * (movement.x - movement.y))) change(value);
}

void CNumberField::mouseUp(const juce::MouseEvent& event)
{
    if (!isBeingEdited()) return;
    cursor.release(event);
    endEdit();
}

// A notch is one step, or a channel. Control makes it a hundredth of the way.
void CNumberField::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    if (modeNumber == NumberFieldMode::off) return SheetControl::mouseWheelMove(event, wheel);
    if (isBeingEdited()) return;
    // Eight steps make one channel, as the mode shows integer / 8 + 1: going from 16 to 24 turns
    // "Ch 3" into "Ch 4".
    const float step = event.mods.isCtrlDown()                       ? 0.01f
                       : modeNumber == NumberFieldMode::midi_channel ? 8.f * mode().range.step()
                                                                     : mode().range.step();
    // Quarter notches add up in position until they reach another step, and just then is an edit
    // made.
    if (moveChangesValue(step * WheelNotches::turned(wheel))) editOnce(value);
}

bool CNumberField::moveChangesValue(float by)
{
    const auto& [text, has_steps, range] = mode();
    // The limits are those of the range's end numbers, so position can't run beyond them and a
    // drag back takes effect at once.
    const float least = has_steps ? range.normalized(range.min) : 0.f;
    const float most = has_steps ? range.normalized(range.max) : 1.f;
    position = std::clamp(position + by, least, most);
    // With steps, the value snaps to that of a whole number while position keeps the rest. The
    // result is false as long as the same number comes out.
    const float now = has_steps ? range.normalized(range.at(position)) : position;
    return now != std::exchange(value, now);
}
