#pragma once

#include "common/dsp/moving_cut.h"
#include "common/dsp/switched_section.h"

#include <limits>

// Cuts the bass of a scene.
class SceneLowCut
{
public:
    void restart(); // what comes has nothing to do with what was

    // One block in place. note: the cutoff in semitones from A 440 Hz. is_active: whether voices sound.
    void process(bool is_on, float note, double samplerate_inv, bool is_active, float* left, float* right);

private:
    void reset_filter();

    MovingCut filter{0.4};
    float filter_note = std::numeric_limits<float>::quiet_NaN(); // that its coefficients are for
    SwitchedSection section;
    int silent_blocks = 0;
};
