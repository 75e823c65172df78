#pragma once

#include "common/storage/storage.h"

#include <algorithm>

// The parameters of a scene as they are in this block: with modulation, and in a voice with that of the
// voice.
struct LocalValues
{
    OvrinStorage* storage = nullptr;
    const ParameterValue* values = nullptr; // by scene index

    float operator()(const Parameter& parameter) const { return values[parameter.scene_index].f; }

    // For a time in log2 seconds: the share of it that passes in one block.
    float stage_rate(const Parameter& time) const { return stage_rate((*this)(time), time.temposync); }
    float stage_rate(float log2_seconds, bool temposync) const
    {
        const float rate = std::max(storage->envelope_rate_linear_clamped(log2_seconds), 0.f);
        return temposync ? rate * storage->temposyncratio : rate;
    }
};
