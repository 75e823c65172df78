/*
 * Turns mouse input into changes of the envelope or of the time on show. A press picks one of the
 * kinds of Drag, mouseDrag feeds it with movements, and mouseUp ends it and tells the editor if
 * anything was edited. Changes go through EditedEnvelope::change, while envelopeChanged rebuilds
 * the curve and the handles in which the mouse code searches. What is pointed at and what is
 * dragged are kept apart, so a handle stays in hand while the envelope moves beneath the mouse.
 */
#include "gui/mseg/mseg_canvas.h"

#include "gui/controls/editor_services.h"
#include "gui/controls/value_control.h"

#include <algorithm>
#include <cmath>

MSEGCanvas::MSEGCanvas(EditorServices& editor, const OvrinStorage& storage, EditedEnvelope& envelope)
    : editor(editor), storage(storage), envelope(envelope)
{
}

void MSEGCanvas::envelopeChanged()
{
    const MSEGStorage& ms = envelope.shown();
    const EnvelopePlot place = plot();
    // The value -1 is where the unipolar axis has its 0.
    curve = EnvelopeCurve(place, ms, envelope.deform(), envelope.is_unipolar() ? -1.f : 0.f);
    handles = place_handles(place, ms);
    // The envelope may have moved under a resting mouse. During a drag the pointed handle is left
    // as it was until mouseUp.
    if (drag == Drag::none) pointAt(mouse);
    repaint();
}

// ---- Places

std::optional<EnvelopeHandle> MSEGCanvas::handleAt(juce::Point<float> at) const
{
    const auto found =
        std::ranges::find_if(handles, [&](const PlacedHandle& handle) { return handle.place.contains(at); });
    return found == handles.end() ? std::nullopt : std::optional<EnvelopeHandle>(*found);
}

int MSEGCanvas::segmentAt(juce::Point<float> at) const
{
    const EnvelopePlot place = plot();
    // Behind the end of the envelope, but inside the area, this is the last segment.
    return place.area.contains(at) ? segment_under(envelope.shown(), place.time_at(at.x)) : -1;
}

void MSEGCanvas::pointAt(juce::Point<float> at)
{
    mouse = at;
    const auto handle = handleAt(at);
    const int segment = handle ? handle->segment(envelope.shown()) : segmentAt(at);
    // Moves within the same handle and segment cost no repaint.
    if (handle != pointed || segment != hoveredSegment) repaint();
    pointed = handle;
    hoveredSegment = segment;

    if (!handle || handle->is_loop_marker()) return setMouseCursor(juce::MouseCursor::NormalCursor);
    // Loop markers, whose segment is -1, have returned above, so the index is valid here.
    const bool moves_in_time = handle->kind == EnvelopeHandle::node ||
                               control_point_moves_in_time(envelope.shown().segments[std::size_t(segment)]);
    setMouseCursor(moves_in_time ? juce::MouseCursor::UpDownLeftRightResizeCursor
                                 : juce::MouseCursor::UpDownResizeCursor);
}

void MSEGCanvas::mouseMove(const juce::MouseEvent& event)
{
    pointAt(event.position);
}

void MSEGCanvas::mouseExit(const juce::MouseEvent&)
{
    pointAt(nowhere);
}

// ---- Presses and drags

void MSEGCanvas::mouseDown(const juce::MouseEvent& event)
{
    const auto at = event.position;
    const EnvelopePlot place = plot();
    const bool is_inside = place.area.contains(at);
    // The press may come without a move before it, so what lies beneath is looked up again.
    pointAt(at);
    if (event.mods.isRightButtonDown()) {
        // Handles can lie outside the area: the loop markers are below it, on the time axis.
        if (is_inside || pointed) openSegmentMenu(at);
        return;
    }
    // A double click returns before a drag begins, so its mouseUp finds Drag::none and does
    // nothing.
    const bool is_double_click = cursor.clicks(event) == 2;
    if (is_double_click && place.is_on_time_axis(at)) return envelope.change(show_all);
    if (is_double_click && is_inside) {
        envelope.change([&](MSEGStorage& ms) {
            double_click(ms, pointed, place.time_at(at.x), place.value_at(at.y), event.mods.isShiftDown());
        });
        return editor.projectChanged();
    }

    // drag_handle relies on this having been called once before the first movement.
    envelope.change(MSEGModel::start_drag);
    cursor.press(event, Ovrin::UI::cursorKeptVisible(storage));
    const bool draws = movementMode == move_draw && is_inside && !event.mods.isShiftDown() &&
                       !event.mods.isMiddleButtonDown();
    // Even in draw mode control points are dragged as usual, and Shift or the middle button gives
    // access to nodes and the view.
    if (draws && !(pointed && pointed->kind == EnvelopeHandle::control_point)) {
        drag = Drag::values;
        drawnTo = at;
        return;
    }
    if (pointed) {
        drag = Drag::handle;
        dragged = *pointed;
        // Set at once, since the marker is painted at this time from now on, before the first
        // movement.
        loopMarkerTime = place.time_at(at.x);
    }
    else {
        drag = Drag::view;
        viewMovement = {};
        setMouseCursor(juce::MouseCursor::DraggingHandCursor);
    }
    repaint();
}

void MSEGCanvas::mouseDrag(const juce::MouseEvent& event)
{
    if (drag == Drag::values) drawValues(event);
    if (drag == Drag::handle) dragHandleBy(cursor.movement(event), event);
    if (drag == Drag::view) dragViewBy(cursor.movement(event), event);
    // Dragging the view doesn't set hasEdited, so it isn't reported as a change of the project.
    if (hasEdited) editor.projectChanges();
}

SnapSteps MSEGCanvas::snap(const juce::ModifierKeys& keys) const
{
    return snap_steps(envelope.shown(), envelope.is_unipolar(), keys.isCtrlDown(), keys.isAltDown());
}

void MSEGCanvas::dragHandleBy(juce::Point<float> movement, const juce::MouseEvent& event)
{
    const EnvelopePlot place = plot();
    // For fine work: 10 pixels count as 2.
    if (event.mods.isShiftDown()) movement *= 0.2f;
    if (dragged.kind == EnvelopeHandle::node && dragged.index == envelope.shown().n_activeSegments) {
        // The last node stays at the edge while the envelope grows: faster, the further the mouse is beyond
        // it. A hidden one is always near to where it was pressed.
        const float x = cursor.is_hidden() ? event.mouseDownPosition.x + movement.x : event.position.x;
        // 40 pixels beyond the right edge make it 4 times as fast; up to 10 pixels beyond, nothing
        // changes.
        movement.x *= std::max(1.f, 0.1f * (x - place.canvas.getRight()));
    }
    // Taken from the place of the mouse, not from summed movements, and kept to where the marker
    // may go.
    if (dragged.is_loop_marker())
        loopMarkerTime = reachable_time(envelope.shown(), dragged.kind, place.time_at(event.position.x));
    // Pixels grow downwards and the height spans 2 units of value: 10 pixels up in an area of 200
    // add 0.1.
    const HandleMovement by = {.time = place.duration_of(movement.x),
                               .value = -2.f * movement.y / place.area.getHeight(),
                               .time_under_mouse = loopMarkerTime,
                               .mode = movementMode,
                               .snap = snap(event.mods)};
    envelope.change([&](MSEGStorage& ms) {
        drag_handle(ms, dragged, by);
        MSEGModel::rebuild_cache(ms);
        // Needs the rebuilt cache, as it reads the start times and the total duration to find the
        // node.
        if (dragged.kind == EnvelopeHandle::node) follow_node(ms, dragged.index);
    });
    hoveredSegment = dragged.segment(envelope.shown());
    hasEdited = true;
}

void MSEGCanvas::drawValues(const juce::MouseEvent& event)
{
    const EnvelopePlot place = plot();
    const auto way = event.position - std::exchange(drawnTo, event.position);
    // At least 1, since the way is divided by it and may be 0.
    const float length = std::max(way.getDistanceFromOrigin(), 1.f);
    const float step = snap(event.mods).value;
    envelope.change([&](MSEGStorage& ms) {
        // Each pixel of the way: a quick hand passes nodes of which the mouse doesn't tell.
        for (int left = int(length) - 1; left >= 0; --left) {
            // A way of 5 pixels gives 5 places, from a fifth of the way up to the mouse itself.
            // Its beginning was drawn by the last call.
            const auto at = event.position - way * (float(left) / length);
            draw_value(ms, place.time_at(at.x), place.value_at(at.y), step);
        }
    });
    hoveredSegment = segmentAt(event.position);
    hasEdited = true;
}

// The mouse appears again on the handle that it has moved, or else where it was pressed.
void MSEGCanvas::mouseUp(const juce::MouseEvent& event)
{
    // Reset first: pointAt and the painting below have to see that no drag is going on.
    const Drag done = std::exchange(drag, Drag::none);
    if (done == Drag::none) return;
    auto at = done == Drag::values ? event.position : event.mouseDownPosition;
    if (done == Drag::handle) {
        const auto placed = std::ranges::find(handles, dragged);
        // Such a point hasn't followed the mouse, so the mouse goes back to where it was pressed.
        const bool stays = dragged.kind == EnvelopeHandle::control_point &&
                           !control_point_moves(envelope.shown().segments[std::size_t(dragged.index)]);
        if (placed != handles.end() && !stays) at = placed->place.getCentre();
    }
    cursor.release(event, at);
    pointAt(at);
    repaint();
    if (std::exchange(hasEdited, false)) editor.projectChanged();
}

// ---- The time on show

void MSEGCanvas::zoom(float x, float amount)
{
    // Taken before the change, because zoom_view needs the old view to know which time lies at x.
    const EnvelopePlot place = plot();
    envelope.change([&](MSEGStorage& ms) { zoom_view(ms, place, x, amount); });
}

void MSEGCanvas::scroll(float amount)
{
    envelope.change([&](MSEGStorage& ms) { scroll_view(ms, amount); });
}

// Upwards and downwards zooms, to the sides scrolls.
void MSEGCanvas::dragViewBy(juce::Point<float> movement, const juce::MouseEvent& event)
{
    constexpr float least = 3.f;
    viewMovement += movement;
    if (viewMovement.getDistanceFromOrigin() <= least) return;
    // Small movements add up until they exceed 3 pixels, then are used up as a whole, in the
    // direction that prevails. In an area of 500 by 200, 50 pixels to the right scroll back by a
    // tenth of the width, and 20 upwards narrow the view by a fifth.
    const auto [x, y] = std::exchange(viewMovement, {});
    const auto area = plot().area;
    if (std::fabs(x) > std::fabs(y))
        scroll(-x / area.getWidth());
    else
        zoom(event.mouseDownPosition.x, -2.f * y / area.getHeight());
}

// One turn to the side doesn't scroll yet: touchpads mix them in.
void MSEGCanvas::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    const bool is_sideways = std::fabs(wheel.deltaX) > std::fabs(wheel.deltaY);
    // From 0, the second sideways turn in a row reaches -2 and scrolls; from 3 it takes five.
    // After many sideways turns, the second upright one zooms again.
    wheelDirection = std::clamp(wheelDirection + (is_sideways ? -1 : 1), -3, 3);
    const float amount = 0.1f * WheelNotches::turned(wheel);
    wheelDirection < -1 ? scroll(amount) : zoom(event.position.x, amount);
}

void MSEGCanvas::mouseMagnify(const juce::MouseEvent& event, float scale)
{
    // A scale of 1.25 narrows the view by a quarter, and 1 leaves it alone.
    zoom(event.position.x, scale - 1.f);
}
