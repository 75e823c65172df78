/*
 * Turns presses, drags and wheel notches into changes of a parameter's value, or of a modulation
 * depth while depths are edited. edited() picks the number a gesture starts from, and changeEdited
 * stores the new one and reports it. A drag is one edit from press to release; wheel turns form
 * one until a timer runs out, the mouse leaves or a button is pressed. Gestures start from value,
 * while shown is what gets drawn and may be rounded.
 */
#include "gui/controls/ovrin_slider.h"

#include "common/layout/image_ids.h"
#include "common/parameters/integer_range.h"
#include "gui/controls/editor_services.h"
#include "gui/window/held_buttons.h"

#include <algorithm>
#include <cmath>

using Property = Ovrin::Skin::Component;

COvrinSlider::COvrinSlider(int style, EditorServices& editor, const OvrinStorage* storage)
    : style(style), editor(editor), storage(storage)
{
    placeAt({});
}

void COvrinSlider::placeAt(juce::Point<int> place)
{
    if (isHorizontal())
        setBounds(place.x, std::max(0, place.y), 140, 26);
    else
        setBounds(place.x, std::max(0, place.y - 3), 22, 84);
}

void COvrinSlider::onSkinChanged()
{
    // Cleared first, so that without a skin no picture of the former one is left to draw.
    tray = handle = handleHover = sync = syncHover = nullptr;
    if (!skin || !bitmaps) return;
    const auto image = [&](Property::Properties property, auto otherwise) {
        const auto id = skin->propertyValue(skinControl, property);
        return id ? bitmaps->getBitmapByStringID(*id) : otherwise();
    };
    const auto linked_in = [&](int id) { return [this, id] { return bitmaps->getBitmap(id); }; };
    const auto overlay = [&](const char* id) {
        return [this, id] { return bitmaps->getBitmapByStringID(id); };
    };
    using namespace Ovrin::Skin;
    const bool lies = isHorizontal();
    tray = image(Property::SLIDER_TRAY, linked_in(lies ? SLIDER_HORIZ_BG : SLIDER_VERT_BG));
    handle = image(Property::HANDLE_IMAGE, linked_in(lies ? SLIDER_HORIZ_HANDLE : SLIDER_VERT_HANDLE));
    // Made from the handle when the skin names none, so handle has to be found before it.
    handleHover = image(Property::HANDLE_HOVER_IMAGE, [this] {
        return skin->hoverBitmapOverlayForBackgroundBitmap(handle, bitmaps, Ovrin::UI::Skin::HOVER);
    });
    sync = image(Property::HANDLE_TEMPOSYNC_IMAGE,
                 overlay(lies ? "TEMPOSYNC_HORIZONTAL_OVERLAY" : "TEMPOSYNC_VERTICAL_OVERLAY"));
    syncHover =
        image(Property::HANDLE_TEMPOSYNC_HOVER_IMAGE,
              overlay(lies ? "TEMPOSYNC_HORIZONTAL_HOVER_OVERLAY" : "TEMPOSYNC_VERTICAL_HOVER_OVERLAY"));
    repaint();
}

// ---- What it shows

void COvrinSlider::setDisabled(bool now)
{
    if (now != std::exchange(isDisabled, now)) repaint();
}

void COvrinSlider::setTempoSync(bool now)
{
    if (now != std::exchange(isSynced, now)) repaint();
}

void COvrinSlider::setValue(float new_value)
{
    // During a drag the mouse decides; a value set from outside would pull the handle away from
    // it.
    if (isDragged) return;
    value = new_value;
    showSnappedValue(new_value);
}

void COvrinSlider::showSnappedValue(float new_value)
{
    if (new_value != std::exchange(shown, new_value)) repaint();
}

void COvrinSlider::setModulation(const Modulation& now)
{
    if (now != std::exchange(modulation, now)) repaint();
}

// ---- The mouse

void COvrinSlider::mouseEnter(const juce::MouseEvent& event)
{
    ValueControl::mouseEnter(event);
    editor.highlightModSourcesOfParameter(parameter);
}

void COvrinSlider::mouseExit(const juce::MouseEvent& event)
{
    ValueControl::mouseExit(event);
    editor.clearModSourceHighlights();
    if (!isDragged) endOpenEdit(); // the wheel's
}

void COvrinSlider::mouseDown(const juce::MouseEvent& event)
{
    endOpenEdit(); // the wheel's
    if (isTakenByMenu(event, true) || !event.mods.isLeftButtonDown()) return;
    cursor.press(event, storage && Ovrin::UI::cursorKeptVisible(*storage));
    isDragged = true;
    hasBeenDragged = false;
    snapping = event.mods.isCtrlDown();
    position = before = edited();
    editor.holdControl(true);
    beginEdit();
    changeEdited(before);
}

void COvrinSlider::mouseDrag(const juce::MouseEvent& event)
{
    if (!isDragged) return;
    const auto movement = cursor.movement(event);
    hasBeenDragged = true;
    snapping = event.mods.isCtrlDown();
    // Screen y grows downwards, so moving up has to count as more. At a speed of 1 a horizontal
    // handle keeps up with the mouse over its 112 pixels; at 0.3 a move of 56 pixels gives 0.15.
    position += dragSpeed(event) * (isHorizontal() ? movement.x : -movement.y) / travel();
    const float reached = std::clamp(position, modulation.is_edited ? -1.f : 0.f, 1.f);
    // At the exact rate position may run past the end: from 1.2 the mouse must come back by 0.2
    // before the handle leaves the end. At the other rates it turns back at once.
    if (sliderMoveRateState != exact_rate) position = reached;
    changeEdited(reached);
}

// With Alt it was just a try.
void COvrinSlider::mouseUp(const juce::MouseEvent& event)
{
    if (!isDragged) return;
    if (event.mods.isAltDown()) {
        hasBeenDragged = false;
        // Still inside the edit, so the gesture ends with the value it began with.
        changeEdited(before);
    }
    isDragged = false;
    if (!modulation.is_edited) value = shown; // where the next click begins

    std::optional<juce::Point<float>> on_handle;
    if (hasBeenDragged)
        on_handle = handleAt(modulation.is_edited ? value + modulation.depth : shown).getPosition() +
                    (isHorizontal() ? juce::Point(11.f, 8.f) : juce::Point(9.f, 11.f));
    cursor.release(event, on_handle);
    editor.holdControl(false);
    endEdit();
}

float COvrinSlider::dragSpeed(const juce::MouseEvent& event) const
{
    float speed = sliderMoveRateState == slow_rate     ? 0.3f
                  : sliderMoveRateState == medium_rate ? 0.7f
                  : sliderMoveRateState == exact_rate  ? 1.f
                                                       : 0.3f * moveRate;
    // Touch replaces the chosen rate, while the fine modes multiply it: the right button and Shift
    // together give a hundredth.
    if (event.source.isTouch()) speed = 1.f;
    if (is_right_button_held(event)) speed *= 0.1f;
    if (event.mods.isShiftDown()) speed *= 0.1f;
    return speed;
}

// Its turns are one gesture, until the wheel rests or the mouse goes on.
void COvrinSlider::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    const float notches = WheelNotches::turned(wheel);
    if (isDragged || notches == 0.f) return;
    hasBeenDragged = snapping = false;
    if (!isBeingEdited()) beginEdit();

    float reached = edited() + notches * 0.1f * moveRate * (event.mods.isShiftDown() ? 0.05f : 1.f);
    // With steps, moveRate and Shift no longer count. Otherwise a notch at a moveRate of 1 is 0.1,
    // or 0.005 with Shift.
    if (steps > 0 && !event.mods.isCtrlDown()) reached = edited() + notches * IntegerRange{0, steps}.step();
    constexpr int rest = 400; // ms after the last notch
    // Starting a running timer begins its time anew, so each notch puts off the end of the
    // gesture.
    startTimer(rest);
    changeEdited(std::clamp(reached, modulation.is_edited ? -1.f : 0.f, 1.f));
}

// The host moves nothing that is held: its automation goes on when the wheel rests.
void COvrinSlider::timerCallback()
{
    // JUCE timers repeat until stopped; this one shall fire once.
    stopTimer();
    if (!isDragged) endOpenEdit();
}

void COvrinSlider::changeEdited(float reached)
{
    if (modulation.is_edited) {
        // Steps there and back end a little beside the middle, where nobody would find the routing again.
        constexpr float least_depth = 1e-5f;
        modulation.depth = std::abs(reached) < least_depth ? 0.f : reached;
        // The value is reported unchanged; the new depth can be read through getModValue.
        return change(value);
    }
    // Set before the call, because a listener may answer with showSnappedValue, whose rounded
    // value must remain.
    shown = reached;
    change(reached);
}
