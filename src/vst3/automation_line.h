#pragma once

#include "pluginterfaces/vst/ivstparameterchanges.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>

namespace vst3
{
// How one call of the host moves a parameter: straight lines lead from point to point, and to the first one
// from the value before.
class AutomationLine
{
public:
    AutomationLine(Steinberg::Vst::IParamValueQueue& queue, int samples) // at least 1, as long as the call
        : queue(queue), last_sample(samples - 1)
    {
    }

    bool is_single_value() const // at the first sample
    {
        int offset = 0;
        double value = 0.;
        return queue.getPointCount() == 1 && queue.getPoint(0, offset, value) == Steinberg::kResultOk &&
               within_call(offset) == 0;
    }

    // From the sample `start` up to `limit`: move (value, way) goes to a value or, where that comes later, a
    // part of the way. A late value is reached with the last sample. True: there are more.
    template <class Move> bool follow(int start, int limit, bool is_late, Move&& move) const
    {
        const int points = queue.getPointCount();
        int reached = start - 1, offset = 0;
        double value = 0.;
        std::optional<float> last;
        for (int point = 0; point < points; ++point) {
            if (queue.getPoint(point, offset, value) != Steinberg::kResultOk || std::isnan(value)) continue;
            const int sample = is_late ? last_sample : within_call(offset);
            if (sample < start) continue;
            if (sample >= limit) {
                if (last) move(*last, 1.f);
                move(float(value), float(limit - 1 - reached) / float(sample - reached));
                return true;
            }
            last = float(value);
            reached = sample;
        }
        if (last) move(*last, 1.f);
        return false;
    }

private:
    int within_call(int offset) const { return std::clamp(offset, 0, last_sample); }

    Steinberg::Vst::IParamValueQueue& queue;
    const int last_sample;
};

// Many hosts only tell with each call what a parameter is as the call begins. Two such values in a row belong
// to a line, which would be a staircase if each of them held until the next call. Sound's side only.
template <std::size_t parameter_count> class SingleValues
{
public:
    void begin_call() { ++call; }

    // For a parameter that this call gives a single value: whether the last call was alike. After a pause a
    // value holds at once, and a note that comes with it has it from its start.
    bool is_on_line(std::size_t parameter)
    {
        Last& last = parameters[parameter];
        if (last.call != call) last = {call, last.call + 1 == call};
        return last.is_on_line;
    }

private:
    struct Last
    {
        std::uint32_t call = 0;
        bool is_on_line = false;
    };
    std::uint32_t call = 1;
    std::array<Last, parameter_count> parameters{};
};
}
