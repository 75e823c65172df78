#pragma once

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/engine.h"

// What the drums have in common. Each has two models of the same drum, one for either sound.

namespace quenna
{
struct DrumCourse
{
    Trigger trigger;
    float frequency, tone, decay; // the last two from 0 to 1
    bool is_struck() const { return trigger == Trigger::struck; }
    bool never_stops() const { return trigger == Trigger::unconnected; }
};

// Drums that nobody strikes hold their tone at a level.
inline float held_level(const DrumCourse& course)
{
    return accent * course.decay;
}

inline float soft_clip(float x)
{
    return soft_limit(std::clamp(x, -3.f, 3.f));
}

inline void follow(float& value, float target, float share)
{
    value += share * (target - value);
}

// A millisecond at full height, then it falls.
struct StrikePulse
{
    int left = 0; // samples
    float value = 0.f;

    void strike() { left = 48; }
    float next(float kept)
    {
        constexpr float height = 3.f + 7.f * accent;
        if (left > 0)
            value = --left > 0 ? height : height - 1.f;
        else
            value *= kept;
        return value;
    }
};
}
