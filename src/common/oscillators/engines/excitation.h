#pragma once

#include "common/oscillators/engines/engine.h"

// What sets strings and bodies in motion.

namespace quenna
{
// Brightness and length of what is struck, from 0 to 1.
inline float accented(float x)
{
    return x + 0.25f * accent * (1.f - x);
}

// Rare clicks at random, or many of them, down to white noise. They keep sounding what nobody strikes.
class Dust
{
public:
    explicit Dust(float brightness)
    {
        const float squared = brightness * brightness;
        density = 0.00005f + 0.99995f * squared * squared;
    }
    float next(SharedRandom& random) const
    {
        const float luck = random.next_float();
        return luck < density ? luck / density : 0.f;
    }
    float density; // clicks for each sample
};
}
