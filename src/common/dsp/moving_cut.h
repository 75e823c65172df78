#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/smoothing.h"

// Two poles that cut the bass or the treble of two signals. The cutoff may leap as far as it likes, also
// within a feedback loop: unlike in a biquad, what the filter has stored never becomes louder by that.
// omega is 2 pi f / rate of the samples that it filters.
class TwoPoleCut
{
public:
    // How much is heard of what lies above, around and below the cutoff.
    struct Parts
    {
        double treble, band, low;

        // Above half the rate nothing passes the low cut, and all the high cut, which is as bright as
        // BiquadFilter's corrected one.
        static Parts of_low_cut(double omega);
        static Parts of_high_cut(double omega, double q);
    };
    struct Coefficients
    {
        d2 out, out_of_band, out_of_low;                     // what is heard
        d2 band, band_of_band, low, low_of_band, low_of_low; // what is stored

        Coefficients(double slope, double q, Parts); // slope: tan (omega / 2)
    };
    static double slope_of(double omega);

    d2 filter(d2 in, const Coefficients& c)
    {
        const d2 heard = c.out * in + (c.out_of_band * band + c.out_of_low * low);
        const d2 next = c.low_of_low * low + (c.low_of_band * band + c.low * in);
        band = c.band_of_band * band + c.band * (in - low);
        low = next;
        return heard;
    }

private:
    d2 band = 0., low = 0.;
};

// One that glides to where it is set.
class MovingCut
{
public:
    explicit MovingCut(double q = 0.707) : q(q) {}
    void reset();   // as constructed: the next cutoff holds at once
    void restart(); // silent again, and at its cutoff

    void set_low_cut(double omega);
    void set_high_cut(double omega);
    void process(float* first, float* second, int count); // in place; both may be the same

private:
    void set(double omega, TwoPoleCut::Parts);
    bool is_moving() const;
    double next_slope();

    double q;
    OnePoleLag<double> slope, treble, band;
    double low = 0.;
    TwoPoleCut cut;
};
