#pragma once

#include "common/oscillators/engines/engine.h"

#include <cstdint>

namespace quenna
{
// A sine bends the phase of another. The second sound is a sine an octave below, bent by that one.
//   Harmonics  ratio of the two, in steps from 1/2 to 8
//   Timbre     how much
//   Morph      what the result does to the first sine: below the middle to its frequency, above to its phase
class FMEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    struct Targets;
    template <bool feeds_back> void render(const Targets&, float* out, float* aux, int size);

    std::uint32_t carrier_phase = 0, modulator_phase = 0, sub_phase = 0; // 2^32 is a whole cycle
    float carrier_frequency = 0.0011488889f, modulator_frequency = 0.0011488889f;
    float amount = 0.f, feedback = 0.f;
    float feedback_sample = 0.f;              // the carrier, smoothed
    float carrier_rest = 0.f, sub_rest = 0.f; // of the decimating filter, for the next sample
};
}
