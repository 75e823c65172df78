#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/macro/filters.h"
#include "common/oscillators/engines/engine.h"

namespace quenna
{
// 24 resonances, as a bar, a plate or a bell has them.
class ResonantBody
{
public:
    struct Course
    {
        float frequency;
        float material; // 0 to 1: partials closer than those of a string, like them, further apart
        float brightness, damping;
    };
    void render(const Course&, const float* excitation, float* out, int size);

private:
    TwoIntegrators<f4> modes[6];
};

// A body that is struck. The second sound is the strike alone. What nobody strikes is hit by dust.
//   Harmonics  material
//   Timbre     brightness
//   Morph      how long it rings
class ModalEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    float material = -1.f; // follows the control slowly, but begins where it is
    Svf strike;
    ResonantBody body;
};
}
