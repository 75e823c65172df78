#pragma once

#include "common/dsp/ramp.h"
#include "common/effects/effect.h"
#include "common/effects/shared/peak_band.h"

// Eleven bands at fixed frequencies, half an octave wide.
class GEQ11Effect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;

private:
    static constexpr int n_bands = 11; // their gains are the first parameters
    static constexpr int output_gain = n_bands;

    PeakBand bands[n_bands];
    BlockLinearInterpolator gain_ramp;
};
