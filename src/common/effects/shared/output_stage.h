#pragma once

#include "common/dsp/ramp.h"

// Multiplies what differs between the channels of a block. 0 makes it mono, -1 swaps them.
void scale_side(float* left, float* right, const BlockLinearInterpolator& width);

// The end of most effects: the width of the wet signal, then dry against wet. Both glide from block to block.
class OutputStage
{
public:
    void restart();                   // the next values hold at once
    void set(float width, float mix); // once per block; width: gain of what differs between the channels
    void process(float* wet_left, float* wet_right, float* left, float* right) const; // into the dry blocks

private:
    BlockLinearInterpolator width, mix;
};
