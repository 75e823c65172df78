#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/smoothing.h"

// One band of an equaliser: raises or lowers what lies around a frequency. Changes glide, and a band that
// stays at 0 dB costs nothing: switch bands off by setting them to that. Settings may leap as far and as
// often as they like: unlike in a biquad, what the filter has stored never becomes louder by that.
class PeakBand
{
public:
    void restart() { *this = {}; } // silent; the next settings hold at once
    void set(float hertz, float octaves, float decibels, double samplerate_inv); // once per block
    void process(float* left, float* right);

private:
    struct Shape
    {
        double slope = 1., damping = 1.; // tan (omega / 2) and 1 / Q
        double around = 0., above = 0.;  // what is added of the band, and of all above it

        bool operator==(const Shape&) const = default;
        bool is_flat() const { return around == 0. && above == 0.; }
    };
    struct Coefficients
    {
        d2 out, out_of_band, out_of_low;    // what is heard
        d2 band, band_of_band, band_of_low; // what is stored
        d2 low, low_of_band, low_of_low;

        explicit Coefficients(const Shape&);
    };
    struct Glide
    {
        OnePoleLag<float> lag{lag_per_block};
        float value = 0.f;
        bool move(float wanted); // whether it still does
    };

    template <class Next> void run(float* left, float* right, Next&& next_coefficients);

    Glide pitch, width, gain; // octaves from 1 Hz, octaves, decibels
    bool is_first = true;
    Shape now, next; // at the end of the last block and of this one
    d2 band = 0., low = 0.;
};
