#pragma once

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/engine.h"

namespace quenna
{
// Two sines that start over with each cycle of the note, under one window.
class FormantGrainOscillator
{
public:
    struct Course
    {
        float frequency, formants[2];
        float shape; // of the window, 0 to 1
        float bleed; // how much of the window itself is heard
    };
    void render(const Course&, float* out, int size);

private:
    float phase = 0.f, formant_phases[2] = {};
    float next_sample = 0.f;
    Course now = {};
};

// A sine that starts over twice in each cycle while it fades, so that a resonance seems to sweep.
class PhaseDistortionOscillator
{
public:
    struct Course
    {
        float frequency, formant;
        float shape, mode; // 0 to 1
    };
    void render(const Course&, float* out, int size);

private:
    float half_phase = 0.f, formant_phase = 0.f; // half: runs at twice the frequency
    bool is_second_half = false;
    float next_sample = 0.f;
    Course now = {};
};

// Sound between voice and vowel: formants that stay where they are while the note moves. The second sound has
// the same by phase distortion.
//   Harmonics  interval between two formants; what kind of distortion
//   Timbre     where the formants are
//   Morph      shape of the window
class GrainEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    FormantGrainOscillator grains;
    PhaseDistortionOscillator distortion;
    OnePole out_without_offset, aux_without_offset;
};
}
