#pragma once

#include "common/dsp/lanes.h"
#include "common/oscillators/engines/engine.h"

namespace quenna
{
// Moves through banks of eight by eight waves. The second sound has five bits.
//   Harmonics  the bank; in the upper half waves follow each other in steps
//   Timbre     column
//   Morph      row
class WavetableEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    bool has_started = false;
    // Column, row and bank: as the controls stand, more slowly for each call, and for each sample
    f4 place = 0.f, target = 0.f, place_now = 0.f;
    float phase = 0.f, frequency = 0.0011488889f;
    float last_sum = 0.f, slope = 0.f;
};
}
