/*
 * Applies the gestures of the envelope editor to small envelopes, without a window, and compares
 * the resulting nodes, control points or loop. The helpers drag, draw and click don't act at once
 * but return a function that takes the storage; linked, as_lfo and at_jump wrap such a function
 * and prepare the envelope first. A table row can thus name a preparation, a gesture and the
 * expected nodes in one line, and each row runs on an envelope of its own.
 */
#include "envelopes.h"
#include "gui/mseg/envelope_gestures.h"

#include <gmock/gmock.h>

#include <functional>

using namespace testing;

namespace
{
constexpr auto node = EnvelopeHandle::node, bend = EnvelopeHandle::control_point;

using Gesture = std::function<void(MSEGStorage&)>;

// Five movements of a fifth each, as the mouse sends them.
Gesture drag(EnvelopeHandle handle, float time, float value, MovementMode mode = move_single,
             SnapSteps snap = {})
{
    return [=](MSEGStorage& ms) {
        // Movements are relative and count from here. On a grid of 0.5, a single step of 0.08
        // would round to nothing; only their sum of 0.4 takes a node from 2.0 to 2.5.
        MSEGModel::start_drag(ms);
        for (int i = 0; i < 5; ++i) {
            drag_handle(ms, handle, {.time = time / 5.f, .value = value / 5.f, .mode = mode, .snap = snap});
            // Start times and the total duration are derived from the segments' durations and must
            // be renewed before they are read again.
            MSEGModel::rebuild_cache(ms);
        }
    };
}
Gesture draw(float time, float value, float snap = 0.f)
{
    // Time and value are absolute here, unlike in a drag. A node takes the value only if the time
    // is close enough: 1.15 sets the node at 1 and 1.85 the one at 2, while 1.5 sets neither.
    return [=](MSEGStorage& ms) { draw_value(ms, time, value, snap); };
}
Gesture click(float time, float value, std::optional<EnvelopeHandle> handle = {}, bool deletes = false)
{
    // Without a handle the click hits the segment or the space behind the end. Taking away a node
    // joins its two segments and keeps later times; deleting removes a segment with its time, so
    // what follows moves forward.
    return [=](MSEGStorage& ms) { double_click(ms, handle, time, value, deletes); };
}
Gesture linked(Gesture gesture)
{
    return [=](MSEGStorage& ms) {
        ms.endpointMode = MSEGModel::endpoint_linked;
        gesture(ms);
    };
}
Gesture as_lfo(Gesture gesture)
{
    return [=](MSEGStorage& ms) {
        // Squeezes the four units into a cycle of length 1, which puts the nodes at quarters.
        MSEGModel::set_edit_mode(ms, MSEGModel::edit_lfo);
        gesture(ms);
    };
}
Gesture at_jump(Gesture gesture) // the second segment takes no time
{
    return [=](MSEGStorage& ms) {
        // Nodes 1 and 2 now share the time 1 with the values 1 and 0.5, and the end moves from 4
        // to 3.
        ms.segments[1].duration = 0.f;
        MSEGModel::rebuild_cache(ms);
        gesture(ms);
    };
}
}

TEST(EnvelopeGestures, MoveNodes)
{
    struct Case
    {
        const char* what;
        Gesture gesture;
        const char* after;
    };
    // The nodes start as 0:0 1:1 2:0.5 3:-0.5 4:0. Moving node 2 by 0.4 shortens the next segment
    // to 0.6, whereas move_shift keeps that length and takes the end to 4.4. Values stop at -1 and
    // 1, and the total at 128. In an LFO the total stays 1: shifting by 0.2 would put the last
    // nodes at 0.95 and 1.2, so the last segment shrinks to 0.05. A click at 0.98 that hits node 1
    // deletes the segment behind the node, not the one under the mouse.
    const Case cases[] = {
        {"nothing", drag({node, 1}, 0.f, 0.f), "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:0.00"},
        {"its neighbours give way", drag({node, 2}, 0.4f, -0.3f),
         "0.00:0.00 1.00:1.00 2.40:0.20 3.00:-0.50 4.00:0.00"},
        {"all that follows moves", drag({node, 2}, 0.4f, -0.3f, move_shift),
         "0.00:0.00 1.00:1.00 2.40:0.20 3.40:-0.50 4.40:0.00"},
        {"only the value", drag({node, 2}, 0.4f, -0.3f, move_draw),
         "0.00:0.00 1.00:1.00 2.00:0.20 3.00:-0.50 4.00:0.00"},
        {"the first node keeps its time", drag({node, 0}, 0.5f, -3.f, move_shift),
         "0.00:-1.00 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:0.00"},
        {"on the grid", drag({node, 2}, 0.4f, -0.3f, move_single, {0.5f, 0.25f}),
         "0.00:0.00 1.00:1.00 2.50:0.25 3.00:-0.50 4.00:0.00"},
        {"the end", drag({node, 4}, 1.f, 0.5f), "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50 5.00:0.50"},
        {"the end is the beginning", linked(drag({node, 4}, 0.f, 0.5f)),
         "0.00:0.50 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:0.50"},
        {"far away", drag({node, 4}, 1000.f, 0.f), "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50 128.00:0.00"},
        {"an LFO keeps its length", as_lfo(drag({node, 4}, 0.5f, 1.f)),
         "0.00:0.00 0.25:1.00 0.50:0.50 0.75:-0.50 1.00:1.00"},
        {"of an LFO, the last ones give way", as_lfo(drag({node, 1}, 0.2f, 0.f, move_shift)),
         "0.00:0.00 0.45:1.00 0.70:0.50 0.95:-0.50 1.00:0.00"},
        {"a node that has gone", drag({node, 9}, 1.f, 1.f),
         "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:0.00"},

        {"draw behind a node", draw(1.15f, -1.f), "0.00:0.00 1.00:-1.00 2.00:0.50 3.00:-0.50 4.00:0.00"},
        {"draw before a node", draw(1.85f, 3.f), "0.00:0.00 1.00:1.00 2.00:1.00 3.00:-0.50 4.00:0.00"},
        {"draw between nodes", draw(1.5f, -1.f), "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:0.00"},
        {"draw on the grid", draw(1.f, 0.3f, 0.5f), "0.00:0.00 1.00:0.50 2.00:0.50 3.00:-0.50 4.00:0.00"},
        {"draw the end", draw(4.f, 1.f), "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:1.00"},
        {"draw both ends", linked(draw(3.9f, 1.f)), "0.00:1.00 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:1.00"},
        {"draw behind the end", draw(4.1f, 1.f), "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:0.00"},

        {"add", click(1.5f, -1.f), "0.00:0.00 1.00:1.00 1.50:-1.00 2.00:0.50 3.00:-0.50 4.00:0.00"},
        {"append", click(6.f, 1.f), "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:0.00 6.00:1.00"},
        {"an LFO isn't extended", as_lfo(click(1.f, 1.f)),
         "0.00:0.00 0.25:1.00 0.50:0.50 0.75:-0.50 1.00:0.00"},
        {"take away a node", click(1.98f, 0.f, {{node, 2}}), "0.00:0.00 1.00:1.00 3.00:-0.50 4.00:0.00"},
        {"take away the end", click(3.98f, 0.f, {{node, 4}}), "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50"},
        {"take away where a jump begins", at_jump(click(1.f, 1.f, {{node, 1}})),
         "0.00:0.00 1.00:0.50 2.00:-0.50 3.00:0.00"},
        {"take away where a jump ends", at_jump(click(1.f, 0.5f, {{node, 2}})),
         "0.00:0.00 1.00:1.00 2.00:-0.50 3.00:0.00"},
        {"delete a segment", click(1.5f, 0.f, {}, true), "0.00:0.00 1.00:0.50 2.00:-0.50 3.00:0.00"},
        {"delete behind a node", click(0.98f, 0.f, {{node, 1}}, true),
         "0.00:0.00 1.00:0.50 2.00:-0.50 3.00:0.00"},
    };
    for (const auto& [what, gesture, after] : cases) {
        MSEGStorage ms = four_lines();
        gesture(ms);
        MSEGModel::rebuild_cache(ms);
        EXPECT_EQ(nodes_of(ms), after) << what;
    }
}

// The LFO would stand still for as long as the segment had lasted.
TEST(EnvelopeGestures, DeletingLeavesNoGapInACycle)
{
    const auto last_after = [](auto gesture) {
        MSEGStorage ms;
        MSEGModel::create_default_lfo(ms); // four segments
        gesture(ms);
        MSEGModel::rebuild_cache(ms);
        return std::pair(ms.n_activeSegments, ms.segments[2].duration);
    };
    // Whichever segment goes, the last one must grow to 0.5 to fill the cycle again.
    EXPECT_EQ(last_after([](MSEGStorage& ms) { delete_segment(ms, 1); }), std::pair(3, 0.5f));
    EXPECT_EQ(last_after([](MSEGStorage& ms) { double_click(ms, {}, 0.1f, 0.f, true); }), std::pair(3, 0.5f));
    EXPECT_EQ(last_after([](MSEGStorage& ms) {
                  double_click(ms, {{node, 4}}, 1.f, 0.f, false);
              }),
              std::pair(3, 0.5f));
}

TEST(EnvelopeGestures, BendSegments)
{
    const auto bent = [](TestSegment segment, float end, float time, float value) {
        MSEGStorage ms = envelope_of({segment}, end);
        drag({bend, 0}, time, value)(ms);
        return std::pair(ms.segments[0].cpduration, ms.segments[0].cpv);
    };
    // A line's point stays under the mouse, whichever way the line goes. Flat ones have nothing to bend.
    EXPECT_THAT(bent({1.f, 0.f}, 1.f, 0.f, 0.25f), Pair(0.5f, FloatEq(0.5f)));
    // For lines cpv is twice the distance moved, divided by the end minus the start: 2 * 0.25 / (1
    // - 0) is 0.5 above, and 2 * 0.25 / (-1 - 1) is -0.25 here. A flat line would divide by zero
    // and keeps its 0.
    EXPECT_THAT(bent({1.f, 1.f}, -1.f, 0.f, 0.25f), Pair(0.5f, FloatEq(-0.25f)));
    EXPECT_THAT(bent({1.f, 1.f}, 1.f, 0.f, 0.25f), Pair(0.5f, 0.f));
    // The plain rule would give 0.99 + 0.02 and pass the limit of 1; so close to it the point may
    // advance by barely a tenth of the distance moved.
    EXPECT_THAT(bent({1.f, 0.f, MSEGModel::seg_linear, 0.5f, 0.99f}, 1.f, 0.f, 0.01f),
                Pair(0.5f, AllOf(Gt(0.99f), Lt(0.9911f))));
    // Others move by themselves, some in time, too.
    EXPECT_THAT(bent({2.f, 0.f, MSEGModel::seg_bezier}, 0.f, 0.5f, 0.25f),
                Pair(FloatEq(0.75f), FloatEq(0.25f)));
    // The time of a control point is a share of the segment, so 0.5 of 2 units took the one above
    // from 0.5 to 0.75. Shares stay within 0..1 and values within -1..1.
    EXPECT_THAT(bent({2.f, 0.f, MSEGModel::seg_brownian}, 0.f, -5.f, 5.f), Pair(0.f, 1.f));
    EXPECT_THAT(bent({2.f, 0.f, MSEGModel::seg_bump}, 0.f, 0.5f, 0.25f), Pair(0.5f, FloatEq(0.25f)));

    MSEGStorage ms = envelope_of({{1.f, 0.f}, {1.f, 1.f, MSEGModel::seg_bezier, 0.1f, 0.9f}}, 0.f);
    // A double click puts a control point back to the middle: half the time, and 0.5 between the
    // values 1 and 0.
    click(1.1f, 0.f, {{bend, 1}})(ms);
    EXPECT_THAT(std::pair(ms.segments[1].cpduration, ms.segments[1].cpv), Pair(0.5f, 0.5f));
}

TEST(EnvelopeGestures, LoopsGoToTheNearestNode)
{
    const auto loop = [](int start, int end, EnvelopeHandle::Kind marker, float time) {
        MSEGStorage ms = four_lines();
        ms.loopStart = start;
        ms.loopEnd = end;
        // Markers go by the time under the mouse, not by a distance. loopStart is the first
        // segment of the loop and loopEnd the last, so an end marker at node 3 gives 2: that is
        // where 2.6 leads.
        drag_handle(ms, {marker}, {.time_under_mouse = time});
        return std::pair(ms.loopStart, ms.loopEnd);
    };
    constexpr auto start = EnvelopeHandle::loop_start, end = EnvelopeHandle::loop_end;
    EXPECT_EQ(loop(0, 3, start, 1.4f), std::pair(1, 3));
    EXPECT_EQ(loop(0, 3, start, 1.6f), std::pair(2, 3));
    EXPECT_EQ(loop(0, 1, start, 4.f), std::pair(3, 2)); // an empty one
    EXPECT_EQ(loop(0, 3, end, 2.6f), std::pair(0, 2));
    EXPECT_EQ(loop(0, 0, end, 4.f), std::pair(0, 3));
    // The end can't go below segment 0, so the start is pulled to 1, just behind it, which leaves
    // an empty loop.
    EXPECT_EQ(loop(2, 3, end, 0.f), std::pair(1, 0));
    EXPECT_EQ(loop(-1, -1, end, 1.1f), std::pair(-1, 0));
}

TEST(EnvelopeGestures, SnapWhenAsked)
{
    MSEGStorage ms;
    ms.hSnapDefault = 0.25f;
    ms.vSnapDefault = 0.5f;
    const auto steps = [&](auto... how) {
        const SnapSteps snap = snap_steps(ms, how...);
        return std::pair(snap.time, snap.value);
    };
    EXPECT_EQ(steps(false, false, false), std::pair(0.f, 0.f));
    EXPECT_EQ(steps(false, true, false), std::pair(0.25f, 0.f));
    EXPECT_EQ(steps(true, false, true), std::pair(0.f, 1.f)); // 0..1 stands for -1..1
    // Steps that aren't finite count as no grid; rounding to them would give no usable time or
    // value.
    ms.hSnap = INFINITY;
    ms.vSnap = NAN;
    EXPECT_EQ(steps(false, false, false), std::pair(0.f, 0.f));
    // The value grid is counted from -1, not from 0: its lines are -1, -1/3, 1/3 and 1, and 1/3 is
    // the nearest to 0.4. Counted from 0, the result would be 2/3.
    EXPECT_FLOAT_EQ(snapped_value(0.4f, 2.f / 3.f), 1.f / 3.f);
    EXPECT_EQ(snapped_value(-7.f, 0.f), -1.f);
}
