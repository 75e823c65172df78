#pragma once

#include "common/dsp/ramp.h"
#include "common/effects/effect.h"
#include "common/effects/shared/peak_band.h"

// The strip at the end of a mix: bass and treble, width and balance, and a limiter that looks
// 128 samples ahead.
class ConditionerEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;
    void process_controls_only() override; // the limiter recovers
    int ringout_blocks() const override { return 100; }

private:
    enum Parameters
    {
        bass,
        treble,
        width,
        balance,
        threshold,
        attack_rate,
        release_rate,
        output_gain
    };
    enum Meters // in meter_values
    {
        meter_input,
        meter_limiter = 2,
        meter_output = 4
    };

    // Follows the highest level ahead; the signal is divided by what it returns.
    struct LevelFollower
    {
        float attack = 1.f, release = 1.f;
        float next(float level, float attack_share, float release_share);
    };

    // What the limiter knows of one block that is still to come out.
    struct alignas(16) BlockAhead
    {
        float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
        float peak_from[BLOCK_SIZE] = {}; // highest sample from here to the end of the block
    };
    static constexpr int blocks_ahead = 4;

    void equalise(float* left, float* right);
    void limit(float* left, float* right);
    void decay_meters();
    void raise_meters(int meter, const float* left, const float* right);
    float attack_share() const;
    float release_share() const;

    PeakBand bass_band, treble_band;
    BlockLinearInterpolator left_gain, right_gain;
    BlockLinearInterpolator width_ramp, output_ramp;
    BlockAhead ahead[blocks_ahead];
    int oldest = 0; // of them
    LevelFollower follower;
};
