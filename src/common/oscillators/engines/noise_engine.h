#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/macro/filters.h"
#include "common/oscillators/engines/engine.h"

namespace quenna
{
// Random values that hold until the next one comes, four independent ones. Very fast ones are white noise.
class ClockedNoise
{
public:
    void restart_clock() { phases = 1.f; }
    void render(f4 frequency, SharedRandom&, f4* out, int size);

private:
    f4 phases = 0.f, held = 0.f, next_samples = 0.f;
    f4 step = 0.001f;
};

// Noise through a filter at the note. The second sound is two resonances, one at the note and one beside it.
//   Harmonics  from low-pass over band-pass to high-pass; where the second resonance is
//   Timbre     how fast the noise changes
//   Morph      resonance
class NoiseEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    // In the first lane what belongs to the note, in the second what belongs to the other resonance.
    ClockedNoise noise;
    TwoIntegrators<f4> filters;
    f4 tangents = 0.f, damping = 2.f, gains = 0.f;
    float mode = 0.f;
};
}
