#pragma once

#include "common/dsp/step_fade.h"
#include "common/effects/nimbus/grain_cloud.h"
#include "common/effects/nimbus/half_rate_converter.h"
#include "common/effects/nimbus/loop_delay_player.h"
#include "common/effects/nimbus/output_effects.h"
#include "common/effects/nimbus/parameters.h"
#include "common/effects/nimbus/spectral_engine.h"
#include "common/effects/nimbus/stretch_player.h"

// Records what comes in and plays it back in one of four ways, with feedback, diffusion, filters and reverb.
// It runs at its own rate, so a sound is the same in every project.
class NimbusProcessor
{
public:
    static constexpr double rate = 32000.;

    void restart(); // forgets everything but a frozen recording, which plays on
    void process(const NimbusParameters&, float* left, float* right); // one block in place

private:
    bool settle(const NimbusParameters&);
    void end_tails();
    void take_in(float* left, float* right);
    void add_feedback(float* left, float* right);
    void play(float* left, float* right, int frames);
    void play_at_half_rate(float* left, float* right);
    void filter(float* left, float* right);
    void put_out(float* left, float* right);

    NimbusParameters now;
    bool needs_restart = true;

    RecordingBuffer recording;
    GrainCloudPlayer grain_cloud;
    StretchPlayer stretch;
    LoopDelayPlayer loop_delay;
    SpectralEngine spectral;
    HalfRateConverter half_rate;

    StepFade player_change, output_change;
    AllpassDiffuser diffuser;
    DelayPitchShifter pitch_shifter;
    AmbienceReverb reverb;
    StereoFilter feedback_filter, texture_low_pass, texture_high_pass;

    alignas(16) float last_left[BLOCK_SIZE] = {}; // what feeds back
    alignas(16) float last_right[BLOCK_SIZE] = {};
    float frozen = 0.f; // follows the switch over seconds
    BlockLinearInterpolator feedback;
    bool has_jumped = false; // to another mode: what sounded until now must not just stop
};
