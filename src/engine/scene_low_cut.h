#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/ramp.h"

#include <limits>

// Cuts the bass of a scene. Fades in and out when it is switched.
class SceneLowCut
{
public:
    void restart(); // what comes has nothing to do with what was

    // One block in place. note: the cutoff in semitones from A 440 Hz. is_active: whether voices sound.
    void process(bool is_on, float note, double samplerate_inv, bool is_active, float* left, float* right);

private:
    static constexpr float none = std::numeric_limits<float>::quiet_NaN();

    void rest();

    BiquadFilter filter;
    BlockLinearInterpolator presence; // 1 while it is switched on
    float filter_note = none;         // that its coefficients are for
    int silent_blocks = 0;
};
