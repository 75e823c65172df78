#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/ramp.h"
#include "common/dsp/resampler.h"
#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/shared/delay_line.h"
#include "common/effects/shared/filter_trio.h"
#include "common/effects/shared/late_mix.h"

// Three tuned combs side by side that the input, and noise in its shape, make sound like strings or pipes.
class CombulatorEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;

private:
    enum Parameters
    {
        extra_noise,
        centre,
        offset_1,
        offset_2,
        feedback,
        tone,
        comb_1,
        comb_2,
        comb_3,
        pan_2,
        pan_3,
        mix
    };

    void silence_lines(int samples);
    void add_noise(float* left, float* right);
    void tune_combs();
    void mix_combs(const FilterTrio::Outputs&, float* left, float* right);
    void colour(float* left, float* right);

    ZeroedArray<float> delay_lines;
    int line_size = 0;
    int written = 0;  // samples of each line since the last reset
    int stale = 0;    // samples at its start that an earlier sound may have left
    int silenced = 0; // samples before the first one that are silent
    FilterTrio combs;
    HalfbandResampler upsampler{6, true}, downsampler{6, true};

    struct CombControls
    {
        OnePoleLag<float> pitch{lag_per_block}, level{lag_per_block}, place{lag_per_block};
    };
    CombControls controls[3];
    OnePoleLag<float> feedback_lag{lag_per_block}, noise_lag{lag_per_block}, tone_lag{lag_per_block};
    BlockLinearInterpolator noise_ramp;
    float envelope[2] = {}; // of the input, which shapes the noise
    float envelope_keep = 0.f;
    f4 gains[2] = {}; // of the combs in each channel
    BiquadFilter tone_lowpass, tone_highpass;
    LateMix output;
};
