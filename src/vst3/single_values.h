#pragma once

#include "vst3/parameter_ids.h"

#include <array>
#include <cstdint>

namespace vst3
{
// Many hosts only tell with each call what a parameter is as the call begins. Two such values in a row belong
// to a line, which would be a staircase if each of them held until the next call. Sound's side only.
class SingleValues
{
public:
    void begin_call() { ++call; }

    // For a parameter whose only value in this call is one at its first sample: whether the last call was
    // alike. After a pause a value holds at once, and a note that comes with it has it from its start.
    bool is_on_line(std::uint32_t id)
    {
        if (!is_editable(id)) return false;
        Last& last = parameters[place_among_editable(id)];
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
    std::array<Last, editableCount> parameters{};
};
}
