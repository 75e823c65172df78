#pragma once

#include "common/dsp/smoothing.h"

namespace tarndsp
{
// First-order filter with one gain for the bass and one for the treble.
struct ShelfFilter
{
    float b0 = 1.f, b1 = 0.f, a1 = 0.f;

    // corner: 1 / tan (pi f / rate)
    void set_coefs(float low_gain, float high_gain, float corner);
};

// Tilts the sound around 800 Hz, ahead of the tape.
class TapeToneControl
{
public:
    void prepare(double samplerate);
    void process(float* left, float* right, float tone); // -1 dark to 1 bright

private:
    OnePoleLag<float> amount{lag_per_block};
    float corner = 1.f;
    ShelfFilter filter; // at the end of the last block
    float state[2] = {};
    bool is_first_block = true;
};
}
