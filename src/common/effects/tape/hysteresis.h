#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/lanes.h"
#include "common/dsp/ramp.h"
#include "common/effects/shared/oversampler.h"

namespace tarndsp
{
// How the tape takes up a field, after Jiles and Atherton: its magnetisation follows an S-shaped curve, in
// part at once, in part only as the field pushes it on.
struct TapeCurve
{
    float saturation; // the largest magnetisation
    float steepness;  // of the curve, over the field
    float reversible; // the part that follows at once
    float level;      // makes up for what these do to the loudness
};

// The magnetisation under both channels. The field decides nearly everything, so that is worked out for four
// samples at once; what is left for each sample takes a few operations.
class TapeHysteresisModel
{
public:
    void reset() { *this = {}; }
    // Four samples, from field to magnetisation.
    void process(float* left, float* right, const TapeCurve& tape);

private:
    struct Field
    {
        f4 last = f4::zero(), last_change = f4::zero(); // in all lanes
    };
    struct Pull
    {
        f4 curve, slope; // where the magnetisation is drawn to, less slope times where it is
        f4 pull, bend;   // how far it goes for that distance, and for its square
        f4 reversible;
    };
    static Pull prepare(f4 field, Field& before, const TapeCurve& tape);

    Field fields[2];
    f4 magnetisation = f4::zero(); // lanes: left, right
    f4 increment = f4::zero();     // of the last sample: the next one goes on from its half way
};

// Both channels at four times the rate.
class TapeHysteresisProcessor
{
public:
    void prepare(double samplerate);
    void set_params(float drive, float saturation, float bias); // each 0 to 1, once per block
    void process(float* left, float* right);

private:
    Oversampler<2> oversampler;
    BlockLinearInterpolator drive, saturation, bias;
    TapeHysteresisModel model;
    BiquadFilter dc_blocker;
};
}
