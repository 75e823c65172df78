#pragma once

#include "common/dsp/lanes.h"
#include "common/oscillators/engines/building_blocks.h"

// Two singers. When they are struck, they begin with a consonant of 50 ms.

namespace quenna
{
struct Singing
{
    bool is_struck;
    float frequency;     // cycles per sample
    float timbre, morph; // 0 to 1
};

class Consonant
{
public:
    // Whether it still sounds after this call.
    bool lasts(bool is_struck, int size)
    {
        if (is_struck) samples_left = 2400;
        samples_left -= std::min(samples_left, size);
        return samples_left > 0;
    }

private:
    int samples_left = 0;
};

// Pulses through five filters. Timbre goes from bass to soprano, Morph through five vowels.
class FormantFilterVoice
{
public:
    void render(const Singing&, float* out, float* excitation, int size);

private:
    void pulses(float frequency, float* out, int size);

    Consonant consonant;
    float phase = 0.5f, frequency = 0.001f;
    float pulse = 1.f, last_sample = 0.f;
    SampleWithEdges saw;
    Svf pulse_filter{.g = 0.05241351f, .r = 2.f, .h = 0.9028741f}; // around 800 Hz
    TwoIntegrators<f4> formants[2];                                // the fifth comes alone in its vector
};

// Three sines that begin anew with every pulse and fade until the next one. Timbre makes the throat smaller,
// Morph goes through nine vowels.
class SyncedFormantVoice
{
public:
    void render(const Singing&, float* out, float* excitation, int size);

private:
    Consonant consonant;
    int chosen_consonant = 0;
    float phase = 0.f, frequency = 0.f, offset = 0.f;
    SampleWithEdges saw;
    f4 formant_phase = 0.f;
};
}
