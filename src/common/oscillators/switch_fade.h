#pragma once

#include "common/dsp/step_fade.h"

// For what an oscillator can't glide to, like another wave or another wavetable: when it is chosen under a
// note, the sound moves over within some milliseconds, as a step would click.
class SwitchFade
{
public:
    void restart() { *this = {}; } // a note begins: there is nothing to go on from
    // All that can be chosen, as one number, and the block that was made with it; right is null in mono.
    void process(int now, float* left, float* right);

private:
    int switches = -1;
    StepFade fade;
};
