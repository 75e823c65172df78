/*
 * Compresses both channels by one gain, then reshapes that gain and clips. step divides by the
 * threshold first, so more amount also means a louder signal at the clip, up to 20 times.
 */
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// A compressor for both channels together. Its gain is squared or its root taken, as much as mewiness says;
// what remains too loud clips softly.
class Solvanne : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        threshold = 1. - 0.95 * s[amount];
        pace = std::pow(1.28 - s[reaction_speed], 5) * 32768 / s.overall_scale;
        pace_of_silence = std::sqrt(pace);

        // The sign picks square or root, the size says how much of it: 0.25 gives -0.5, half of
        // the root, and 0.5 leaves the gain plain.
        const double shape = 2. * s[mewiness] - 1.;
        is_squared = d2(shape) >= d2(0.);
        shaped_share = std::abs(shape);
        level = s[output];
    }

    d2 step(d2 in)
    {
        const d2 x = in / threshold;
        // Both sides get the louder one's level, so that they are turned down alike and the stereo
        // image stays.
        const d2 louder = max(abs(x), abs(swapped(x)));
        const d2 gain = computer.compress(louder, threshold, louder * pace + pace_of_silence);
        const d2 shaped = select(is_squared, gain * gain, sqrt(gain));
        // The level acts before the clip, so a lower output also clips less.
        return sine_clip(x * blend(gain, shaped, shaped_share) * level);
    }

    enum
    {
        amount,
        reaction_speed,
        mewiness,
        output
    };

private:
    d2 threshold = 1., level = 1.;
    double pace = 1, pace_of_silence = 1;
    d2 is_squared = 0., shaped_share = 0.;
    GainComputer computer;
};

constinit const DataSheet collection::solvanne{
    "Solvanne",
    {
        {"Amount", 0, percent},
        {"Reaction Speed", 0.2f, percent},
        {"Mewiness", 1, range(-100, 100, " %").bipolar()},
        {"Output", 1, gain()},
    },
    member<Solvanne>,
};
