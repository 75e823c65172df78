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
    void beginCall() { ++call; }

    // For a parameter whose only value in this call is one at its first sample: whether the last call was
    // alike. After a pause a value holds at once, and a note that comes with it has it from its start.
    bool isOnLine(std::uint32_t id)
    {
        if (!isEditable(id)) return false;
        Last& last = parameters[placeAmongEditable(id)];
        if (last.call != call) last = {call, last.call + 1 == call};
        return last.isOnLine;
    }

private:
    struct Last
    {
        std::uint32_t call = 0;
        bool isOnLine = false;
    };
    std::uint32_t call = 1;
    std::array<Last, firstMidiParamId> parameters{};
};
}
