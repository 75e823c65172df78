#pragma once

#include "common/oscillators/engines/engine.h"

#include <cstddef>

namespace quenna
{
// What the voice knows of an engine before there is one.
struct EngineType
{
    Engine* (*create)(void* memory, SharedRandom&);

    // Loudness of both sounds. Negative: a limiter holds what may get very loud, after so much gain.
    float out_gain, aux_gain;
    bool enveloped = false; // as a new engine has it
    bool is_tone = false;   // notes begin anywhere in its cycle
};

inline constexpr std::size_t engine_size = 24 * 1024; // bytes that hold any of them
const EngineType& engine_type(int number); // by the number that patches store; beyond them the nearest
}
