/*
 * Converts between the times and values of an envelope and pixels, and derives from that the grid
 * lines, the places of the handles and the stretch of time on show. An EnvelopePlot copies
 * axisStart and axisWidth when it is built, so one built before the view changes goes on
 * describing the old view. Handles, loop times and the view are read from segment_start_time,
 * segment_end_time and total_duration, which must match the segments by then. Showing all, zooming
 * and scrolling end with clamp_view.
 */
#include "gui/mseg/envelope_plot.h"

#include "common/patch/mseg_model.h"

#include <algorithm>
#include <cmath>

namespace
{
// Between two lines; patches may hold anything.
float grid_step(float stored)
{
    // A step of 0 would keep the doubling loops of both grids from ending, as twice 0 is still 0.
    return std::isfinite(stored) && stored > 0.f ? stored : 0.01f;
}

juce::Rectangle<float> around(float x, float y)
{
    return juce::Rectangle(handle_size, handle_size).withCentre({x, y});
}

juce::Point<float> control_point(const EnvelopePlot& plot, const MSEGStorage& ms, int index)
{
    const MSEGStorage::Segment& segment = ms.segments[std::size_t(index)];
    // Types without a case below keep the point at half the duration and at the mean of both
    // values.
    float share = 0.5f, value = 0.5f * (segment.v0 + segment.nv1);
    // Here cpv runs from -1 at v0 to 1 at nv1: between 0 and 1, a cpv of 0.5 gives 0.75. For the
    // types in the next case it is the value itself.
    if (segment.type == MSEGModel::seg_linear)
        value = segment.v0 + (segment.nv1 - segment.v0) * 0.5f * (segment.cpv + 1.f);
    if (segment.type == MSEGModel::seg_bezier || segment.type == MSEGModel::seg_bump) value = segment.cpv;
    if (segment.type == MSEGModel::seg_bezier) share = segment.cpduration;
    const float time = ms.segment_start_time[std::size_t(index)] + share * segment.duration;
    return {plot.x_of(time), plot.y_of(value)};
}

float longest_view(const MSEGStorage& ms)
{
    // 10 units give a view of 32, 40 give 80 and 100 give 128.
    return std::clamp(2.f * ms.total_duration, 32.f, 128.f);
}
}

EnvelopePlot::EnvelopePlot(juce::Rectangle<float> canvas, const MSEGStorage& ms)
    : canvas(canvas),
      area(canvas.withTrimmedLeft(28.f).withTrimmedTop(15.f).withTrimmedRight(10.f).withTrimmedBottom(18.f)),
      start(ms.axisStart), duration(ms.axisWidth)
{
}

bool EnvelopePlot::is_on_time_axis(juce::Point<float> at) const
{
    return at.x >= area.getX() && at.x < area.getRight() && at.y >= area.getBottom() &&
           at.y < canvas.getBottom();
}

// ---- Grids

std::vector<TimeLine> time_grid(const MSEGStorage& ms)
{
    // Halved or doubled until 4 to 20 steps fit: with a width of 16, a step of 0.25 goes from 64
    // steps over 32 to 16, and ends as 1.
    float step = grid_step(ms.hSnapDefault);
    while (ms.axisWidth / step < 4.f) step *= 0.5f;
    while (ms.axisWidth / step > 20.f) step *= 2.f;

    std::vector<TimeLine> lines;
    const int first = int(std::ceil(ms.axisStart / step));
    // Rounded up, so the last line can lie behind the right edge; drawGrids leaves that one out.
    const int last = int(std::ceil((ms.axisStart + ms.axisWidth) / step));
    for (int i = first; i <= last; ++i) {
        // Multiplied, not summed up, so that rounding errors don't grow from line to line.
        const float time = float(i) * step;
        lines.push_back({time, std::fabs(time - std::round(time)) < 0.0001f});
    }
    return lines;
}

std::vector<ValueLine> value_grid(const MSEGStorage& ms, bool is_unipolar)
{
    float step = grid_step(ms.vSnapDefault);
    while (step < (is_unipolar ? 0.05f : 0.1f)) step *= 2.f;

    std::vector<ValueLine> lines;
    // The 0.0001 keeps a rounding error in 1 / step from adding a line. A step of 0.3 needs 4
    // steps, and the last label, 1.2, is clamped to 1.
    const int last = std::max(1, int(std::ceil(1.f / step - 0.0001f))), first = is_unipolar ? 0 : -last;
    for (int i = first; i <= last; ++i) {
        const float label = std::clamp(float(i) * step, -1.f, 1.f);
        // A unipolar label of 0.25 lies at the value -0.5.
        lines.push_back({label, is_unipolar ? 2.f * label - 1.f : label, i == 0 || i == first || i == last});
    }
    return lines;
}

// ---- Segments

int segment_under(const MSEGStorage& ms, float time)
{
    return time < ms.total_duration ? std::max(MSEGModel::segment_index_at(ms, time), 0)
                                    : ms.n_activeSegments - 1;
}

// ---- Handles

int EnvelopeHandle::segment(const MSEGStorage& ms) const
{
    // With 4 segments the last node has index 4 and shows segment 3.
    return is_loop_marker() ? -1 : std::min(index, ms.n_activeSegments - 1);
}

bool has_control_point(const MSEGStorage::Segment& segment)
{
    return segment.duration > 0.01f && segment.type != MSEGModel::seg_hold;
}

bool control_point_moves(const MSEGStorage::Segment& segment)
{
    return segment.type == MSEGModel::seg_linear || segment.type == MSEGModel::seg_bezier ||
           segment.type == MSEGModel::seg_bump;
}

bool control_point_moves_in_time(const MSEGStorage::Segment& segment)
{
    return segment.type == MSEGModel::seg_bezier || segment.type == MSEGModel::seg_brownian;
}

std::vector<PlacedHandle> place_handles(const EnvelopePlot& plot, const MSEGStorage& ms)
{
    // MSEGCanvas::handleAt takes the first match. Where places overlap, loop markers win over the
    // rest, and a node wins over the control point of its own segment, which in turn wins over the
    // next node.
    std::vector<PlacedHandle> handles;
    if (has_loop(ms)) {
        const float top = plot.canvas.getBottom() - 17.f;
        const juce::Rectangle marker(0.f, top, loop_marker_width, loop_marker_height);
        // Both markers lie inside the loop: this one extends to the right of its start, the other
        // to the left of its end.
        handles.push_back(
            {{EnvelopeHandle::loop_start}, marker.withX(plot.x_of(loop_start_time(ms)) - 0.5f)});
        handles.push_back(
            {{EnvelopeHandle::loop_end}, marker.withRightX(plot.x_of(loop_end_time(ms)) + 0.5f)});
    }
    const int count = ms.n_activeSegments;
    for (int i = 0; i < count; ++i) {
        const MSEGStorage::Segment& segment = ms.segments[std::size_t(i)];
        const float start = ms.segment_start_time[std::size_t(i)];
        handles.push_back({{EnvelopeHandle::node, i}, around(plot.x_of(start), plot.y_of(segment.v0))});
        if (has_control_point(segment)) {
            const auto at = control_point(plot, ms, i);
            handles.push_back({{EnvelopeHandle::control_point, i}, around(at.x, at.y)});
        }
    }
    // No segment begins at the last node, so its value is the end value of the last segment.
    if (count > 0) {
        const float end_value = ms.segments[std::size_t(count - 1)].nv1;
        handles.push_back(
            {{EnvelopeHandle::node, count}, around(plot.x_of(ms.total_duration), plot.y_of(end_value))});
    }
    return handles;
}

// ---- Loops

bool has_loop(const MSEGStorage& ms)
{
    return ms.editMode == MSEGModel::edit_envelope && ms.loopMode != MSEGModel::loop_off;
}

int first_of_loop(const MSEGStorage& ms)
{
    return std::max(ms.loopStart, 0);
}

int last_of_loop(const MSEGStorage& ms)
{
    // A negative index stands for an open end: the last active segment, or 0 if there is none.
    return ms.loopEnd >= 0 ? ms.loopEnd : std::max(ms.n_activeSegments - 1, 0);
}

float loop_start_time(const MSEGStorage& ms)
{
    return ms.segment_start_time[std::size_t(first_of_loop(ms))];
}

float loop_end_time(const MSEGStorage& ms)
{
    return ms.segment_end_time[std::size_t(last_of_loop(ms))];
}

// The loop begins with the last segment at the latest, and ends with the first one at the earliest.
float reachable_time(const MSEGStorage& ms, EnvelopeHandle::Kind marker, float time)
{
    // With segments of 1, 2 and 1 units, the start marker reaches 0 to 3 and the end marker 1 to
    // 4.
    const auto last = std::size_t(std::max(ms.n_activeSegments - 1, 0));
    return marker == EnvelopeHandle::loop_start
               ? std::clamp(time, 0.f, ms.segment_start_time[last])
               : std::clamp(time, ms.segment_end_time[0], ms.segment_end_time[last]);
}

// ---- The time on show

bool has_view(const MSEGStorage& ms)
{
    return std::isfinite(ms.axisStart) && std::isfinite(ms.axisWidth) && ms.axisStart >= 0.f &&
           ms.axisWidth > 0.f;
}

void show_all(MSEGStorage& ms)
{
    ms.axisStart = 0.f;
    ms.axisWidth = ms.editMode == MSEGModel::edit_lfo ? 1.f : std::max(ms.total_duration, 1.f);
    clamp_view(ms);
}

void clamp_view(MSEGStorage& ms)
{
    const float longest = ms.editMode == MSEGModel::edit_lfo ? 1.f : longest_view(ms);
    // The width comes first, since the limit of the start depends on it and must not fall below 0.
    ms.axisWidth = std::clamp(ms.axisWidth, 0.05f, longest);
    ms.axisStart = std::clamp(ms.axisStart, 0.f, longest - ms.axisWidth);
}

void follow_node(MSEGStorage& ms, int node)
{
    clamp_view(ms);
    if (ms.editMode == MSEGModel::edit_lfo || node < 0 || node > ms.n_activeSegments) return;
    const float time =
        node < ms.n_activeSegments ? ms.segment_start_time[std::size_t(node)] : ms.total_duration;
    // Moves no further than needed: with a width of 8 and a start of 2, a node at 12 moves the
    // start to 4 and lies at the right edge.
    ms.axisStart = std::clamp(ms.axisStart, std::max(time - ms.axisWidth, 0.f), time);
}

void zoom_view(MSEGStorage& ms, const EnvelopePlot& plot, float x, float amount)
{
    const float time = plot.time_at(x);
    ms.axisWidth -= amount * ms.axisWidth;
    // The least width has to count here already. If only clamp_view applied it, the start would
    // belong to a narrower view and the place under x would slip.
    const float width = std::max(ms.axisWidth, 0.05f);
    ms.axisStart = time - (x - plot.area.getX()) * width / plot.area.getWidth();
    clamp_view(ms);
}

void scroll_view(MSEGStorage& ms, float amount)
{
    ms.axisStart += amount * ms.axisWidth;
    clamp_view(ms);
}
