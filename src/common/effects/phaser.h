#pragma once

#include "common/dsp/lanes.h"
#include "common/effects/effect.h"
#include "common/effects/shared/effect_lfo.h"
#include "common/effects/shared/output_stage.h"

// Up to sixteen allpass stages in a row with feedback around them, swept by one oscillator for each channel.
class PhaserEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void reset() override;
    void process(float* left, float* right) override;
    int ringout_blocks() const override;

private:
    enum Parameters
    {
        center,
        feedback,
        sharpness,
        rate,
        depth,
        stereo,
        mix,
        width,
        count,
        spread,
        waveform
    };
    static constexpr int max_stages = 16;
    static constexpr int blocks_per_update = 8;

    // A second-order allpass for both channels, made of two rotations, which leave the energy of what they
    // turn as it is: however fast the sweep, a stage gives back no more than it has taken in.
    struct Rotation
    {
        d2 sine = 0., cosine = 1.;
        d2 sine_step = 0., cosine_step = 0.; // for each sample of this block
        d2 target = 0.;                      // of the sine

        void begin_block(bool is_new);
        void glide()
        {
            sine += sine_step;
            cosine += cosine_step;
        }
    };
    struct Stage
    {
        Rotation inner, outer;
        d2 first = 0., second = 0.;           // state
        double amount = 0., amount_step = 0.; // how much of it is heard, and its change with each sample
        bool is_new = true;

        void tune(double omega_left, double omega_right, double q);
        void begin_block();
        d2 filter(d2 x);
    };

    void update_controls();
    void move_lfos();
    void set_stage_count(int);
    template <bool stages_change>
    void run_stages(const float* left, const float* right, float* wet_left, float* wet_right);

    Stage stages[max_stages];
    int stage_count = 0, active_stages = 0; // as set; with those that still fade
    bool stages_change = false;
    d2 returned = 0.; // what the last sample feeds back
    BlockLinearInterpolator feedback_gain;
    EffectLfo lfo_left, lfo_right;
    int blocks_to_update = 0;
    OutputStage output;
};
