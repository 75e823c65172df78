/*
 * Keeps the state of one drag: press starts it, each movement returns the distance since the last,
 * and release ends it and puts a hidden mouse back.
 */
#include "gui/window/cursor_control.h"

#include "common/storage/user_defaults.h"

#include <algorithm>

namespace Ovrin::UI
{
bool cursorKeptVisible(const OvrinStorage& storage)
{
    return UserDefaults::get(storage, preferences::shows_cursor) != 0 ||
           UserDefaults::get(storage, preferences::touch_mode) != 0;
}

int CursorControlAdapter::clicks(const juce::MouseEvent& event) const
{
    const int counted = event.getNumberOfClicks();
    // After a drag on press 1, press 2 counts as 1 and press 3 as 2. A count not above dragged
    // belongs to a new row.
    const int since_drag = counted > dragged ? counted - dragged : counted;
    return since_drag % 2 == 0 ? 2 : 1;
}

void CursorControlAdapter::press(const juce::MouseEvent& event, bool keep_visible)
{
    pressed = event.getNumberOfClicks();
    if (pressed == 1) dragged = 0;
    last = event.position;
    hides = !keep_visible && !event.source.isTouch();
    hidden = false;
}

juce::Point<float> CursorControlAdapter::movement(const juce::MouseEvent& event)
{
    if (hides && !hidden) {
        event.source.enableUnboundedMouseMovement(true);
        hidden = true;
    }
    // Leaves last alone, so the next known position makes up for the gap.
    if (!event.position.isFinite()) return {}; // now and then JUCE doesn't know where the mouse is
    return event.position - std::exchange(last, event.position);
}

void CursorControlAdapter::release(const juce::MouseEvent& event, std::optional<juce::Point<float>> show_at)
{
    constexpr int most_counted = 4; // by JUCE, however many follow: the next press is still another one
    // After a drag on press 4 this keeps 3, so the next press, again counted 4, is a single one.
    if (event.mouseWasDraggedSinceMouseDown()) dragged = std::min(pressed, most_counted - 1);
    if (!std::exchange(hidden, false)) return;
    event.source.enableUnboundedMouseMovement(false);
    const auto place = show_at.value_or(event.getMouseDownPosition().toFloat());
    juce::MouseInputSource(event.source).setScreenPosition(event.eventComponent->localPointToGlobal(place));
}
}
