/*
 * Holds the value of a control and reports its user's edits as a begin, changes and an end. It
 * also sorts presses for the menus and gathers wheel turns into notches.
 */
#include "gui/controls/value_control.h"

#include <cmath>

void ValueControl::setValue(float new_value)
{
    if (value == new_value) return;
    value = new_value;
    repaint();
}

void ValueControl::mouseEnter(const juce::MouseEvent&)
{
    hovered = true;
    repaint();
}

void ValueControl::mouseExit(const juce::MouseEvent&)
{
    hovered = false;
    repaint();
}

juce::MouseEvent changed_press(const juce::MouseEvent& event, juce::ModifierKeys keys, int clicks)
{
    return {event.source,
            event.position,
            keys,
            event.pressure,
            event.orientation,
            event.rotation,
            event.tiltX,
            event.tiltY,
            event.eventComponent,
            event.originalComponent,
            event.eventTime,
            event.mouseDownPosition,
            event.mouseDownTime,
            clicks,
            event.mouseWasDraggedSinceMouseDown()};
}

bool ValueControl::isTakenByMenu(const juce::MouseEvent& event, bool has_double_click)
{
    const juce::ModifierKeys keys = event.mods;
    // Just a left press without keys stays with the control unasked. Anything else is offered to
    // onModifierClick, and so is the second click where a double click has a meaning.
    const bool plain = keys.isLeftButtonDown() && !keys.isRightButtonDown() && !keys.isMiddleButtonDown() &&
                       !keys.isAnyModifierKeyDown() && !(has_double_click && cursor.clicks(event) == 2);
    return !plain && onModifierClick && onModifierClick(changed_press(event, keys, cursor.clicks(event)));
}

void ValueControl::beginEdit()
{
    isEdited = true;
    if (onBeginEdit) onBeginEdit();
}

void ValueControl::endEdit()
{
    // Cleared before the call, so that endOpenEdit called from within onEndEdit can't end the same
    // edit twice.
    isEdited = false;
    if (onEndEdit) onEndEdit();
}

void ValueControl::endOpenEdit()
{
    if (isEdited) endEdit();
}

void ValueControl::change(float new_value)
{
    // Unlike setValue this doesn't compare: onChange is called even when the value is the same.
    value = new_value;
    repaint();
    if (onChange) onChange();
}

float WheelNotches::turned(const juce::MouseWheelDetails& wheel)
{
#if JUCE_WINDOWS
    constexpr float notch = 120.f * 0.5f / 256.f;
#else
    constexpr float notch = 50.f / 256.f;
#endif
    const float distance = std::abs(wheel.deltaX) > std::abs(wheel.deltaY) ? -wheel.deltaX : wheel.deltaY;
    return (wheel.isReversed ? -distance : distance) / notch;
}

int WheelNotches::collect(const juce::MouseWheelDetails& wheel)
{
    const float turn = turned(wheel);
    // Opposite signs give a negative product. Dropping the remainder lets the first turn back
    // count in full.
    if (turn * collected < 0.f) collected = 0.f; // the other way: at once
    collected += turn;
    // The small extra makes up for rounding in sums of fractions: 0.9995 counts as one notch and
    // leaves -0.0005.
    const int whole = static_cast<int>(std::trunc(collected + std::copysign(1e-3f, collected)));
    collected -= static_cast<float>(whole);
    return whole;
}
