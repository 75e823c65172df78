/*
 * Derives a gain from the energy of the signal and applies it together with a makeup gain that
 * grows as the threshold falls. set() prepares both, and step() needs the frame before as well,
 * which it keeps in last.
 */
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// A compressor that listens to the energy, and of two neighbours only to the quieter: a single peak passes.
class Drennic : public AddingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        const double rest = 1. - s[amount];
        threshold = 0.001 + rest * rest * rest;
        const double root = std::sqrt(1 / threshold);
        makeup = std::sqrt((std::sqrt(root) + root) * 0.5);
        // At full Amount makeup is about 4.3 and its root 2.08, so Output has no further effect
        // above 0.48.
        level = std::min(std::sqrt(makeup) * s[output], 1.);
        pace = std::pow(1.15 - s[speed], 5) * 32768 / (2 * s.overall_scale);
        pace_of_silence = std::sqrt(pace);
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        // Samples 0, 1, 0 give an energy of 0 throughout, while 0, 1, 1 let the second 1 count.
        const d2 quieter = min(abs(in), abs(last)), energy = quieter * quieter;
        last = in;
        // The added term keeps the last argument above 0 when the energy is 0.
        const d2 gain = both_computers.next().compress(energy, threshold, energy * pace + pace_of_silence);
        return blend(in, in * (gain * gain + gain) * (0.5 * makeup * level), wet);
    }

    enum
    {
        amount,
        speed,
        output,
        mix
    };

private:
    double threshold = 1, makeup = 1, level = 1, pace = 1, pace_of_silence = 1;
    d2 wet = 1.;
    d2 last = 0.;
    EvenOdd<GainComputer> both_computers;
};

constinit const DataSheet collection::drennic{
    "Drennic",
    {
        {"Amount", 0, percent},
        {"Speed", 0.5f, percent},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Drennic>,
};
