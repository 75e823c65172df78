#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/lanes.h"
#include "common/effects/shared/oversampler.h"
#include "common/effects/shared/smoothed_value.h"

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

// The magnetisation of one channel. The field decides nearly everything, so it is worked out for four samples
// at once; what is left for each sample takes a few operations.
class TapeHysteresisModel
{
public:
    struct Steps // of four samples
    {
        alignas(16) float curve[4],
            slope[4]; // where the magnetisation is pulled to, less slope times where it is
        alignas(16) float pull[4], bend[4]; // how far it goes for that distance, and for its square
        alignas(16) float reversible[4];
    };

    void reset() { *this = {}; }
    Steps prepare(f4 field, const TapeCurve& tape);
    float process(const Steps&, int sample);

private:
    f4 last_field = f4::zero(), last_change = f4::zero();
    float magnetisation = 0.f;
    float increment = 0.f; // of the last sample: the next one goes on from its half way
};

// Both channels at four times the rate.
class TapeHysteresisProcessor
{
public:
    void prepare(double samplerate);
    void set_params(float drive, float saturation, float bias); // each 0 to 1, once per block
    void process(float* left, float* right);

private:
    static constexpr int glide = 125; // samples

    TapeCurve next_curve();

    Oversampler<2> oversampler;
    SmoothedValue drive{glide}, saturation{glide}, bias{glide};
    TapeHysteresisModel model[2];
    BiquadFilter dc_blocker;
};
}
