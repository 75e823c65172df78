#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/macro/filters.h"
#include "common/oscillators/engines/drum_parts.h"

namespace quenna
{
// Five resonances of a shell that a pulse sets ringing, and noise for the wires.
class AnalogSnareDrum
{
public:
    void render(const DrumCourse&, float noisiness, SharedRandom&, float* out, int size);

private:
    StrikePulse pulse;
    float smooth_pulse = 0.f;
    float wires = 0.f; // their level
    Svf lowest, noise_filter;
    TwoIntegrators<f4> overtones;
    float lowest_phase = 0.f, level = 0.f; // while nobody strikes it
    f4 overtone_phases = 0.f;
};

// Two bent triangles that shake each other, and noise that holds before it falls.
class SyntheticSnareDrum
{
public:
    void render(const DrumCourse&, float noisiness, SharedRandom&, float* out, int size);

private:
    float phases[2] = {};
    float shell = 0.f, wires = 0.f, bend = 0.f; // levels
    int hold = 0;                               // samples
    float level = 0.f;                          // while nobody strikes it
    OnePole shell_filter, wires_without_lows;
    Svf wires_filter;
};

// The second sound is a synthetic one.
//   Harmonics  from shell to wires
//   Timbre     which of the shell's resonances
//   Morph      how long it rings
class SnareDrumEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    AnalogSnareDrum analog;
    SyntheticSnareDrum synthetic;
};
}
