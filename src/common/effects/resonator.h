#pragma once

#include "common/dsp/ramp.h"
#include "common/dsp/resampler.h"
#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/shared/filter_trio.h"
#include "common/effects/shared/late_mix.h"

// Three resonant filters side by side, as the body of an instrument has them,
// with a soft saturation after each.
class ResonatorEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;

private:
    // The three bands follow each other, with frequency, resonance and gain each.
    enum Parameters
    {
        band_frequency,
        band_resonance,
        band_gain,
        parameters_per_band,
        mode = 9,
        output_gain,
        mix
    };
    enum Mode
    {
        lowpass,
        bandpass,
        bandpass_and_notch,
        highpass
    };
    static constexpr int n_bands = 3;

    struct Band
    {
        OnePoleLag<float> frequency{lag_per_block}, resonance{lag_per_block}, gain{lag_per_block};
        BlockLinearInterpolator gain_ramp;
    };

    void set_bands(int kind);
    void add_bands(const f4 (&bands)[BLOCK_SIZE_OVERSAMPLED], float* sum) const;

    Band bands[n_bands];
    FilterTrio filters;
    HalfbandResampler upsampler{6, true}, downsampler{6, true};
    BlockLinearInterpolator output_ramp;
    LateMix output;
};
