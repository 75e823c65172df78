#pragma once

#include "common/effects/effect.h"
#include "common/effects/shared/cut_pair.h"
#include "common/effects/shared/delay_line.h"
#include "common/effects/shared/howl_limit.h"
#include "common/effects/shared/output_stage.h"

// Four voices, spread over the stereo image, that read one delay line at times which swing
// against each other.
class ChorusEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void reset() override;
    void process(float* left, float* right) override;
    void process_controls_only() override { turn(); }

private:
    enum Parameters
    {
        time,
        rate,
        depth,
        feedback,
        low_cut,
        high_cut,
        mix,
        width
    };

    void turn();
    void update_controls();
    void read_voices(float* left, float* right);

    DelayLine line;
    f4 delay = 0.f, delay_target = 0.f; // of the four voices, in samples
    double phase = 0.;                  // of the first voice
    BlockLinearInterpolator feedback_gain;
    HowlLimit howl_limit;
    CutPair cuts;
    OutputStage output;
    bool is_first_block = true;
};
