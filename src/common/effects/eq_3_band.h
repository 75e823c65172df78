#pragma once

#include "common/dsp/ramp.h"
#include "common/effects/effect.h"
#include "common/effects/shared/peak_band.h"

// Three fully parametric bands.
class Eq3BandEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;

private:
    // The three bands follow each other, with gain, frequency and bandwidth each.
    enum Parameters
    {
        band_gain,
        band_frequency,
        band_width,
        parameters_per_band,
        output_gain = 9,
        mix
    };

    static constexpr int n_bands = 3;

    PeakBand bands[n_bands];
    BlockLinearInterpolator gain_ramp, mix_ramp;
};
