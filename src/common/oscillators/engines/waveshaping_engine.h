#pragma once

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/engine.h"

namespace quenna
{
// Rises until the phase reaches the pulse width, then falls.
class SkewTriangleOscillator
{
public:
    void render(float frequency, float pulse_width, float* out, int size);

private:
    float phase = 0.5f;
    float next_sample = 0.f;
    bool rises = true;
    float frequency_now = 0.001f, width_now = 0.5f;
};

// A triangle goes through one of five curves and then through a folder. The second sound is a sine, or the
// same through another folder.
//   Harmonics  the curve
//   Timbre     how often the wave folds
//   Morph      how skew the triangle is
class WaveshapingEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    SkewTriangleOscillator slope, triangle;
    float shape = 0.f, fold_gain = 0.f, overtone_gain = 0.f;
};
}
