#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/ramp.h"
#include "common/effects/effect.h"
#include "common/effects/shared/late_mix.h"
#include "common/effects/shared/oversampler.h"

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

    void truculate();

    Oversampler<2> oversampler;
    BlockLinearInterpolator log2_threshold, log2_slope;
    BlockLinearInterpolator flipped; // 0 squeezes the upper half of the wave, 1 the lower
    BlockLinearInterpolator make_up;
    BiquadFilter dc_blocker; // for what one half of the wave loses
    LateMix output;
};
}
