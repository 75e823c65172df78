/*
 * Builds small envelopes from a list of segments and writes their nodes as text, so that tests can
 * compare a whole envelope at once. The text relies on the cached start times and total duration,
 * so rebuild_cache has to run between a change and nodes_of.
 */
#pragma once

#include "common/base/numbers.h"
#include "common/patch/mseg_model.h"

#include <initializer_list>
#include <string>

struct TestSegment
{
    float duration, value;
    int type = MSEGModel::seg_linear;
    // The control time is a share of the segment's duration, with 0.5 in the middle.
    float control_time = 0.5f, control_value = 0.f;
};

inline MSEGStorage envelope_of(std::initializer_list<TestSegment> segments, float end_value)
{
    MSEGStorage ms;
    MSEGModel::reset_segments(ms);
    ms.loopMode = MSEGModel::loop_off;
    for (const TestSegment& wanted : segments) {
        auto& segment = ms.segments[std::size_t(ms.n_activeSegments++)];
        segment.duration = wanted.duration;
        segment.v0 = wanted.value;
        segment.type = wanted.type;
        segment.cpduration = wanted.control_time;
        segment.cpv = wanted.control_value;
    }
    // Needs at least one segment. The other end values aren't set here, since each equals the
    // start of the next segment.
    ms.segments[segments.size() - 1].nv1 = end_value;
    MSEGModel::rebuild_cache(ms);
    return ms;
}

// Five nodes, a unit apart.
inline MSEGStorage four_lines()
{
    return envelope_of({{1.f, 0.f}, {1.f, 1.f}, {1.f, 0.5f}, {1.f, -0.5f}}, 0.f);
}

// All nodes as "time:value", in hundredths.
inline std::string nodes_of(const MSEGStorage& ms)
{
    const auto text = [](float time, float value) {
        // Adding zero turns a negative zero into a positive one, which would otherwise print as
        // "-0.00".
        return fixed_text(time, 2) + ":" + fixed_text(value + 0.f, 2);
    };
    std::string all;
    for (std::size_t i = 0; i < std::size_t(ms.n_activeSegments); ++i)
        all += text(ms.segment_start_time[i], ms.segments[i].v0) + " ";
    return all + text(ms.total_duration, ms.segments[std::size_t(ms.n_activeSegments - 1)].nv1);
}
