#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/lanes.h"
#include "common/dsp/moving_cut.h"
#include "common/dsp/ramp.h"
#include "common/dsp/resampler.h"
#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/shared/fades.h"
#include "common/effects/shared/peak_band.h"

// A waveshaper between two low-passes, with feedback around them, at four times the sample rate. A peaking
// equaliser before it decides what distorts, another one after it what is left.
class DistortionEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;
    int ringout_blocks() const override { return blocks_at_48_khz(1000); }

private:
    enum Parameters
    {
        pre_gain,
        pre_frequency,
        pre_bandwidth,
        pre_high_cut,
        drive,
        feedback,
        post_gain,
        post_frequency,
        post_bandwidth,
        post_high_cut,
        output_gain,
        model
    };
    enum Models // one less than the waveshapers' numbers
    {
        soft,
        hard,
        asymmetric,
        sine,
        digital
    };
    static constexpr int oversampling = 4;
    using OversampledBlock = float[oversampling * BLOCK_SIZE];

    // Filters both channels with coefficients that hold for a block.
    class HighCut
    {
    public:
        void set(bool is_on, float hertz, double rate_inv);
        d2 process(d2 x) { return cut.filter(x, coefficients); }

    private:
        bool was_on = false;
        OnePoleLag<float> octave{lag_per_block};
        float last_octave = 0.f; // of the coefficients
        TwoPoleCut::Coefficients coefficients{1., 0.707, {1., 1. / 0.707, 1.}};
        TwoPoleCut cut;
    };

    float extended_value(int parameter) const;
    void set_band(PeakBand&, int gain, int frequency, int bandwidth);
    void shape(const float* left, const float* right, OversampledBlock& left_out,
               OversampledBlock& right_out);
    template <bool feeds_back, class Shaper>
    void run_loop(Shaper, const float* left, const float* right, OversampledBlock& left_out,
                  OversampledBlock& right_out);

    PeakBand pre_band, post_band;
    HighCut pre_cut, post_cut;
    BlockLinearInterpolator drive_ramp, feedback_ramp, output_ramp;
    SilentChange model_change;
    int present_model = soft;
    d2 last_output = 0.; // of the shaper, for the feedback
    HalfbandResampler first_decimator{3, false}, second_decimator{3, true};
    BiquadFilter dc_blocker; // few sounds are alike below and above zero, and some curves aren't either
};
