/*
 * Splits the boosted signal with two lowpasses into bands that add up to it again, bends the outer
 * two with a cubic and sends the middle one through two sines. Even and odd frames have filters of
 * their own, but share the last middle value.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// Saturates three bands, each in its own way: the middle one by sines that its own movement pushes.
class Yuldor : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        low_share = std::min(0.0819 / s.overall_scale, 1.);
        middle_share = std::min(0.377933067 / s.overall_scale, 1.);
        gain = 3. * s[drive] + 1.;
        level = s[output];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 x = in * gain;
        // Once a frame only, for each call moves on to the other set of filters.
        Filters& filters = both_filters.next();
        const d2 low = filters.low.step(x, low_share);
        const d2 below_high = filters.middle.step(x, middle_share);

        const d2 middle = saturate_middle((below_high - low) * gain);
        const d2 outer = soften(low, 0.448) + soften(x - below_high, 0.599);
        return blend(in, (middle / gain + outer) * level, wet);
    }

    enum
    {
        drive,
        output,
        mix
    };

private:
    struct Filters
    {
        TwoPoles low, middle;
    };

    static d2 soften(d2 band, double bend)
    {
        const d2 x = clamp(band, -1., 1.);
        const d2 bent = bend * x;
        // Takes off bend squared times x cubed: with a bend of 0.448 an input of 1 comes out as
        // about 0.8.
        return x - bent * bent * x;
    }

    d2 saturate_middle(d2 x)
    {
        const d2 move = x - last_middle;
        last_middle = x;
        // Positive while x moves away from 0, negative while it returns. At a gain of 1, arriving
        // at 0.1 from 0 gives about 0.196, but from 0.2 only about 0.002.
        const d2 push = with_sign_of(3.1415926 * sine(min(3.1415926, abs(move))), move) * x * 1.557079633;
        const d2 once = sine(min(half_pi, abs(x) + push));
        const d2 twice = sine(min(half_pi, once * gain + push));
        return select(x > d2(0.), twice, -twice);
    }

    d2 low_share = 0., middle_share = 0., gain = 1., level = 1., wet = 1.;
    EvenOdd<Filters> both_filters;
    d2 last_middle = 0.;
};

constinit const DataSheet collection::yuldor{
    "Yuldor",
    {
        {"Drive", 0, gain(1, 4, 3.983f)},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Yuldor>,
};
