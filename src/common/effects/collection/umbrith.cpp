#include "common/effects/collection/registry.h"

using namespace collection;

// A clipper that doesn't cut flat: what goes beyond a threshold is drawn towards it,
// the slower the more voicing.
class Umbrith : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        gain = from_decibels(s[input] * 36. - 12.);
        upper = s[upper_threshold];
        lower = -s[lower_threshold];
        voice = std::clamp(s[voicing] / s.overall_scale, 0., 1.);
        wet = s[mix];
    }

    void begin_four()
    {
        ceiling = upper;
        floor = lower;
    }

    d2 step(d2 in)
    {
        d2 x = in * gain;

        const d2 above = x > ceiling;
        x = select(above, voice * last + (1. - voice) * upper, x);
        ceiling = select(above, x, upper);

        const d2 below = x < floor;
        x = select(below, voice * last + (1. - voice) * lower, x);
        floor = select(below, x, lower);

        last = x;
        return blend(in, x, wet);
    }

    enum
    {
        input,
        upper_threshold,
        lower_threshold,
        voicing,
        mix
    };

private:
    d2 gain = 1., upper = 1., lower = -1., voice = 0., wet = 1.;
    d2 ceiling = 1., floor = -1.; // after a clipped sample the next is compared with that one
    d2 last = 0.;
};

constinit const DataSheet collection::umbrith{
    "Umbrith",
    {
        {"Input", 1.f / 3, range(-12, 24, " dB")},
        {"+ Threshold", 0.966f, gain()},
        {"- Threshold", 0.966f, gain()},
        {"Voicing", 0.618f, percent},
        {"Mix", 1, percent},
    },
    member<Umbrith>,
};
