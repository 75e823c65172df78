#pragma once

#include "common/effects/effect.h"
#include "common/effects/shared/gliding_gain.h"
#include "common/effects/shared/oversampler.h"
#include "common/effects/shared/smoothed_value.h"

namespace tarndsp
{
// Squeezes what rises above a threshold on one side of the wave only.
class TARNEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;

private:
    enum Parameters
    {
        threshold,
        ratio,
        flip,
        mix
    };

    static constexpr int glide = 100; // samples

    void truculate(float side); // 1 squeezes the upper half of the wave, -1 the lower

    Oversampler<2> oversampler;
    SmoothedValue log2_threshold{glide}, log2_slope{glide};
    GlidingGain make_up, mix_gain;
};
}
