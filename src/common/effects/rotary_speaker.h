#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/shared/delay_line.h"
#include "common/effects/shared/output_stage.h"

// A cabinet with a driven amplifier, a horn that turns above 800 Hz and a slower rotor below. Two ears hear
// the horn come and go: nearer is earlier, and louder when it points at them.
class RotarySpeakerEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void reset() override;
    void process(float* left, float* right) override;
    void process_controls_only() override;
    int ringout_blocks() const override { return 8192; }

private:
    enum Parameters
    {
        horn_rate,
        doppler,
        tremolo,
        rotor_rate,
        drive,
        model,
        width,
        mix
    };

    struct Ear
    {
        BlockLinearInterpolator delay, gain; // in samples; of the horn
    };

    void turn();
    void place_horn(double horn_phase);
    void amplify(const float* left, const float* right, float* out);
    void add_lows(const float* lows, float* left, float* right);

    Ear left_ear, right_ear;
    double horn_phase = 0., rotor_phase = 0.; // in turns
    double rotor_step = 0.;                   // in one block
    DelayLine line;
    BiquadFilter crossover, bass_filter;
    OnePoleLag<float> drive_amount;
    BlockLinearInterpolator drive_level;
    OutputStage output;
};
