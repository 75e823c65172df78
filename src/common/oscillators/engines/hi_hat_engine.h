#pragma once

#include "common/dsp/macro/filters.h"
#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/engine.h"

namespace quenna
{
// Six squares that don't fit together. Only their sum counts, so they aren't free of aliases.
class SquareNoise
{
public:
    void set_frequency(float);
    float next();

private:
    i4 phases[2] = {0, 0}, steps[2] = {0, 0}; // 2^32 is a whole cycle; two of the eight stand still
};

// Three pairs of a low square and a high sawtooth that multiply each other.
class RingModNoise
{
public:
    void set_frequency(float);
    float next();

private:
    f4 square_phases = 0.5f, next_squares = 0.f;
    Sawtooths sawtooths{.phases = 0.5f};
    f4 square_steps = 0.001f, sawtooth_steps = 0.001f;
};

// Metal or noise through a band-pass, an amplifier and a high-pass. The second sound has other metal, a wider
// band and an amplifier that doesn't distort.
//   Harmonics  from metal to noise
//   Timbre     the filters
//   Morph      how long it rings
class HiHatEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    SquareNoise squares;
    RingModNoise rings;

    // Main and second sound in the first two lanes.
    f4 noise = 0.f;
    TwoIntegrators<f4> colour, without_lows;
    float noise_clock = 0.f; // phase
    float envelope = 0.f;
    float level = 0.f; // while nobody strikes it
};
}
