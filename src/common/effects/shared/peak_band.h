#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/smoothing.h"

// One band of an equaliser: raises or lowers what lies around a frequency. Changes glide, and a band that
// stays at 0 dB costs nothing: switch bands off by setting them to that.
class PeakBand
{
public:
    void restart() // silent; the next settings hold at once
    {
        filter.reset();
        gain.restart();
        settings.omega = -1.;
    }
    void set(double hertz, float octaves, float decibels, double samplerate_inv); // once per block
    void process(float* left, float* right) { filter.process_block(left, right); }

private:
    struct Settings
    {
        double omega;
        float octaves, decibels;
        bool operator==(const Settings&) const = default;
    };

    BiquadFilter filter;
    OnePoleLag<float> gain{lag_per_block};
    Settings settings = {-1., 0.f, 0.f};
};
