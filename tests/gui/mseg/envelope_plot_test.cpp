/*
 * Checks how an envelope is laid out on a canvas: the conversion between pixels and time or value,
 * the visible stretch of time, the grid lines, the handles and the curve. The stretch on show is
 * kept in the storage as axisStart and axisWidth; zooming, scrolling and following a node change
 * it there. A plot is made from a canvas and a storage, so tests that have changed the view pass a
 * new one.
 */
#include "envelopes.h"
#include "gui/mseg/envelope_curve.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
// The curve's area starts at x 28 and y 15, and so ends at 740 and 312.
const juce::Rectangle<float> canvas(0, 0, 750, 330); // 712 x 297 for the curve

std::pair<float, float> view(const MSEGStorage& ms)
{
    return {ms.axisStart, ms.axisWidth};
}
}

TEST(EnvelopePlot, ShowsSomeOfTheTime)
{
    MSEGStorage ms = four_lines();
    show_all(ms);
    EXPECT_EQ(view(ms), std::pair(0.f, 4.f));
    const EnvelopePlot whole(canvas, ms);
    // Four units share 712 pixels, which makes 178 for each.
    EXPECT_FLOAT_EQ(whole.x_of(1.f), 28.f + 178.f);
    EXPECT_FLOAT_EQ(whole.time_at(whole.x_of(2.7f)), 2.7f);
    EXPECT_FLOAT_EQ(whole.y_of(-1.f), 312.f);
    EXPECT_FLOAT_EQ(whole.value_at(whole.y_of(0.3f)), 0.3f);

    zoom_view(ms, whole, whole.x_of(1.f), 0.5f); // the mouse keeps its time
    // Time 1 lay a quarter into the view and still does: 1 - 0.25 * 2 = 0.5.
    EXPECT_EQ(view(ms), std::pair(0.5f, 2.f));
    // Scrolling is measured in widths of the view: 0.25 * 2 moves it by 0.5.
    scroll_view(ms, 0.25f);
    EXPECT_EQ(view(ms), std::pair(1.f, 2.f));
    // The view moves no further than needed: node 4 ends up on its right edge, node 1 on its left.
    follow_node(ms, 4);
    EXPECT_EQ(view(ms), std::pair(2.f, 2.f));
    follow_node(ms, 1);
    EXPECT_EQ(view(ms), std::pair(1.f, 2.f));
    scroll_view(ms, -9.f);
    EXPECT_EQ(view(ms), std::pair(0.f, 2.f));
    scroll_view(ms, 99.f); // behind a short envelope there is room
    EXPECT_EQ(view(ms), std::pair(30.f, 2.f));
    // The width stays between 0.05 and 32, however hard the zoom is pulled.
    zoom_view(ms, {canvas, ms}, 28.f, -99.f);
    EXPECT_EQ(view(ms), std::pair(0.f, 32.f));
    zoom_view(ms, {canvas, ms}, 28.f, 99.f);
    EXPECT_EQ(view(ms), std::pair(0.f, 0.05f));

    MSEGModel::set_edit_mode(ms, MSEGModel::edit_lfo);
    scroll_view(ms, 1000.f);
    // An LFO ends at 1 and has no room behind it, so the view stops at 1 - 0.05.
    EXPECT_THAT(view(ms), Pair(FloatEq(0.95f), 0.05f));
    for (const float width : {0.f, -1.f, NAN, INFINITY}) {
        ms.axisWidth = width;
        EXPECT_FALSE(has_view(ms)) << width;
    }
}

TEST(EnvelopePlot, GridsFollowTheDivisions)
{
    const auto times = [](float step, float start, float width) {
        MSEGStorage ms;
        ms.hSnapDefault = step;
        ms.axisStart = start;
        ms.axisWidth = width;
        std::string text;
        for (const auto& line : time_grid(ms))
            text += fixed_text(line.time, 3) + (line.is_whole_unit ? "! " : " ");
        return text;
    };
    // The view ends at 1.9, yet the line at 2 is included: the grid runs on to the first line
    // behind the edge.
    EXPECT_EQ(times(0.25f, 0.9f, 1.f), "1.000! 1.250 1.500 1.750 2.000! ");
    // Few lines are divided further, here into quarters, and many are thinned out: eighths over 8
    // units become halves.
    EXPECT_EQ(times(1.f, 0.f, 1.f), "0.000! 0.250 0.500 0.750 1.000! ");
    EXPECT_EQ(times(0.125f, 0.f, 8.f).substr(0, 18), "0.000! 0.500 1.000");
    // A step like these could mean no lines at all or a loop without end; the grid must still
    // finish and contain something.
    for (const float damaged : {0.f, -1.f, NAN, INFINITY, 1e-40f, 1e30f})
        EXPECT_FALSE(times(damaged, 0.f, 4.f).empty()) << damaged;

    const auto values = [](float step, bool is_unipolar) {
        MSEGStorage ms;
        ms.vSnapDefault = step;
        std::string text;
        for (const auto& line : value_grid(ms, is_unipolar))
            text +=
                fixed_text(line.label, 2) + "=" + fixed_text(line.value, 2) + (line.is_primary ? "! " : " ");
        return text;
    };
    EXPECT_EQ(values(0.5f, false), "-1.00=-1.00! -0.50=-0.50 0.00=0.00! 0.50=0.50 1.00=1.00! ");
    // The label is what the user reads, the value where the line lies. A unipolar label x lies at
    // 2x - 1, so 0.5 is drawn at 0.
    EXPECT_EQ(values(0.5f, true), "0.00=-1.00! 0.50=0.00 1.00=1.00! ");
    EXPECT_EQ(values(1.f / 3.f, true), "0.00=-1.00! 0.33=-0.33 0.67=0.33 1.00=1.00! ");
    EXPECT_EQ(values(1.f, false), "-1.00=-1.00! 0.00=0.00! 1.00=1.00! ");
}

TEST(EnvelopePlot, HandlesLieOnTheCurve)
{
    MSEGStorage ms = envelope_of({{1.f, -1.f, MSEGModel::seg_linear, 0.5f, 0.5f},
                                  {1.f, 1.f, MSEGModel::seg_bezier, 0.25f, -0.5f},
                                  {0.01f, 0.f}, // too short to bend
                                  {0.99f, 0.f, MSEGModel::seg_hold},
                                  {1.f, 0.f, MSEGModel::seg_square}},
                                 1.f);
    ms.loopMode = MSEGModel::loop_on; // of the whole
    show_all(ms);
    const EnvelopePlot plot(canvas, ms);
    std::string text;
    for (const PlacedHandle& handle : place_handles(plot, ms)) {
        // Indexed by the handle's kind, so the order must match that of EnvelopeHandle::Kind.
        constexpr const char* kinds[] = {"node", "bend", "start", "end"};
        const auto at = handle.place.getCentre();
        text += kinds[handle.kind] + std::to_string(handle.index) + " " + fixed_text(plot.time_at(at.x), 2);
        // The small addition keeps a value just below zero from being printed as "-0.00".
        text += (handle.is_loop_marker() ? "" : " " + fixed_text(plot.value_at(at.y) + 0.0001, 2)) + "; ";
    }
    // Segment 2 is less than two pixels wide and segment 3 only holds, so neither has a bend
    // handle. The loop markers sit a few pixels inside the loop, hence 0.02 and 3.98 instead of 0
    // and 4.
    EXPECT_EQ(text, "start0 0.02; end0 3.98; node0 0.00 -1.00; bend0 0.50 0.50; node1 1.00 1.00; "
                    "bend1 1.25 -0.50; node2 2.00 0.00; node3 2.01 0.00; node4 3.00 0.00; "
                    "bend4 3.50 0.50; node5 4.00 1.00; ");
}

TEST(EnvelopePlot, DrawsWhatThePlayerHears)
{
    // Jumps are vertical, and the end lasts.
    MSEGStorage ms = envelope_of({{1.f, 1.f, MSEGModel::seg_hold}, {1.f, -1.f}, {0.f, 1.f}}, 0.f);
    show_all(ms);
    // Twice the envelope's length, so that what follows the end is on show, too.
    ms.axisWidth = 4.f;
    const EnvelopePlot plot(canvas, ms);
    const EnvelopeCurve curve(plot, ms, 0.f, -1.f);
    const auto crosses = [&](float time, float value) {
        const juce::Point at(plot.x_of(time), plot.y_of(value));
        juce::Point<float> nearest;
        curve.curve.getNearestPoint(at, nearest);
        return nearest.getDistanceFrom(at) < 0.6f;
    };
    // The points at 1 and 2 lie within the jumps from 1 to -1 and from 1 to 0; the one at 3.9 lies
    // behind the end, where the last value goes on.
    for (const auto& [time, value] :
         {std::pair{0.5f, 1.f}, {1.f, 0.3f}, {1.5f, 0.f}, {2.f, 0.5f}, {3.9f, 0.f}})
        EXPECT_TRUE(crosses(time, value)) << time;
    EXPECT_TRUE(curve.deformed.isEmpty());
    EXPECT_EQ(curve.of_segment(1).getBounds(), (juce::Rectangle(plot.x_of(1.f), 15.f, 178.f, 297.f)));
    // The fill goes on below the zero line: the curve is at 1 here, and -0.9 is still inside.
    EXPECT_TRUE(curve.fill.contains(plot.x_of(0.5f), plot.y_of(-0.9f)));

    EXPECT_FALSE(EnvelopeCurve(plot, ms, 0.5f, 0.f).deformed.isEmpty());
}
