#pragma once

#include "common/patch/sound_context.h"

#include <algorithm>

// A level control as a gain: a cube, so that it has a musical range. Modulation may turn it up beyond its
// end, but not for ever.
inline float cubed_level(float value)
{
    const float x = std::min(std::max(0.f, value), 100.f);
    return x * x * x;
}

// The parameters of a scene as they are in this block: with modulation,
// and in a voice with that of the voice.
struct LocalValues
{
    SoundContext* context = nullptr;
    const ParameterValue* values = nullptr; // by scene index

    float operator()(const Parameter& parameter) const { return values[parameter.scene_index].f; }

    // For a time in log2 seconds: the share of it that passes in one block.
    float stage_rate(const Parameter& time) const { return stage_rate((*this)(time), time.temposync); }
    float stage_rate(float log2_seconds, bool temposync) const
    {
        const float rate = std::max(0.f, context->envelope_rate_linear_clamped(log2_seconds));
        return temposync ? rate * context->temposyncratio : rate;
    }
};
