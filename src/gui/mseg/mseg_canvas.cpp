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
    curve = EnvelopeCurve(place, ms, envelope.deform(), envelope.is_unipolar() ? -1.f : 0.f);
    handles = place_handles(place, ms);
    if (drag == Drag::none) point_at(mouse);
    repaint();
}

// ---- Places

std::optional<EnvelopeHandle> MSEGCanvas::handle_at(juce::Point<float> at) const
{
    const auto found =
        std::ranges::find_if(handles, [&](const PlacedHandle& handle) { return handle.place.contains(at); });
    return found == handles.end() ? std::nullopt : std::optional<EnvelopeHandle>(*found);
}

int MSEGCanvas::segment_at(juce::Point<float> at) const
{
    const EnvelopePlot place = plot();
    return place.area.contains(at) ? segment_under(envelope.shown(), place.time_at(at.x)) : -1;
}

void MSEGCanvas::point_at(juce::Point<float> at)
{
    mouse = at;
    const auto handle = handle_at(at);
    const int segment = handle ? handle->segment(envelope.shown()) : segment_at(at);
    if (handle != pointed || segment != hovered_segment) repaint();
    pointed = handle;
    hovered_segment = segment;

    if (!handle || handle->is_loop_marker()) return setMouseCursor(juce::MouseCursor::NormalCursor);
    const bool moves_in_time = handle->kind == EnvelopeHandle::node ||
                               control_point_moves_in_time(envelope.shown().segments[std::size_t(segment)]);
    setMouseCursor(moves_in_time ? juce::MouseCursor::UpDownLeftRightResizeCursor
                                 : juce::MouseCursor::UpDownResizeCursor);
}

void MSEGCanvas::mouseMove(const juce::MouseEvent& event)
{
    point_at(event.position);
}

void MSEGCanvas::mouseExit(const juce::MouseEvent&)
{
    point_at(nowhere);
}

// ---- Presses and drags

void MSEGCanvas::mouseDown(const juce::MouseEvent& event)
{
    const auto at = event.position;
    const EnvelopePlot place = plot();
    const bool is_inside = place.area.contains(at);
    point_at(at);
    if (event.mods.isRightButtonDown()) {
        if (is_inside || pointed) open_segment_menu(at);
        return;
    }
    const bool is_double_click = cursor.clicks(event) % 2 == 0;
    if (is_double_click && place.is_on_time_axis(at)) return envelope.change(show_all);
    if (is_double_click && is_inside) {
        envelope.change([&](MSEGStorage& ms) {
            double_click(ms, pointed, place.time_at(at.x), place.value_at(at.y), event.mods.isShiftDown());
        });
        return editor.projectChanged();
    }

    envelope.change(MSEGModel::start_drag);
    cursor.press(event, Ovrin::UI::cursorKeptVisible(storage));
    const bool draws = movementMode == move_draw && is_inside && !event.mods.isShiftDown() &&
                       !event.mods.isMiddleButtonDown();
    if (draws && !(pointed && pointed->kind == EnvelopeHandle::control_point)) {
        drag = Drag::values;
        drawn_to = at;
        return;
    }
    if (pointed) {
        drag = Drag::handle;
        dragged = *pointed;
        loop_marker_time = place.time_at(at.x);
    }
    else {
        drag = Drag::view;
        view_movement = {};
        setMouseCursor(juce::MouseCursor::DraggingHandCursor);
    }
    repaint();
}

void MSEGCanvas::mouseDrag(const juce::MouseEvent& event)
{
    if (drag == Drag::values) draw_values(event);
    if (drag == Drag::handle) drag_handle_by(cursor.movement(event), event);
    if (drag == Drag::view) drag_view_by(cursor.movement(event), event);
}

SnapSteps MSEGCanvas::snap(const juce::ModifierKeys& keys) const
{
    return snap_steps(envelope.shown(), envelope.is_unipolar(), keys.isCtrlDown(), keys.isAltDown());
}

void MSEGCanvas::drag_handle_by(juce::Point<float> movement, const juce::MouseEvent& event)
{
    const EnvelopePlot place = plot();
    if (event.mods.isShiftDown()) movement *= 0.2f;
    if (dragged.kind == EnvelopeHandle::node && dragged.index == envelope.shown().n_activeSegments) {
        // The last node stays at the edge while the envelope grows: faster, the further the mouse is beyond
        // it. A hidden one is always near to where it was pressed.
        const float x = cursor.isHidden() ? event.mouseDownPosition.x + movement.x : event.position.x;
        movement.x *= std::max(1.f, 0.1f * (x - place.canvas.getRight()));
    }
    if (dragged.is_loop_marker())
        loop_marker_time = reachable_time(envelope.shown(), dragged.kind, place.time_at(event.position.x));
    const HandleMovement by = {.time = place.duration_of(movement.x),
                               .value = -2.f * movement.y / place.area.getHeight(),
                               .time_under_mouse = loop_marker_time,
                               .mode = movementMode,
                               .snap = snap(event.mods)};
    envelope.change([&](MSEGStorage& ms) {
        drag_handle(ms, dragged, by);
        MSEGModel::rebuild_cache(ms);
        if (dragged.kind == EnvelopeHandle::node) follow_node(ms, dragged.index);
    });
    hovered_segment = dragged.segment(envelope.shown());
    has_edited = true;
}

void MSEGCanvas::draw_values(const juce::MouseEvent& event)
{
    const EnvelopePlot place = plot();
    const auto way = event.position - std::exchange(drawn_to, event.position);
    const float length = std::max(way.getDistanceFromOrigin(), 1.f);
    const float step = snap(event.mods).value;
    envelope.change([&](MSEGStorage& ms) {
        // Each pixel of the way: a quick hand passes nodes of which the mouse doesn't tell.
        for (int left = int(length) - 1; left >= 0; --left) {
            const auto at = event.position - way * (float(left) / length);
            draw_value(ms, place.time_at(at.x), place.value_at(at.y), step);
        }
    });
    hovered_segment = segment_at(event.position);
    has_edited = true;
}

// The mouse appears again on the handle that it has moved, or else where it was pressed.
void MSEGCanvas::mouseUp(const juce::MouseEvent& event)
{
    const Drag done = std::exchange(drag, Drag::none);
    if (done == Drag::none) return;
    auto at = done == Drag::values ? event.position : event.mouseDownPosition;
    if (done == Drag::handle) {
        const auto placed = std::ranges::find(handles, dragged);
        const bool stays = dragged.kind == EnvelopeHandle::control_point &&
                           !control_point_moves(envelope.shown().segments[std::size_t(dragged.index)]);
        if (placed != handles.end() && !stays) at = placed->place.getCentre();
    }
    cursor.release(event, at);
    point_at(at);
    repaint();
    if (std::exchange(has_edited, false)) editor.projectChanged();
}

// ---- The time on show

void MSEGCanvas::zoom(float x, float amount)
{
    const EnvelopePlot place = plot();
    envelope.change([&](MSEGStorage& ms) { zoom_view(ms, place, x, amount); });
}

void MSEGCanvas::scroll(float amount)
{
    envelope.change([&](MSEGStorage& ms) { scroll_view(ms, amount); });
}

// Upwards and downwards zooms, to the sides scrolls.
void MSEGCanvas::drag_view_by(juce::Point<float> movement, const juce::MouseEvent& event)
{
    constexpr float least = 3.f;
    view_movement += movement;
    if (view_movement.getDistanceFromOrigin() <= least) return;
    const auto [x, y] = std::exchange(view_movement, {});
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
    wheel_direction = std::clamp(wheel_direction + (is_sideways ? -1 : 1), -3, 3);
    const float amount = 0.1f * WheelNotches::turned(wheel);
    wheel_direction < -1 ? scroll(amount) : zoom(event.position.x, amount);
}

void MSEGCanvas::mouseMagnify(const juce::MouseEvent& event, float scale)
{
    zoom(event.position.x, scale - 1.f);
}
