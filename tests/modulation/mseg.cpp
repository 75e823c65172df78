/*
 * Exercises an MSEGStorage from both sides: how it sounds when sampled, and how its segments
 * change when edited. A test as a rule takes one of the model's presets, writes fields by hand,
 * calls rebuild_cache and then either samples the shape with value or compares its layout as text
 * from describe. What must last from one sample to the next, such as a release or a random walk,
 * lives in an MSEGEvaluatorState, so tests about that pass one state along through rising times.
 */
#include "common/patch/mseg_model.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <sstream>
#include <string>
#include <vector>

using namespace MSEGModel;

namespace
{
// One segment of a second from -1 to 1, followed by one that holds 0.
MSEGStorage one_curve(int type, float control_value = 0.f, float control_time = 0.5f)
{
    MSEGStorage ms;
    create_default_envelope(ms);
    ms.loopMode = loop_off;
    ms.n_activeSegments = 2;
    ms.segments[0].type = type;
    ms.segments[0].v0 = -1.f;
    ms.segments[0].cpv = control_value;
    ms.segments[0].cpduration = control_time;
    // The copy brings the duration and the control point along, so just the type and the start
    // value change. That start value, 1, is also the node where the first segment ends.
    ms.segments[1] = ms.segments[0];
    ms.segments[1].type = seg_hold;
    ms.segments[1].v0 = 1.f;
    // The fields were written by hand, so what is derived from them, such as segment_end_time and
    // total_duration, has to be worked out again before sampling.
    rebuild_cache(ms);
    return ms;
}

float value(const MSEGStorage& ms, MSEGEvaluatorState& state, double time, float deform = 0.f)
{
    // value_at wants a cycle and a phase within it: 2.25 becomes cycle 2 and phase 0.25. The cycle
    // is taken off while the time is still a double, which keeps the phase precise at late times
    // such as 100.
    const int cycle = int(std::floor(time));
    return value_at(ms, state, cycle, float(time - cycle), deform, false);
}

float value(const MSEGStorage& ms, double time, float deform = 0.f)
{
    // A fresh state makes this sample independent of earlier ones. Anything that depends on a
    // release or on a walk so far needs the other overload.
    MSEGEvaluatorState state;
    return value(ms, state, time, deform);
}

// "1 0.5 | 0 1 -1 | 0-1": durations, values of the nodes, loop region.
std::string describe(const MSEGStorage& ms)
{
    std::ostringstream text;
    // Three significant digits hide the rounding of float sums, but a negative zero still prints
    // as -0.
    text.precision(3);
    for (int i = 0; i < ms.n_activeSegments; ++i) text << ms.segments[i].duration << ' ';
    text << "| ";
    for (int i = 0; i < ms.n_activeSegments; ++i) text << ms.segments[i].v0 << ' ';
    // A node's value is the v0 of the segment that starts there. The final node starts none, so
    // its value is the nv1 of the last segment: four segments give five values.
    text << ms.segments[ms.n_activeSegments - 1].nv1 << " | " << ms.loopStart << '-' << ms.loopEnd;
    return text.str();
}
}

TEST(Mseg, CurvesPassTheirPoints)
{
    struct Case
    {
        const char* name;
        int type;
        // The control point's time is a share of the segment's length. The bezier with value 0.5
        // and time 0.25 must therefore read 0.5 at a quarter.
        float control_value, control_time, deform;
        // The straight line climbs by 2 within the second, so it gives -1 + 2 * 0.25 = -0.5 at a
        // quarter.
        float at_quarter, at_half, at_three_quarters;
    };
    const Case cases[] = {
        {"a straight line", seg_linear, 0.f, 0.5f, 0.f, -0.5f, 0.f, 0.5f},
        {"a line bent through its control point", seg_linear, 0.6f, 0.5f, 0.f, 0.067f, 0.6f, 0.867f},
        {"a deformed line", seg_linear, 0.f, 0.5f, 0.5f, -0.819f, -0.484f, 0.087f},
        {"an s-curve is steepest in the middle", seg_s_curve, -0.6f, 0.5f, 0.f, -0.8f, 0.f, 0.8f},
        {"a bezier reaches its control point in time", seg_bezier, 0.5f, 0.25f, 0.f, 0.5f, 0.828f, 0.964f},
        {"a bezier with its point in the middle", seg_bezier, 0.f, 0.5f, 0.f, -0.5f, 0.f, 0.5f},
        {"half a cosine", seg_sine, -1.f, 0.5f, 0.f, -0.707f, 0.f, 0.707f},
        {"half a triangle", seg_triangle, -1.f, 0.5f, 0.f, -0.5f, 0.f, 0.5f},
        {"one ramp", seg_sawtooth, -1.f, 0.5f, 0.f, -0.5f, 0.f, 0.5f},
        {"a pulse wider than half", seg_square, -1.f, 0.5f, 0.2f, -1.f, -1.f, 1.f},
        {"two stairs", seg_stairs, -1.f, 0.5f, 0.f, -1.f, 1.f, 1.f},
        {"two smooth stairs", seg_smooth_stairs, -1.f, 0.5f, 0.f, -0.5f, 0.f, 0.5f},
        {"a bump to its control point", seg_bump, 0.8f, 0.5f, 0.f, -0.495f, 0.8f, 0.505f},
        {"a held value", seg_hold, 0.f, 0.5f, 0.f, -1.f, -1.f, -1.f},
        {"an unknown type", 11, 0.f, 0.5f, 0.f, -1.f, -1.f, -1.f},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const MSEGStorage ms = one_curve(c.type, c.control_value, c.control_time);
        // The table is rounded to three decimals, which the tolerance allows for.
        EXPECT_NEAR(value(ms, 0.25, c.deform), c.at_quarter, 0.002f);
        EXPECT_NEAR(value(ms, 0.5, c.deform), c.at_half, 0.002f);
        EXPECT_NEAR(value(ms, 0.75, c.deform), c.at_three_quarters, 0.002f);
    }
}

TEST(Mseg, LoopModesRepeatAndEnd)
{
    // Four steps of one unit: 0, 1/3, 2/3, 1, the middle two as loop.
    MSEGStorage ms;
    create_step_sequence(ms, 4);
    // This value is left standing after the last step: played once, the shape runs out after unit
    // 3 and must read -0.5 from then on.
    ms.segments[3].nv1 = -0.5f;
    ms.loopStart = 1;
    ms.loopEnd = 2;

    struct Case
    {
        const char* name;
        // A bound of -1 is unset and falls back to the first or the last segment. A start one past
        // the end makes an empty region: with 2 and 1, units 0 and 1 play and the value then
        // stays.
        int loop_mode, edit_mode, loop_start, loop_end;
        std::vector<float> values; // in the middle of the units 0, 1, ...
    };
    const float a = 1.f / 3.f, b = 2.f / 3.f;
    const Case cases[] = {
        {"once", loop_off, edit_envelope, 1, 2, {0, a, b, 1, -0.5f, -0.5f}},
        {"a region", loop_on, edit_envelope, 1, 2, {0, a, b, a, b, a, b}},
        {"everything", loop_on, edit_envelope, -1, -1, {0, a, b, 1, 0, a, b, 1}},
        {"from a node to the end", loop_on, edit_envelope, 2, -1, {0, a, b, 1, b, 1, b}},
        {"an empty region stays at its end", loop_on, edit_envelope, 2, 1, {0, a, a, a}},
        {"an LFO has no region", loop_on, edit_lfo, 1, 2, {b, b, b}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        MSEGStorage shape = ms;
        shape.loopMode = c.loop_mode;
        shape.loopStart = c.loop_start;
        shape.loopEnd = c.loop_end;
        rebuild_cache(shape);
        // Switching to the LFO mode scales the durations to a total of 1, so all four steps then
        // pass within one unit.
        set_edit_mode(shape, c.edit_mode);
        MSEGEvaluatorState state;
        // An offset of 0.6 keeps clear of the edges of a step. In the LFO row it lands at 0.6 * 4
        // = 2.4, in the third step, which holds 2/3.
        for (std::size_t i = 0; i < c.values.size(); ++i)
            EXPECT_NEAR(value(shape, state, double(i) + 0.6), c.values[i], 1e-5f) << "unit " << i;
    }
}

TEST(Mseg, GatedEnvelopeSustainsAndGoesOnFromWhereItIsReleased)
{
    MSEGStorage ms;
    create_default_envelope(ms);
    ms.segments[2].v0 = 0.3f; // the loop rises from here to 0.5
    rebuild_cache(ms);
    for (const double release : {0.3, 1.5, 7.4, 100.}) { // in the attack, the decay, the loop
        MSEGEvaluatorState state;
        float last = 0.f;
        // Steps of a millisecond let the state follow the envelope, and leave the level just
        // before the release in last.
        for (double t = 0.; t < release; t += 0.001) last = value(ms, state, t);
        // The next sample must start the final segment from the level reached, not from that
        // segment's own start value of 0.5. In the loop that level lies between 0.3 and 0.5.
        state.released = true;
        EXPECT_NEAR(value(ms, state, release), last, 0.005f) << release;
        EXPECT_LT(value(ms, state, release + 0.5), last);
        // The final segment lasts one second, so just after it the envelope is at 0, wherever it
        // was released, and stays there.
        EXPECT_FLOAT_EQ(value(ms, state, release + 1.001), 0.f);
        EXPECT_FLOAT_EQ(value(ms, state, release + 50.), 0.f);
    }
}

// Whatever the lengths, there is no time between two segments.
TEST(Mseg, HasNoGaps)
{
    // The fixed seed gives the same lengths on each run of the test, so a failing run number can
    // be reproduced.
    MinimalStandard random(7);
    for (int run = 0; run < 200; ++run) {
        MSEGStorage ms;
        create_default_envelope(ms);
        for (int i = 0; i < 4; ++i) {
            // With the nodes all at 0.5 the curve is flat, and a different result shows a moment
            // that no segment covers. nv1 is written as well because the last node is not the v0
            // of an active segment.
            ms.segments[i].v0 = ms.segments[i].nv1 = 0.5f;
            ms.segments[i].duration = random.next_01();
        }
        // Run 4, for example, gets loop mode 2, loop start 0 and edit mode 1. Within six runs each
        // of the three loop modes meets both edit modes.
        ms.loopMode = 1 + run % 3;
        ms.loopStart = run % 2;
        rebuild_cache(ms);
        set_edit_mode(ms, run / 3 % 2);
        MSEGEvaluatorState state;
        for (int cycle = 0; cycle < 9; ++cycle)
            for (const float phase : {0.f, 1e-7f, 0.3f, 0.5f, 0.99999994f, 1.f})
                ASSERT_EQ(value_at(ms, state, cycle, phase, 0.f, false), 0.5f)
                    << run << ' ' << cycle << ' ' << phase;
        // The subtraction is done in double: near 1, floats lie about 6e-8 apart, and 1e-9 would
        // be lost.
        for (int i = 0; i < 4; ++i) // the last moment of each segment
            for (const double before : {0., 1e-9, 1e-8, 1e-7})
                ASSERT_GE(segment_index_at(ms, double(ms.segment_end_time[i]) - before), 0);
    }
}

TEST(Mseg, BrownianBridgeWalksAnewEachTimeAndArrives)
{
    for (const float grain : {0.f, 0.7f, 1.f}) {
        MSEGStorage ms;
        reset_to_single_segment(ms);
        ms.segments[0].type = seg_brownian;
        ms.segments[0].cpduration = grain;
        ms.segments[0].cpv = 0.8f;
        rebuild_cache(ms);
        MSEGEvaluatorState state, twin;
        // Equal seeds and equal sample times must give equal walks, which the comparison below
        // checks without tolerance.
        state.random.set_seed(2112);
        twin.random.set_seed(2112);

        // Collects the value halfway through each cycle, as i = 250 gives t = cycle + 0.5.
        // Neighbouring cycles must differ there, or the walk was repeated instead of drawn anew.
        std::vector<float> middles;
        for (int cycle = 0; cycle < 3; ++cycle) {
            for (int i = 0; i < 500; ++i) {
                const double t = cycle + i / 500.;
                const float v = value(ms, state, t);
                ASSERT_EQ(v, value(ms, twin, t)); // drawings repeat
                ASSERT_LE(std::fabs(v), 1.f);
                if (i == 250) middles.push_back(v);
            }
            EXPECT_NEAR(value(ms, state, cycle + 0.99999), 0.f, 0.1f);
            // The result is of no interest, but the twin has to take the same samples as state. If
            // it skipped one, their random draws could fall out of step in the next cycle.
            value(ms, twin, cycle + 0.99999);
        }
        EXPECT_NE(middles[0], middles[1]);
        EXPECT_NE(middles[1], middles[2]);
    }
}

// Durations are free in the envelope mode, while in the LFO mode they keep a total of 1, so what
// one segment gains others lose. Lengthening the first of four quarters by 0.4 gives 0.65: the
// last gives up its whole 0.25 and the third another 0.15, which leaves 0.1 and 0.
TEST(Mseg, EditsMoveNodesAndLoops)
{
    using M = MSEGStorage&;
    struct Case
    {
        int edit_mode;
        // The last argument of adjust_segment_duration and scale_durations is the longest total
        // allowed. Under a limit of 5, with three other segments of 1, a wish for 1 + 9 ends at 2.
        // Doubling four segments under a limit of 6 gives 1.5 each.
        std::function<void(M)> edit;
        // Loop bounds are segment numbers and have to follow the edits. Cutting segment 2 turns
        // 2-2 into 2-3, so both halves loop; removing segment 0 gives 1-1; merging segment 2 into
        // the one before it leaves 2-1, an empty loop.
        const char* result;
    };
    // Being constexpr, these can be named inside the lambda that switches modes back and forth,
    // although it captures nothing.
    constexpr int env = edit_envelope, lfo = edit_lfo;
    // clang-format off
    const Case cases[] = { // on the default envelope: 1 1 1 1 | 0 1 0.5 0.5 0 | 2-2
        {env, [](M m) { move_segment_boundary(m, 0, 0.4f, 0.f); },          "1.4 0.6 1 1 | 0 1 0.5 0.5 0 | 2-2"},
        {env, [](M m) { move_segment_boundary(m, 0, 1.1f, 0.f); },          "1 1 1 1 | 0 1 0.5 0.5 0 | 2-2"},
        {env, [](M m) { adjust_segment_duration(m, 1, 0.5f, 0.f, 128.f); }, "1 1.5 1 1 | 0 1 0.5 0.5 0 | 2-2"},
        {env, [](M m) { adjust_segment_duration(m, 1, 9.f, 0.f, 5.f); },    "1 2 1 1 | 0 1 0.5 0.5 0 | 2-2"},
        {lfo, [](M m) { adjust_segment_duration(m, 0, 0.4f, 0.f, 128.f); }, "0.65 0.25 0.1 0 | 0 1 0.5 0.5 0 | 2-2"},
        {lfo, [](M m) { adjust_segment_duration(m, 0, -9.f, 0.f, 128.f); }, "0 0.25 0.25 0.5 | 0 1 0.5 0.5 0 | 2-2"},
        {env, [](M m) { split_segment_at(m, 2.25, 0.7f); },                 "1 1 0.25 0.75 1 | 0 1 0.5 0.7 0.5 0 | 2-3"},
        {env, [](M m) { split_segment_at(m, 3.5, -7.f); },                  "1 1 1 0.5 0.5 | 0 1 0.5 0.5 -1 0 | 2-2"},
        {env, [](M m) { unsplit_segment_at(m, 1.1, false); },               "2 1 1 | 0 0.5 0.5 0 | 1-1"},
        {env, [](M m) { unsplit_segment_at(m, 1.9, false); },               "1 2 1 | 0 1 0.5 0 | 2-1"},
        {env, [](M m) { unsplit_segment_at(m, 4.2, false); },               "1 1 1 | 0 1 0.5 0.5 | 2-2"},
        {env, [](M m) { remove_segment(m, 0); },                            "1 1 1 | 1 0.5 0.5 0 | 1-1"},
        {env, [](M m) { extend_to(m, 4.5, 0.3f); },                         "1 1 1 1 0.5 | 0 1 0.5 0.5 0 0.3 | 2-2"},
        {lfo, [](M m) { extend_to(m, 4.5, 0.3f); },                         "0.25 0.25 0.25 0.25 | 0 1 0.5 0.5 0 | 2-2"},
        {env, [](M m) { m.segments[0].duration = 3; reverse_segments(m); }, "1 1 1 3 | 0 0.5 0.5 1 0 | 2-2"},
        {env, [](M m) { scale_values(m, -1.f); },                           "1 1 1 1 | -0 -1 -0.5 -0.5 -0 | 2-2"},
        {env, [](M m) { scale_durations(m, 2.f, 6.f); },                    "1.5 1.5 1.5 1.5 | 0 1 0.5 0.5 0 | 2-2"},
        {lfo, [](M m) { scale_durations(m, 2.f, 128.f); },                  "0.25 0.25 0.25 0.25 | 0 1 0.5 0.5 0 | 2-2"},
        {env, [](M m) { set_all_durations(m, 0.125f); },                    "0.125 0.125 0.125 0.125 | 0 1 0.5 0.5 0 | 2-2"},
        {env, [](M m) { set_edit_mode(m, lfo); set_edit_mode(m, env); },    "1 1 1 1 | 0 1 0.5 0.5 0 | 2-2"},
        {env, [](M m) { set_loop_end(m, 0); },                              "1 1 1 1 | 0 1 0.5 0.5 0 | 1-0"},
        {env, [](M m) { set_loop_start(m, 3); },                            "1 1 1 1 | 0 1 0.5 0.5 0 | 3-2"},
    };
    // clang-format on
    for (const Case& c : cases) {
        MSEGStorage ms;
        create_default_envelope(ms);
        // Must come before the edit: the LFO mode scales the four durations from 1 to 0.25, and
        // its rows count from there.
        set_edit_mode(ms, c.edit_mode);
        c.edit(ms);
        rebuild_cache(ms);
        // The pointer difference is the row's number, counted from 0.
        EXPECT_EQ(describe(ms), c.result) << "row " << &c - cases;
        if (c.edit_mode == lfo) {
            // Compared exactly, so an edit may not let rounding creep into the total.
            EXPECT_EQ(ms.total_duration, 1.f);
        }
    }
}

TEST(Mseg, DraggedNodesLandOnTheGrid)
{
    MSEGStorage ms;
    create_default_envelope(ms);
    ms.segments[1].drag_duration = ms.segments[1].duration;
    // Each move is far less than half a grid step, so rounding it alone would never get the node
    // anywhere. The unrounded length gathers in drag_duration instead: it grows from 1 to 1.4,
    // which puts the node at 2.4, and the nearest grid line is 2.5.
    for (int i = 0; i < 10; ++i) move_segment_boundary(ms, 1, 0.04f, 0.25f);
    EXPECT_EQ(describe(ms), "1 1.5 0.5 1 | 0 1 0.5 0.5 0 | 2-2");

    set_edit_mode(ms, edit_lfo);
    ms.segments[2].drag_duration = ms.segments[2].duration;
    // The segment starts at 0.625 and would end at 0.625 + 0.125 + 0.2 = 0.95. The nearest
    // multiple of 0.6 is 1.2, so the end is held at 1 and nothing is left for the last segment.
    adjust_segment_duration(ms, 2, 0.2f, 0.6f, 128.f); // the grid's next line is past the end
    EXPECT_EQ(describe(ms), "0.25 0.375 0.375 0 | 0 1 0.5 0.5 0 | 2-2");

    create_default_envelope(ms); // between two segments without a duration there is none to share
    ms.segments[0].duration = 0.4f;
    ms.segments[1].duration = ms.segments[2].duration = 0.f;
    rebuild_cache(ms);
    start_drag(ms);
    // The node at 0.4 is off the grid, but its neighbours have a total of 0 to divide, so it must
    // stay there instead of snapping.
    move_segment_boundary(ms, 1, 0.01f, 0.25f);
    EXPECT_EQ(describe(ms), "0.4 0 0 1 | 0 1 0.5 0.5 0 | 2-2");
}

// Dragging and merging change how long a segment is, never how it looks.
TEST(Mseg, ShapesSurviveEdits)
{
    MSEGStorage ms = one_curve(seg_bezier, 0.5f, 0.25f);
    // Taken at the control point, where the curve passes 0.5; the curve climbs further after that.
    const float peak = value(ms, 0.25);
    move_segment_boundary(ms, 0, 0.6f, 0.f);
    // The segment now lasts 1.6, so the moment that was at 0.25 is found at 0.25 * 1.6 = 0.4.
    EXPECT_NEAR(value(ms, 0.4), peak, 1e-4f);
    scale_values(ms, -1.f);
    EXPECT_NEAR(value(ms, 0.4), -peak, 1e-4f);
    reverse_segments(ms);
    EXPECT_NEAR(value(ms, ms.total_duration - 0.4), -peak, 1e-4f);

    create_default_envelope(ms);
    ms.segments[1].v0 = -0.2f;
    rebuild_cache(ms);
    const float before = value(ms, 0.3);
    // With a loop, the late time sampled below would fall into the repeated region instead of the
    // mirrored first segment.
    ms.loopMode = loop_off;
    reverse_segments(ms);
    EXPECT_NEAR(value(ms, ms.total_duration - 0.3), before, 1e-4f);
}

TEST(Mseg, FullRecordTakesNoMoreSegments)
{
    MSEGStorage ms;
    create_step_sequence(ms, MSEGStorage::max_segments);
    // Neither edit may add a segment to a full record. Each step lasts one unit, so an unchanged
    // total equals the number of segments.
    split_segment_at(ms, 3.5, 0.f);
    extend_to(ms, 200., 0.f);
    rebuild_cache(ms);
    EXPECT_EQ(ms.n_activeSegments, MSEGStorage::max_segments);
    EXPECT_FLOAT_EQ(ms.total_duration, float(MSEGStorage::max_segments));
}

TEST(Mseg, DamagedRecordsStayInRange)
{
    constexpr float nan = std::numeric_limits<float>::quiet_NaN(),
                    inf = std::numeric_limits<float>::infinity();
    const std::function<void(MSEGStorage&)> damages[] = {
        [](auto& ms) { ms.n_activeSegments = 5000; },
        [](auto& ms) { ms.n_activeSegments = -3; },
        [](auto& ms) { ms.loopStart = -7, ms.loopEnd = 99999; },
        [](auto& ms) {
            for (auto& s : ms.segments) s.duration = 0.f;
        },
        [](auto& ms) {
            for (auto& s : ms.segments) s.duration = -1.f;
        },
        [](auto& ms) { ms.segments[1].duration = nan; },
        [](auto& ms) { ms.segments[1].duration = inf; },
        [](auto& ms) {
            for (auto& s : ms.segments) s.cpv = s.cpduration = s.v0 = nan;
        },
        [](auto& ms) {
            for (auto& s : ms.segments) s.cpv = 1e30f, s.v0 = -inf, s.type = -1;
        },
    };
    for (const auto& damage : damages)
        for (const int mode : {edit_envelope, edit_lfo})
            for (const int type :
                 {seg_linear, seg_bezier, seg_s_curve, seg_sine, seg_stairs, seg_brownian, seg_bump}) {
                MSEGStorage ms;
                create_default_envelope(ms);
                // The type goes into every slot, not just the active ones, as a damage may raise
                // the count. It is set before the damage so that a damaged type is not
                // overwritten.
                for (auto& s : ms.segments) s.type = type;
                // Written directly, because set_edit_mode would first bring the durations into
                // order for the mode.
                ms.editMode = mode;
                damage(ms);
                rebuild_cache(ms);
                MSEGEvaluatorState state;
                for (int i = 0; i < 400; ++i) {
                    // Both the held and the released path are sampled; the release comes at 301 *
                    // 0.037, about 11.1.
                    state.released = i > 300;
                    const float v = value(ms, state, i * 0.037, 0.4f);
                    // A comparison with NaN is false, so this form rejects NaN along with values
                    // out of range.
                    ASSERT_TRUE(v >= -1.f && v <= 1.f) << v;
                }
                // These edits have no expected result: they just have to get through a damaged
                // record.
                split_segment_at(ms, 0.5, 0.f);
                unsplit_segment_at(ms, 0.7, false);
                remove_segment(ms, 0);
            }
}
