#pragma once

#include "common/dsp/biquad.h"

// One band of an equaliser: raises or lowers what lies around a frequency. Changes glide, and a band at 0 dB
// costs nothing: switch bands off by setting them to that.
class PeakBand
{
public:
    void restart(); // silent; the next settings hold at once
    void set(double hertz, float octaves, float decibels, double samplerate_inv); // once per block
    void process(float* left, float* right);

private:
    struct Settings
    {
        double omega;
        float octaves, decibels;
        bool operator==(const Settings&) const = default;
    };

    BiquadFilter filter;
    Settings settings = {};
    int blocks_to_flat = 0; // until nothing is left of the last gain
};
