/*
 * Changes an envelope in answer to the mouse: drags nodes, control points and loop markers, draws
 * values, and adds or removes segments. Handles are numbered so that node i starts segment i, and
 * the node numbered n_activeSegments is the end of the last one. Segment start and end times and
 * total_duration are read as cached, so they must match the segments when an edit begins;
 * EditedEnvelope rebuilds them after each edit.
 */
#include "gui/mseg/envelope_gestures.h"

#include "common/patch/mseg_model.h"

#include <algorithm>
#include <cmath>

namespace
{
using Segment = MSEGStorage::Segment;

bool is_linked(const MSEGStorage& ms)
{
    return ms.endpointMode != MSEGModel::endpoint_free;
}

void move_value(float& dragged, float& value, const HandleMovement& by)
{
    // The raw position is gathered apart from the snapped one, or small movements would be rounded
    // away. With a step of 0.5, three moves of 0.1 from 0 bring dragged to 0.3, and only then does
    // value jump to 0.5.
    dragged = std::clamp(dragged + by.value, -1.f, 1.f);
    value = snapped_value(dragged, by.snap.value);
}

void drag_node(MSEGStorage& ms, int node, const HandleMovement& by)
{
    Segment& segment = ms.segments[std::size_t(node)];
    move_value(segment.drag_v0, segment.v0, by);
    // The first node has no segment before it whose length could change, so only its value moves.
    if (node == 0) return;
    if (by.mode == move_single) MSEGModel::move_segment_boundary(ms, node - 1, by.time, by.snap.time);
    if (by.mode == move_shift)
        MSEGModel::adjust_segment_duration(ms, node - 1, by.time, by.snap.time, longest_envelope);
}

void drag_last_node(MSEGStorage& ms, const HandleMovement& by)
{
    const int last = ms.n_activeSegments - 1;
    Segment &first_segment = ms.segments[0], &last_segment = ms.segments[std::size_t(last)];
    // Linked ends share one value, which is kept at the start of the first segment.
    if (is_linked(ms))
        move_value(first_segment.drag_v0, first_segment.v0, by);
    else
        move_value(last_segment.drag_nv1, last_segment.nv1, by);
    // In the other edit mode, the cycle of an LFO, the end stays where it is in time.
    if (ms.editMode == MSEGModel::edit_envelope)
        MSEGModel::adjust_segment_duration(ms, last, by.time, by.snap.time, longest_envelope);
}

// The bend of a line grows fast towards its ends.
float slowed_near_ends(float control)
{
    constexpr float free_way = 0.85f;
    const float beyond = (std::fabs(control) - (1.f - free_way)) / free_way;
    return std::fabs(control) > free_way ? 1.f - 0.985f * beyond : 1.f;
}

void drag_control_point(Segment& segment, const HandleMovement& by)
{
    float value = by.value;
    if (segment.type == MSEGModel::seg_linear) {
        const float height = segment.nv1 - segment.v0;
        if (height == 0.f) return; // a flat line has no bend
        // With a height of 1, a movement of 0.1 changes the bend by 0.2. On a falling line the
        // height is negative, which turns the sign so that the point still follows the mouse.
        value /= 0.5f * height;    // stays under the mouse
    }
    if (segment.type == MSEGModel::seg_linear || segment.type == MSEGModel::seg_s_curve)
        value *= slowed_near_ends(segment.cpv);
    segment.cpv = std::clamp(segment.cpv + value, -1.f, 1.f);
    // The control point's time is a share of its segment: 0.1 within a duration of 0.5 adds 0.2.
    // An empty duration would divide by zero.
    if (control_point_moves_in_time(segment) && segment.duration > 0.f)
        segment.cpduration = std::clamp(segment.cpduration + by.time / segment.duration, 0.f, 1.f);
}

// The node nearest to a time.
int nearest_node(const MSEGStorage& ms, float time)
{
    const int segment = segment_under(ms, time);
    const float start = ms.segment_start_time[std::size_t(segment)];
    const float end = ms.segment_end_time[std::size_t(segment)];
    // In segment 2 from 1.0 to 2.0, time 1.6 gives node 3; the exact middle goes to the start.
    return time - start > end - time ? segment + 1 : segment;
}

void drag_loop_marker(MSEGStorage& ms, bool is_end, float time)
{
    const int node = nearest_node(ms, time);
    // The loop start names the segment that begins at the node, the loop end the one that finishes
    // there. The limits keep both valid at the outer nodes: with 4 segments, node 4 gives 3 for
    // either, and node 0 gives 0.
    const int start = std::min(node, ms.n_activeSegments - 1), end = std::max(node - 1, 0);
    if (is_end && end != ms.loopEnd) MSEGModel::set_loop_end(ms, end);
    if (!is_end && start != ms.loopStart) MSEGModel::set_loop_start(ms, start);
}

// In the cycle of an LFO, the last segment takes the room that others leave.
template <class Edit> void keep_cycle_full(MSEGStorage& ms, Edit edit)
{
    const auto length = [&] {
        float sum = 0.f;
        for (int i = 0; i < ms.n_activeSegments; ++i) sum += ms.segments[std::size_t(i)].duration;
        return sum;
    };
    const float before = length();
    edit();
    // Removing one of four segments of 0.25 drops the sum from 1 to 0.75, so the last one grows by
    // 0.25. An edit that lengthens the envelope changes nothing here.
    if (ms.editMode == MSEGModel::edit_lfo && ms.n_activeSegments > 0)
        ms.segments[std::size_t(ms.n_activeSegments - 1)].duration += std::max(0.f, before - length());
}

// The time at which the model finds this node to remove. Where the curve jumps, two nodes have the same one.
float time_to_remove(const MSEGStorage& ms, int node)
{
    if (node >= ms.n_activeSegments) return ms.total_duration;
    const float time = ms.segment_start_time[std::size_t(node)];
    // Steps back a quarter of the segment before, which lies on this node's side of that segment:
    // a node at 1.0 after a duration of 0.4 is looked for at 0.9.
    return node > 0 ? time - 0.25f * ms.segments[std::size_t(node - 1)].duration : time;
}

float usable_step(float stored) // patches may hold anything
{
    // Zero means no snapping, and stands in for infinite, NaN and negative steps too.
    return std::isfinite(stored) && stored > 0.f ? stored : 0.f;
}
}

// ---- Snapping

SnapSteps snap_steps(const MSEGStorage& ms, bool is_unipolar, bool force_time, bool force_value)
{
    const float time = usable_step(force_time ? ms.hSnapDefault : ms.hSnap);
    const float value = usable_step(force_value ? ms.vSnapDefault : ms.vSnap);
    // Values are held from -1 to 1 even when shown from 0 to 1, so a unipolar step of 0.25 spans
    // 0.5 here.
    return {time, is_unipolar ? 2.f * value : value};
}

float snapped_value(float value, float step)
{
    // The grid starts at -1. A step that doesn't divide the range can round past the top: 0.9 with
    // a step of 0.75 gives 1.25, hence the clamp.
    if (step > 0.f) value = std::round((value + 1.f) / step) * step - 1.f;
    return std::clamp(value, -1.f, 1.f);
}

// ---- Gestures

void drag_handle(MSEGStorage& ms, EnvelopeHandle handle, const HandleMovement& by)
{
    const int count = ms.n_activeSegments;
    if (count == 0) return;
    switch (handle.kind) {
    case EnvelopeHandle::loop_start:
    case EnvelopeHandle::loop_end:
        return drag_loop_marker(ms, handle.kind == EnvelopeHandle::loop_end, by.time_under_mouse);
    case EnvelopeHandle::node:
        // A handle beyond the last node is ignored.
        if (handle.index < count) drag_node(ms, handle.index, by);
        if (handle.index == count) drag_last_node(ms, by);
        return;
    case EnvelopeHandle::control_point:
        if (handle.index < count) drag_control_point(ms.segments[std::size_t(handle.index)], by);
    }
}

void draw_value(MSEGStorage& ms, float time, float value, float snap)
{
    const int count = ms.n_activeSegments;
    if (count == 0 || time < 0.f || time > ms.total_duration) return;
    const int segment = segment_under(ms, time);
    const float start = ms.segment_start_time[std::size_t(segment)];
    const float end = ms.segment_end_time[std::size_t(segment)];
    // The share of the whole keeps short segments reachable: one of 0.2 in a total of 1 gets a
    // reach of 0.05, not 0.02.
    const float reach = std::max(0.1f * (end - start), 0.05f * ms.total_duration);

    int node = segment;
    if (time - start >= reach) {
        // Between the reaches of both nodes nothing is drawn. Where they overlap, the start node
        // wins.
        if (end - time >= reach) return;
        node = segment + 1;
    }
    // With linked ends, the last node is the first one again.
    if (node == count && is_linked(ms)) node = 0;
    (node < count ? ms.segments[std::size_t(node)].v0 : ms.segments[std::size_t(segment)].nv1) =
        snapped_value(value, snap);
}

void delete_segment(MSEGStorage& ms, int segment)
{
    // The last remaining segment is kept.
    if (ms.n_activeSegments > 1) keep_cycle_full(ms, [&] { MSEGModel::remove_segment(ms, segment); });
}

// A handle takes precedence over the bare position: its control point is reset, its segment
// deleted or its node removed. Without one, a time past the end extends the envelope even if
// deletes is set; elsewhere the segment under the mouse is deleted or split.
void double_click(MSEGStorage& ms, std::optional<EnvelopeHandle> handle, float time, float value,
                  bool deletes)
{
    if (handle) {
        const auto segment = std::size_t(handle->segment(ms));
        const float start = ms.segment_start_time[segment], end = ms.segment_end_time[segment];
        // The model finds the segment by time, and its middle is farthest from both neighbours.
        if (handle->kind == EnvelopeHandle::control_point)
            MSEGModel::reset_control_point_at(ms, 0.5f * (start + end));
        else if (deletes)
            delete_segment(ms, int(segment));
        else
            keep_cycle_full(
                ms, [&] { MSEGModel::unsplit_segment_at(ms, time_to_remove(ms, handle->index), false); });
    }
    else if (time >= ms.total_duration)
        MSEGModel::extend_to(ms, time, value);
    else if (deletes)
        delete_segment(ms, segment_under(ms, time));
    else
        MSEGModel::split_segment_at(ms, time, value);
}
