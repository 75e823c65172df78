/*
 * Turns an envelope into paths to draw. It walks the segments from left to right, collects points
 * with a plain and a deformed height, and joins them into the curve, the deformed curve and the
 * filled shape. The evaluator carries state from call to call, so times must be asked for in
 * rising order. The points are kept, so that of_segment() can draw one segment later.
 */
#include "gui/mseg/envelope_curve.h"

#include "common/patch/mseg_model.h"

#include <algorithm>
#include <cmath>

namespace
{
// Reads the envelope from left to right. Random segments look the same each time.
struct Reader
{
    const MSEGStorage& envelope;
    const float deform;
    MSEGEvaluatorState state{};

    Reader(const MSEGStorage& envelope, float deform) : envelope(envelope), deform(deform)
    {
        state.random.set_seed(8675309);
    }
    float value_at(float time)
    {
        // The model wants whole and fractional time apart: 2.75 becomes 2 and 0.75.
        const float whole = std::floor(time);
        return MSEGModel::value_at(envelope, state, int(whole), time - whole, deform, true);
    }
};
}

// Nodes lie exactly where they are, so that jumps are vertical. Between them there is a point per pixel.
EnvelopeCurve::EnvelopeCurve(const EnvelopePlot& plot, const MSEGStorage& ms, float deform, float ground)
{
    constexpr float gap = 0.25f; // to a node: a rounded time might lie on its other side
    const float left = plot.area.getX(), right = plot.area.getRight();
    // Two readers, because each needs an evaluator state of its own.
    Reader plain(ms, 0.f), bent(ms, deform);
    const auto add_node = [&](int segment, float x, float value) {
        const float y = plot.y_of(value);
        if (x >= left && x <= right) points.push_back({x, y, y, segment});
    };
    const int count = ms.n_activeSegments;
    for (int i = 0; i < count; ++i) {
        const MSEGStorage::Segment& segment = ms.segments[std::size_t(i)];
        const bool is_bent = deform != 0.f && segment.type != MSEGModel::seg_brownian;
        const float start = plot.x_of(ms.segment_start_time[std::size_t(i)]);
        const float end = plot.x_of(ms.segment_end_time[std::size_t(i)]);
        add_node(i, start, segment.v0);
        // Starts on a whole x past the gap: a segment from 10.9 to 15.1 gets points at 12, 13 and
        // 14, besides its two nodes.
        for (float x = std::max(left, std::ceil(start + gap)); x <= std::min(right, end - gap); x += 1.f) {
            const float time = plot.time_at(x), y = plot.y_of(plain.value_at(time));
            points.push_back({x, y, is_bent ? plot.y_of(bent.value_at(time)) : y, i});
        }
        // A held segment keeps its start value to the end; the next node at the same x then makes
        // the vertical jump.
        add_node(i, end, segment.type == MSEGModel::seg_hold ? segment.v0 : segment.nv1);
    }
    if (const float end = plot.x_of(ms.total_duration); count > 0 && end <= right) { // stays where it ends
        const float end_value = ms.segments[std::size_t(count - 1)].nv1;
        // If the envelope ends left of the area, the flat line begins at the left edge.
        add_node(count - 1, std::max(end, left), end_value);
        add_node(count - 1, right, end_value);
    }
    // Without points the paths stay empty, and front() and back() below would be invalid.
    if (points.empty()) return;

    curve = line(&Point::y);
    if (deform != 0.f) deformed = line(&Point::deformed_y);
    fill = curve;
    fill.lineTo(points.back().x, plot.y_of(ground));
    fill.lineTo(points.front().x, plot.y_of(ground));
    fill.closeSubPath();
}

juce::Path EnvelopeCurve::of_segment(int segment) const
{
    return segment < 0 ? juce::Path() : line(&Point::y, segment);
}

juce::Path EnvelopeCurve::line(float Point::*y, int segment) const
{
    juce::Path path;
    bool has_begun = false;
    for (const Point& point : points) {
        if (segment >= 0 && point.segment != segment) continue;
        has_begun ? path.lineTo(point.x, point.*y) : path.startNewSubPath(point.x, point.*y);
        has_begun = true;
    }
    return path;
}
