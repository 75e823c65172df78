/*
 * Runs each frame through a gliding gain and a highpass, then mixes two versions of one sine
 * curve: one steered by the frame itself, the other by the frame before.
 */
#include "common/effects/collection/registry.h"
#include "common/effects/collection/saturation.h"

#include <cmath>

using namespace collection;

// A sine that is the steeper the louder the signal. Presence takes the steepness from the frame before.
class Tavrin : public AddingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        // Squared, so that 0.5 gives a gain of 1 and the full setting a gain of 4.
        gain.set(4. * s[input] * s[input]);
        highpass.set(std::pow(double(s[highpass_amount]), 3) / s.overall_scale);
        present = s[presence];
        level = s[output];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 gain_now = gain.next(), x = highpass.step(in * gain_now);
        const d2 crisp = scaled_sine(x, abs(last * gain_now));
        // Kept without gain and highpass, for the next step() applies its own gain to it.
        last = in;
        return blend(in, blend(scaled_sine(x, abs(x)), crisp, present) * level, wet);
    }

    enum
    {
        input,
        highpass_amount,
        presence,
        output,
        mix
    };

private:
    GlidingGain gain;
    d2 present = 0., level = 1., wet = 1.;
    HighpassInTurns highpass;
    d2 last = 0.;
};

constinit const DataSheet collection::tavrin{
    "Tavrin",
    {
        {"Input", 0.5f, gain(0, 2, 1.996f)},
        {"Highpass", 0, percent},
        {"Presence", 0.5f, percent},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Tavrin>,
};
