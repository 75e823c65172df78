#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/ramp.h"
#include "common/dsp/resampler.h"
#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/shared/delay_line.h"
#include "common/effects/shared/echoes.h"

// Moves every frequency by the same number of hertz. The shifter lies in the loop of a delay, so that echoes
// climb or fall.
class FreqshiftEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;
    int ringout_blocks() const override { return ringout; }

private:
    enum Parameters
    {
        shift,
        right_shift,
        time,
        feedback,
        mix
    };

    // Four sines with their cosines: the band's middle goes down to 0 Hz with the first two (left, right), is
    // freed of its mirror image, and goes up to its new place with the last two.
    struct Carriers
    {
        f4 re = 0.f, im = -1.f;
        f4 cosine = 1.f, sine = 0.f; // of the angle for each sample

        void run(float (&re_blocks)[4][BLOCK_SIZE], float (&im_blocks)[4][BLOCK_SIZE]);
        void draw_right_to_left(); // a hundredth of the way
        void normalize();
    };

    void update_controls();
    void tune_carriers();

    DelayLine line_left, line_right;
    OnePoleLag<double> delay{0.0001}; // in samples
    FirstTempo first_tempo;
    Carriers carriers;
    HalfbandResampler in_phase{6, true}, quadrature{6, true};
    BlockLinearInterpolator feedback_gain, wet_gain;
    int ringout = 0;
};
