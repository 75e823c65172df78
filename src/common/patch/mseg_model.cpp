/*
 * Builds and edits multi-segment envelopes, and finds the segment that plays at a time. Segments
 * store their durations and start values; rebuild_cache derives from these the end values, the
 * start and end times, the total and the loop's length, which the lookups and many edits read.
 * Whole shapes, drags and changes to all segments end by rebuilding that cache. Inserting,
 * removing, splitting, joining and extending, as well as moving the loop points, leave it as it
 * was, so rebuild_cache has to follow before times are looked up again. In LFO mode the whole
 * shape has a length of 1, and the edits of durations keep to that.
 */
#include "common/patch/mseg_model.h"

#include <algorithm>
#include <cmath>

namespace
{
using Segment = MSEGStorage::Segment;

constexpr float pi = 3.14159265f;

constexpr Segment empty_segment = [] {
    Segment segment;
    segment.cpduration = 0.5f;
    segment.type = MSEGModel::seg_linear;
    return segment;
}();

// The end value isn't set here. rebuild_cache takes it from the next segment's start, but the last
// segment of a shape with a free endpoint keeps its own, so whoever builds such a shape sets that
// one.
Segment make_segment(float duration, float start, float control_time = 0.5f, float control_value = 0.f)
{
    Segment segment = empty_segment;
    segment.duration = duration;
    segment.v0 = start;
    segment.cpduration = control_time;
    segment.cpv = control_value;
    return segment;
}

// These also bring what isn't a number into range.
float to_unit(float x)
{
    // The order of the arguments counts: std::max returns its first one when the comparison fails,
    // so a NaN becomes 0 here, and -1 in to_value.
    return std::min(std::max(0.f, x), 1.f);
}
float to_value(float x)
{
    return std::min(std::max(-1.f, x), 1.f);
}

// Whether the control point stands at a value of its own, instead of bending the way between the nodes.
bool has_control_value(const Segment& segment)
{
    return segment.type == MSEGModel::seg_bezier || segment.type == MSEGModel::seg_bump;
}

bool has_segment(const MSEGStorage& ms, int index)
{
    return index >= 0 && index < ms.n_activeSegments;
}

// Times before the total, negative ones too, pass unchanged; later ones repeat the shape. With a
// total of 4, 9.5 becomes 1.5 and 4 becomes 0. A total of 0 makes the rest NaN, which fails both
// comparisons below and gives 0.
double wrap_time(const MSEGStorage& ms, double time)
{
    const double total = ms.total_duration;
    if (time < total) return time;
    const double rest = time - std::floor(time / total) * total;
    return rest > 0. && rest < total ? rest : 0.;
}

// The loop spans the whole shape, so a shape that wants another region sets its loop points
// itself.
void finish_shape(MSEGStorage& ms, int count)
{
    ms.n_activeSegments = count;
    ms.loopStart = 0;
    ms.loopEnd = count - 1;
    MSEGModel::rebuild_cache(ms);
}
}

// Has to run after a change to the count, durations, values, loop points or modes. Loop points
// outside the active segments become -1, which stands for no point: the loop then begins at 0 or
// ends with the shape.
void MSEGModel::rebuild_cache(MSEGStorage& ms)
{
    const int count = std::clamp(ms.n_activeSegments, 0, MSEGStorage::max_segments);
    ms.n_activeSegments = count;
    if (!has_segment(ms, ms.loopStart)) ms.loopStart = -1;
    if (!has_segment(ms, ms.loopEnd)) ms.loopEnd = -1;

    // The audio may read all this meanwhile, so each number is written once, in its final form.
    float time = 0.f;
    for (int i = 0; i < count; ++i) {
        Segment& segment = ms.segments[i];
        segment.duration = std::max(0.f, segment.duration);
        segment.cpduration = to_unit(segment.cpduration);
        segment.cpv = to_value(segment.cpv);
        // Neighbours share a node, and its value belongs to the segment that starts there. An end
        // value written elsewhere therefore lasts only on the last segment, and only while the
        // endpoint isn't linked.
        if (i + 1 < count)
            segment.nv1 = ms.segments[i + 1].v0;
        else if (ms.endpointMode == endpoint_linked)
            segment.nv1 = ms.segments[0].v0;
        // The height of the control point as a share of the way between the nodes. A flat segment
        // has no such share and keeps its former one, which also avoids a division by 0.
        if (segment.nv1 != segment.v0)
            segment.control_point_ratio = (segment.cpv - segment.v0) / (segment.nv1 - segment.v0);

        ms.segment_start_time[i] = time;
        time += segment.duration;
        // Summed floats miss 1 slightly, as ten times 0.1 does. Pinning the last end lets every
        // phase below 1 find a segment.
        ms.segment_end_time[i] = i + 1 == count && ms.editMode == edit_lfo ? 1.f : time;
    }
    ms.total_duration = ms.editMode == edit_lfo ? 1.f : time;

    // Remembered for set_edit_mode, which returns to this length and end value after a time as an
    // LFO.
    if (count > 0 && ms.editMode != edit_lfo) {
        ms.saved_envelope_duration = time;
        ms.saved_envelope_end_value = ms.segments[count - 1].nv1;
    }
    const float loop_start = ms.loopStart >= 0 ? ms.segment_start_time[ms.loopStart] : 0.f;
    ms.envelope_loop_end_time = ms.loopEnd >= 0 ? ms.segment_end_time[ms.loopEnd] : ms.total_duration;
    // This is 0 when the loop starts right after its end, as set_loop_end can arrange;
    // timeline_segment_at then holds instead of looping.
    ms.loop_duration = ms.envelope_loop_end_time - loop_start;
}

// A node belongs to the segment that starts there: with ends at 1, 2 and 3, time 1 gives index 1.
// Segments of no length are therefore never found. Gives -1 for a negative time, without segments,
// or when the total is 0.
int MSEGModel::segment_index_at(const MSEGStorage& ms, double time)
{
    time = wrap_time(ms, time);
    const auto ends = ms.segment_end_time.begin(), last = ends + ms.n_activeSegments;
    const auto found = std::upper_bound(ends, last, time);
    return time < 0. || found == last ? -1 : int(found - ends);
}

// Without the loop region the whole shape repeats. Otherwise it plays up to the loop's end once
// and then repeats only the region. time_in_segment is left untouched when the result is -1.
int MSEGModel::timeline_segment_at(const MSEGStorage& ms, double time, bool without_loop_region,
                                   float& time_in_segment)
{
    if (without_loop_region) {
        const int index = segment_index_at(ms, time);
        if (index >= 0)
            time_in_segment = float(std::max(wrap_time(ms, time) - ms.segment_start_time[index], 0.));
        return index;
    }
    const int loop_start = std::max(ms.loopStart, 0), loop_end = ms.loopEnd;
    const double region_end = ms.envelope_loop_end_time, region_length = ms.loop_duration;
    int first = 0;
    if (time > region_end) {
        if (region_length <= 0. || (loop_end >= 0 && loop_end < loop_start)) { // stays at the end of the loop
            const int held = loop_end >= 0 ? loop_end : ms.n_activeSegments - 1;
            // The full duration puts the evaluation at the very end of the held segment.
            if (held >= 0) time_in_segment = ms.segments[held].duration;
            return held;
        }
        const double past = time - region_end;
        // With a loop from 1 to 3, time 6.5 is 3.5 past the end; taking off one whole round of 2
        // leaves 1.5, so it plays what stands at 2.5.
        const double within = past - std::floor(past / region_length) * region_length;
        time = std::min(ms.segment_start_time[loop_start] + within, region_end);
        // A time exactly at the loop's start is also the end of the segment before it, which the
        // search below would pick if it began at 0.
        first = loop_start;
    }
    // At a node, the segment before it still plays its end.
    const auto ends = ms.segment_end_time.begin(), last = ends + ms.n_activeSegments;
    const auto found = std::lower_bound(ends + first, last, time);
    if (found == last) return -1;
    const int index = int(found - ends);
    time_in_segment = float(std::max(time - ms.segment_start_time[index], 0.));
    return index;
}

// ---- Whole shapes

void MSEGModel::reset_segments(MSEGStorage& ms)
{
    ms.segments.fill(empty_segment);
}

void MSEGModel::reset_to_single_segment(MSEGStorage& ms)
{
    ms.endpointMode = endpoint_free;
    ms.editMode = edit_envelope;
    ms.loopMode = loop_on;
    ms.segments[0] = make_segment(1.f, 1.f);
    // Falls from 1 to 0. The endpoint has to be free, or rebuild_cache would put the start value
    // here.
    ms.segments[0].nv1 = 0.f;
    finish_shape(ms, 1);
}

void MSEGModel::create_default_lfo(MSEGStorage& ms)
{
    ms.editMode = edit_lfo;
    ms.loopMode = loop_on;
    reset_segments(ms);
    constexpr float nodes[] = {0.f, 1.f, 0.f, -1.f};
    for (int i = 0; i < 4; ++i) {
        ms.segments[i] = make_segment(0.25f, nodes[i]);
        // The two quarters that lead back to 0 take the deform with the opposite sign.
        ms.segments[i].invertDeform = i % 2 == 1;
    }
    finish_shape(ms, 4);
}

void MSEGModel::create_default_envelope(MSEGStorage& ms)
{
    ms.endpointMode = endpoint_free;
    ms.editMode = edit_envelope;
    ms.loopMode = loop_gated;
    reset_segments(ms);
    // A control value of 0.8 bends the rise so that it has covered (1 + 0.8) / 2 = 0.9 of its way
    // at half its time.
    ms.segments[0] = make_segment(1.f, 0.f, 0.5f, 0.8f);
    ms.segments[1] = make_segment(1.f, 1.f, 0.5f, 0.8f);
    ms.segments[2] = make_segment(1.f, 0.5f, 0.8f, 0.5f);
    ms.segments[3] = make_segment(1.f, 0.5f, 0.8f, 0.5f);
    ms.n_activeSegments = 4;
    // Segment 2 is flat at 0.5, so looping over it alone holds that level until the release, when
    // the gated loop goes on to segment 3. finish_shape would loop over everything, hence the
    // direct call of rebuild_cache.
    ms.loopStart = ms.loopEnd = 2; // sustains
    rebuild_cache(ms);
}

void MSEGModel::create_sawtooth_plucks(MSEGStorage& ms, int count, float curvature)
{
    // Each pluck takes two segments, a fall and a jump of no length, so only half as many fit.
    count = std::clamp(count, 1, MSEGStorage::max_segments / 2);
    const bool is_lfo = ms.editMode == edit_lfo;
    if (!is_lfo) ms.endpointMode = endpoint_free;
    ms.loopMode = loop_on;
    reset_segments(ms);
    for (int i = 0; i < count; ++i) {
        ms.segments[2 * i] = make_segment(is_lfo ? 1.f / float(count) : 1.f, 1.f, 0.5f, curvature);
        ms.segments[2 * i + 1] = make_segment(0.f, -1.f); // back up at once
    }
    // An envelope leaves out the jump after its last fall: three plucks make five segments there,
    // but six in an LFO.
    const int used = is_lfo ? 2 * count : 2 * count - 1;
    ms.segments[used - 1].nv1 = -1.f;
    finish_shape(ms, used);
}

void MSEGModel::create_step_sequence(MSEGStorage& ms, int count)
{
    count = std::clamp(count, 1, MSEGStorage::max_segments);
    ms.endpointMode = endpoint_free;
    ms.loopMode = loop_on;
    reset_segments(ms);
    for (int i = 0; i < count; ++i) {
        // The steps climb evenly from 0 to 1: five of them stand at 0, 0.25, 0.5, 0.75 and 1. The
        // maximum keeps a single step from dividing 0 by 0.
        ms.segments[i] = make_segment(ms.editMode == edit_lfo ? 1.f / float(count) : 1.f,
                                      float(i) / float(std::max(1, count - 1)));
        ms.segments[i].type = seg_hold;
    }
    ms.segments[count - 1].nv1 = ms.segments[0].v0;
    finish_shape(ms, count);
}

// Straight segments join points taken from one sine cycle; four of them start at 0, 1, 0 and -1.
// The linked endpoint closes the cycle, and the length is 1 in both modes.
void MSEGModel::create_sine_shape(MSEGStorage& ms, int count)
{
    count = std::clamp(count, 1, MSEGStorage::max_segments);
    ms.endpointMode = endpoint_linked;
    ms.loopMode = loop_on;
    reset_segments(ms);
    for (int i = 0; i < count; ++i)
        ms.segments[i] = make_segment(1.f / float(count), std::sin(2.f * pi * float(i) / float(count)));
    finish_shape(ms, count);
}

// ---- Dragging nodes in time

void MSEGModel::start_drag(MSEGStorage& ms)
{
    // Has to run before the first move of a drag with a grid, because snap_segment_duration adds
    // each move to drag_duration, not to the snapped length.
    for (MSEGStorage::Segment& segment : ms.segments) {
        segment.drag_duration = segment.duration;
        segment.drag_v0 = segment.v0;
        segment.drag_nv1 = segment.nv1;
    }
}

// Puts the segment's end, not its length, on the grid. Small moves add up in drag_duration: with a
// start of 1, a length of 0.5 and a grid of 0.25, a move of 0.1 changes nothing, but a second one
// reaches 1.7, which rounds to 1.75 and a length of 0.75. A maximum of 0 sets no limit.
void MSEGModel::snap_segment_duration(MSEGStorage& ms, int index, float delta, float snap, float maximum)
{
    Segment& segment = ms.segments[index];
    if (snap <= 0.f) {
        segment.duration = std::max(segment.duration + delta, 0.f);
        segment.drag_duration = segment.duration;
        return;
    }
    constexpr float rounding = 1e-5f; // the grid isn't exact
    segment.drag_duration = std::max(segment.drag_duration + delta, 0.f);
    const float start = ms.segment_start_time[index];
    const float snapped = std::round((segment.drag_duration + start) / snap) * snap - start;
    // A grid line before the segment's start or beyond the maximum is refused. The length stays,
    // while drag_duration keeps the move for the next call.
    if (snapped < -rounding || (maximum > 0.f && snapped > maximum + rounding)) return;
    segment.duration = std::max(snapped, 0.f);
}

void MSEGModel::move_segment_boundary(MSEGStorage& ms, int index, float delta, float snap)
{
    if (!has_segment(ms, index)) return;
    Segment& left = ms.segments[index];
    Segment* right = has_segment(ms, index + 1) ? &ms.segments[index + 1] : nullptr;
    // A move that would use up either neighbour is dropped, but one that lengthens a segment of no
    // length still passes.
    if (left.duration + delta <= 0.f) delta = std::max(delta, 0.f);
    if (right && right->duration - delta <= 0.f) delta = std::min(delta, 0.f);

    const float both = left.duration + (right ? right->duration : 0.f);
    if (both <= 0.f) return; // else a grid near by would make time of nothing
    snap_segment_duration(ms, index, delta, snap, both);
    // The right one gets what remains of the sum, so later nodes stay put: lengths of 1 and 2
    // moved by 0.25 become 1.25 and 1.75.
    if (right) right->duration = std::max(both - left.duration, 0.f);
    rebuild_cache(ms);
}

void MSEGModel::adjust_segment_duration(MSEGStorage& ms, int index, float delta, float snap,
                                        float maximum_total)
{
    if (!has_segment(ms, index)) return;
    Segment& segment = ms.segments[index];
    const float before = segment.duration;
    const bool is_lfo = ms.editMode == edit_lfo;
    if (is_lfo) {
        const float end = ms.segment_end_time[index];
        // Keeps the end node within 0 to 1 and the length from going below 0. An end at 0.75 can
        // move by 0.25 at most.
        delta = std::max(std::clamp(delta, -end, 1.f - end), -before);
    }
    // Only growth is limited. A shape already above the maximum can't grow, but can still shrink.
    if (maximum_total > 0.f && delta > 0.f)
        delta = std::min(delta, std::max(maximum_total - ms.total_duration, 0.f));
    snap_segment_duration(ms, index, delta, snap, 0.f);

    if (is_lfo) {
        // The length stays 1: later segments give way, the last ones first, or the last one fills the gap.
        segment.duration = std::min(segment.duration, std::max(1.f - ms.segment_start_time[index], 0.f));
        // Measured afterwards, as the grid may have changed the move. If the first of four
        // quarters grows by 0.3, the last gives its whole 0.25 and the third gives 0.05.
        float grown = segment.duration - before;
        if (grown < 0.f) ms.segments[ms.n_activeSegments - 1].duration -= grown;
        for (int i = ms.n_activeSegments - 1; i > index && grown > 0.f; --i) {
            const float taken = std::min(grown, ms.segments[i].duration);
            ms.segments[i].duration -= taken;
            grown -= taken;
        }
    }
    rebuild_cache(ms);
}

// ---- One segment

void MSEGModel::reset_control_point_at(MSEGStorage& ms, double time)
{
    const int index = segment_index_at(ms, time);
    if (index < 0) return;
    Segment& segment = ms.segments[index];
    segment.cpduration = 0.5f;
    // Halfway between the nodes the bezier control point lies on the straight line; for a linear
    // segment, 0 means no bend.
    segment.cpv = segment.type == seg_bezier ? 0.5f * (segment.v0 + segment.nv1) : 0.f;
}

// A place equal to the count appends. Returns false, with nothing changed, for a place out of
// range or when the array is full.
bool MSEGModel::insert_segment(MSEGStorage& ms, int before)
{
    const int count = ms.n_activeSegments;
    if (before < 0 || before > count || count >= MSEGStorage::max_segments) return false;
    const auto place = ms.segments.begin() + before;
    // Moves the last segment first, since the ranges overlap and going forwards would overwrite
    // segments not yet moved.
    std::move_backward(place, ms.segments.begin() + count, ms.segments.begin() + count + 1);
    const float next_value = before < count ? place[1].v0 : ms.segments[0].v0;
    *place = make_segment(0.25f, 0.f, 0.5f, 0.5f * next_value);
    ms.n_activeSegments = count + 1;
    if (ms.loopStart >= before) ++ms.loopStart;
    // A segment inserted right behind the loop's last one joins the loop: a loop over 1 to 2
    // becomes 1 to 3 after inserting at 3. So both halves of a split last segment stay inside.
    if (ms.loopEnd >= 0 && ms.loopEnd >= before - 1) ++ms.loopEnd;
    return true;
}

void MSEGModel::remove_segment(MSEGStorage& ms, int index)
{
    if (!has_segment(ms, index)) return;
    const auto place = ms.segments.begin() + index;
    std::move(place + 1, ms.segments.begin() + ms.n_activeSegments, place);
    --ms.n_activeSegments;
    if (ms.loopStart > index) --ms.loopStart;
    // Removing the loop's last segment makes the one before it the last. An end at 0 stays,
    // because -1 would mean no loop end.
    if (ms.loopEnd > 0 && ms.loopEnd >= index) --ms.loopEnd;
}

void MSEGModel::split_segment_at(MSEGStorage& ms, double time, float value)
{
    const int index = segment_index_at(ms, time);
    if (index < 0) return;
    const Segment whole = ms.segments[index];
    const float start = ms.segment_start_time[index], end = ms.segment_end_time[index];
    if (!insert_segment(ms, index + 1)) return;

    const float node_time = float(wrap_time(ms, time)), node_value = to_value(value);
    Segment& first = ms.segments[index];
    Segment& second = ms.segments[index + 1];
    // Both halves keep the type, control point and deform settings of the whole. Split at 1.5, a
    // segment from 1 to 3 gives lengths of 0.5 and 1.5.
    second = whole;
    first.duration = node_time - start;
    second.duration = end - node_time;
    first.nv1 = second.v0 = node_value;
}

void MSEGModel::unsplit_segment_at(MSEGStorage& ms, double time, bool wrap_time)
{
    const int last = ms.n_activeSegments - 1;
    if (last < 1) return;
    const bool past_end = time >= ms.total_duration;
    const int index = past_end && !wrap_time ? last : std::max(segment_index_at(ms, time), 0);
    const bool is_end_node =
        past_end || ms.segment_end_time[index] - time < time - ms.segment_start_time[index];
    if (is_end_node && index == last) {
        remove_segment(ms, last);
        return;
    }
    const int merged = is_end_node ? index + 1 : index;
    // The segment before the node takes over the length and end value of the one after it, so the
    // total stays: lengths of 1, 2 and 3 joined at the first inner node give 3 and 3. For the very
    // first node, the last segment takes over.
    Segment& kept = ms.segments[merged > 0 ? merged - 1 : last];
    kept.duration += ms.segments[merged].duration;
    kept.nv1 = ms.segments[merged].nv1;
    remove_segment(ms, merged);
}

void MSEGModel::extend_to(MSEGStorage& ms, double time, float value)
{
    const int count = ms.n_activeSegments, loop_end = ms.loopEnd;
    if (ms.editMode == edit_lfo || time < ms.total_duration || !insert_segment(ms, count)) return;
    // insert_segment would have drawn the new segment into a loop that ends with the shape. A
    // missing loop end is fixed at the former last segment for the same reason.
    ms.loopEnd = loop_end >= 0 ? loop_end : count - 1; // the new segment comes after the loop

    Segment& added = ms.segments[count];
    added = make_segment(float(time - ms.total_duration), count > 0 ? ms.segments[count - 1].nv1 : 0.f);
    added.nv1 = to_value(value);
    if (ms.endpointMode == endpoint_linked) {
        Segment& first = ms.segments[0];
        // With a linked endpoint rebuild_cache copies the first value to the end, so the new value
        // has to go to the first node, or it would be lost.
        first.v0 = added.nv1;
        if (has_control_value(first))
            first.cpv = first.v0 + first.control_point_ratio * (first.nv1 - first.v0);
    }
}

// ---- All segments

void MSEGModel::reverse_segments(MSEGStorage& ms)
{
    if (ms.n_activeSegments == 0) return;
    // Kept because the loop below overwrites the start values, and this one becomes the end of the
    // reversed shape.
    const float first_value = ms.segments[0].v0;
    const auto end = ms.segments.begin() + ms.n_activeSegments;
    std::reverse(ms.segments.begin(), end);
    for (auto segment = ms.segments.begin(); segment != end; ++segment) {
        segment->v0 = segment->nv1;
        // A bend of 0.8 has covered 0.9 of the way at the middle; seen backwards that is 0.1,
        // which is a bend of -0.8. A bezier control value is a level and stays, so only its time
        // is mirrored.
        if (segment->type == seg_linear) segment->cpv = -segment->cpv;
        if (segment->type == seg_bezier) segment->cpduration = 1.f - segment->cpduration;
    }
    end[-1].nv1 = first_value;
    rebuild_cache(ms);
}

void MSEGModel::scale_durations(MSEGStorage& ms, float factor, float maximum_total)
{
    if (ms.editMode == edit_lfo) return; // its length is 1
    // A limit lowers the factor for all alike, keeping the proportions: a total of 4 with a factor
    // of 3 and a maximum of 10 is scaled by 2.5.
    if (maximum_total > 0.f && ms.total_duration * factor > maximum_total)
        factor = maximum_total / ms.total_duration;
    for (int i = 0; i < ms.n_activeSegments; ++i) ms.segments[i].duration *= factor;
    rebuild_cache(ms);
}

void MSEGModel::scale_values(MSEGStorage& ms, float factor)
{
    for (int i = 0; i < ms.n_activeSegments; ++i) {
        Segment& segment = ms.segments[i];
        segment.v0 *= factor;
        segment.nv1 *= factor;
        // For other types cpv is a bend or a count of repetitions, not a level, so it must not
        // scale with the nodes.
        if (has_control_value(segment)) segment.cpv *= factor;
    }
    rebuild_cache(ms);
}

void MSEGModel::set_all_durations(MSEGStorage& ms, float duration)
{
    // An LFO ignores the given duration and shares its length of 1 evenly, so four segments get
    // 0.25 each.
    if (ms.editMode == edit_lfo) duration = 1.f / float(std::max(1, ms.n_activeSegments));
    for (int i = 0; i < ms.n_activeSegments; ++i) ms.segments[i].duration = duration;
    rebuild_cache(ms);
}

// Rescales the durations in proportion: 1, 1 and 2 become 0.25, 0.25 and 0.5 as an LFO, and regain
// their total of 4 on the way back.
void MSEGModel::set_edit_mode(MSEGStorage& ms, int mode)
{
    if (mode == ms.editMode) return;
    float target = 1.f, sum = 0.f;
    if (mode != edit_lfo) {
        if (ms.saved_envelope_duration > 0.f) target = ms.saved_envelope_duration;
        // A saved value below -1 counts as none, and the end then stays as it is.
        if (ms.saved_envelope_end_value >= -1.f && ms.n_activeSegments > 0)
            ms.segments[ms.n_activeSegments - 1].nv1 = ms.saved_envelope_end_value;
    }
    for (int i = 0; i < ms.n_activeSegments; ++i) sum += ms.segments[i].duration;
    for (int i = 0; i < ms.n_activeSegments; ++i) {
        float& duration = ms.segments[i].duration;
        // Without any length there are no proportions to keep, so the segments share the target
        // evenly.
        duration = sum > 0.f ? duration * target / sum : target / float(ms.n_activeSegments);
    }
    // Has to be set before the rebuild, which goes by the mode to pin the length to 1 or to save
    // the envelope's.
    ms.editMode = mode;
    rebuild_cache(ms);
}

// ---- The loop region

void MSEGModel::set_loop_end(MSEGStorage& ms, int index)
{
    // An end placed before the start pulls the start to just behind it: a loop over 2 to 3 given
    // the end 0 starts at 1. That region is empty, so playback holds at the end of segment 0.
    ms.loopEnd = index;
    if (ms.loopStart >= 0 && index < ms.loopStart)
        ms.loopStart = std::min(index + 1, ms.n_activeSegments - 1);
}

void MSEGModel::set_loop_start(MSEGStorage& ms, int index)
{
    ms.loopStart = index;
    // The counterpart: a loop over 1 to 2 given the start 4 ends at 3, which is again an empty
    // region.
    if (ms.loopEnd >= 0 && ms.loopEnd < index) ms.loopEnd = std::max(index - 1, 0);
}
