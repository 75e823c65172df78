#pragma once

#include "common/dsp/lanes.h"
#include "common/oscillators/engines/engine.h"

#include <array>

namespace quenna
{
// One key of an organ or string machine: sawtooths and squares in octaves, divided down from one clock.
class DivideDownOscillator
{
public:
    // Levels of sawtooth and square at the frequency, at twice and at four times it.
    using Stops = std::array<float, 6>;
    void add(float frequency, const Stops&, float gain, float* to, int size);
    bool sounds() const { return any(abs(gains) > 0.f); }

private:
    float phase = 0.f; // 8 is a cycle of the lowest sawtooth
    float next_sample = 0.f;
    int segment = 0;
    float frequency_now = 0.001f;
    f4 gains = 0.f; // of four sawtooths in octaves
};

// Scans a row of waves from the grid.
class IntegratedWaveOscillator
{
public:
    void add(float frequency, float amplitude, float place, float* to, int size); // place: 0 to 1
    bool sounds() const { return amplitude_now != 0.f; }

private:
    float phase = 0.f;
    float frequency_now = 0.f, amplitude_now = 0.f, place_now = 0.f;
    float last_sum = 0.f, slope = 0.f, smooth = 0.f;
};

// A chord of four notes. The second sound is its root alone.
//   Harmonics  the chord
//   Timbre     its inversion: one note after the other moves up an octave
//   Morph      the stops of an organ, then waves
class ChordEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    static constexpr int voices = 5; // one more than notes: a note fades from one to the next

    DivideDownOscillator organ[voices];
    IntegratedWaveOscillator waves[voices];
    int chord = 0;
    float morph = -1.f, timbre = -1.f; // smoothed; below 0 before the first call
};
}
