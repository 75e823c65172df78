#pragma once

#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/shared/cut_pair.h"
#include "common/effects/shared/delay_line.h"
#include "common/effects/shared/echoes.h"
#include "common/effects/shared/output_stage.h"

// Two delays that feed themselves and each other, with cuts and a soft clipper in the loop. A slow oscillator
// pulls their times in opposite directions.
class DualDelayEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void reset() override;
    void process(float* left, float* right) override;
    int ringout_blocks() const override { return ringout; }

private:
    enum Parameters
    {
        left_time,
        right_time,
        feedback,
        crossfeed,
        low_cut,
        high_cut,
        rate,
        depth,
        channel,
        mix = 10,
        width
    };

    void update_controls();
    void move_times();

    DelayLine line_left, line_right;
    OnePoleLag<double> delay_left{0.0001}, delay_right{0.0001}; // in samples
    double phase = 0.; // of the oscillator that moves the times: up, then down
    bool is_rising = true;
    float offset = 0.f; // what it adds on the left and takes away on the right, in samples
    FirstTempo first_tempo;
    BlockLinearInterpolator feedback_gain, crossfeed_gain, pan;
    CutPair cuts;
    OutputStage output;
    int ringout = 0;
};
