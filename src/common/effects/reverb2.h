#pragma once

#include "common/effects/effect.h"
#include "common/effects/shared/output_stage.h"
#include "common/effects/shared/pre_delay.h"

// A plate: four allpasses spread the input, then a ring of four blocks carries it round, each with two
// allpasses more, damping of both ends of the spectrum and a delay that slowly moves.
class Reverb2Effect final : public Effect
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
        pre_delay,
        room_size,
        decay_time,
        diffusion,
        buildup,
        modulation,
        low_damping,
        high_damping,
        width,
        mix
    };

    // All parts are at least a block long, so each works on whole blocks.
    struct Allpass
    {
        BlockRing ring;
        void process(float* block, BlockRing::Delay, const float* gain);
    };
    struct Section
    {
        Allpass first, second;
        BlockRing delay;
    };

    void update_controls();
    BlockRing::Delay samples(float milliseconds) const; // in the present room
    void read_ring(float (&out)[4][BLOCK_SIZE]);
    void damp(float (&blocks)[4][BLOCK_SIZE]);

    PreDelay pre_delay_line;
    Allpass input[4];
    Section sections[4];
    f4 highs_damped = 0.f, lows_damped = 0.f; // of the four sections
    float carry = 0.f;                        // from the last section to the first

    float scale = 1.f, last_scale = 1.f; // of the room
    bool is_first_block = true;
    BlockLinearInterpolator loop_gain, diffusion_gain, buildup_gain, highs, lows, swing;
    double phase = 0.; // of the movement: a quarter turn between the sections
    OutputStage output;
    int ringout = 0;
};
