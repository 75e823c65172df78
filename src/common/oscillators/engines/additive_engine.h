#pragma once

#include "common/oscillators/engines/engine.h"

namespace quenna
{
// 24 partials under one hill. The second sound has the hill over the eight pipes of an organ.
//   Harmonics  ripples on the hill
//   Timbre     where it is highest
//   Morph      how steep it is
class AdditiveEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    static constexpr int partials = 24, pipes = 8, highest_pipe = 12;

    alignas(16) float partial_shares[partials] = {}, pipe_shares[pipes] = {}; // of the whole, each
    alignas(16) float partial_levels[partials] = {}, pipe_levels[highest_pipe] = {};
    float phase = 0.f, frequency = 0.f;
};
}
