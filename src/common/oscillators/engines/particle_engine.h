#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/macro/filters.h"
#include "common/oscillators/engines/engine.h"

#include <cstdint>

namespace quenna
{
// Six all-passes in a row and a loop back to the middle of them, in 8192 samples of 16 bits.
class ParticleDiffuser
{
public:
    // share: 0 to 1, what is heard of it. decay: of the loop.
    void process(float share, float decay, float* samples, int size);

private:
    float read(int place) const { return float(memory[(start + place) & 8191]) * (1.f / 4096.f); }
    float read_between(float place) const; // places from 0 on
    void write(int place, float x);
    float pass(float x, int place, float delayed);

    std::int16_t memory[8192] = {};
    int start = 0;      // moves back with each sample
    float sweep = 0.f;  // phase of what moves the delays
    float smooth = 0.f; // the loop, without its highest frequencies
};

// Six generators of rare clicks, each of which rings a resonance near the note. The second sound is the bare
// clicks.
//   Harmonics  how far from the note they ring
//   Timbre     how many there are
//   Morph      below the middle they blur, above they ring longer
class ParticleEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    struct Course
    {
        float frequency, density, spread, q;
    };
    struct Particles // four
    {
        f4 gains = 0.f;
        TwoIntegrators<f4> resonances;

        void tune(f4 which, const Course&, SharedRandom&);
    };
    Particles particles[2]; // two places stay empty
    Svf tone;
    ParticleDiffuser diffuser;
};
}
