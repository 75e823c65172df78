#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/smoothing.h"

// Cuts the bass of two signals with two poles. The cutoff may fall as fast as it likes, also within a
// feedback loop: unlike in a biquad, what the filter has stored never becomes louder by that.
class MovingHighpass
{
public:
    void reset();                                         // as constructed: the next cutoff holds at once
    void set_cutoff(double omega);                        // 2 pi f / rate of the samples; glides
    void process(float* first, float* second, int count); // in place; both may be the same

private:
    struct Coefficients;
    f4 filter(d2 in, const Coefficients&);

    OnePoleLag<double> slope; // tan (omega / 2)
    d2 band = 0., low = 0.;
};
