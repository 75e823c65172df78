#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/smoothing.h"

// Two poles that cut the bass or the treble of two signals. The cutoff may leap as far as it likes, also
// within a feedback loop: unlike in a biquad, what the filter has stored never becomes louder by that.
class MovingCut
{
public:
    void reset(); // as constructed: the next cutoff holds at once

    // They glide. omega is 2 pi f / rate of the samples.
    void set_low_cut(double omega);
    void set_high_cut(double omega); // sounds like BiquadFilter::coeff_lowpass_corrected

    void process(float* first, float* second, int count); // in place; both may be the same

private:
    struct Coefficients;
    void aim(double omega, double treble, double band, double bass);
    bool glides() const;
    f4 filter(d2 in, const Coefficients&);

    OnePoleLag<double> slope;                          // tan (omega / 2)
    OnePoleLag<double> treble_mix, band_mix, bass_mix; // what is heard of the three parts of the sound
    d2 band = 0., low = 0.;
};
