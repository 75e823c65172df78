/*
 * Bends the input by a chain of sines whose length follows the drive, and blends the result with
 * the input. step works out one skew from the change since the last frame and hands it to every
 * bend of this frame. Frames have to come in order, since last carries the input over.
 */
#include "common/effects/collection/fading.h"
#include "common/effects/collection/registry.h"

using namespace collection;

// Up to four sines in a row, the last in part. Warmth treats both halves of the wave unlike, and aura skews
// them by how fast the signal moves.
class Pelloran : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        const double gain = s[drive] * 2.;
        stages = gain > 1 ? gain * gain : gain;
        lean = s[warmth] / half_pi;
        last_bend = (1. - s[warmth]) * 0.557079633 + 1;
        skew = s[aura] * 3.1415926 * whole_bend;
        level = s[output];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 change = clamp(in - last, -2 * half_pi, 2 * half_pi);
        last = in;
        const d2 skewed = sine(change) * in * skew;

        d2 x = in;
        // Drive 0.75 gives 2.25 stages: left runs 2.25, 1.25, 0.25, so two bends take whole_bend
        // and the third a quarter of last_bend. Without drive x stays as it came.
        for (double left = stages; left > 0; --left)
            x = bend(x, skewed, left > 1 ? whole_bend : last_bend * left);
        return blend(in, x * level, wet);
    }

    enum
    {
        drive,
        warmth,
        aura,
        output,
        mix
    };

private:
    static constexpr double whole_bend = 1.557079633;

    d2 bend(d2 x, d2 skewed, double amount) const
    {
        const d2 once = sine(min(abs(x) + skewed, half_pi));
        const d2 twice = sine(min(once * amount + skewed, half_pi));
        const d2 share = select(x > d2(0.), amount - lean, amount + lean);
        // The sines worked on the size of x, so the xor gives their result the sign of x again.
        return (1. - share + skewed) * x + ((share + skewed) * twice ^ (x & d2(-0.)));
    }

    double stages = 0, last_bend = 1;
    d2 lean = 0., skew = 0., level = 1., wet = 1.;
    d2 last = 0.;
};

constinit const DataSheet collection::pelloran{
    "Pelloran",
    {
        {"Drive", 0, gain(2)},
        {"Warmth", 0, percent},
        {"Aura", 0, percent},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Fading<Pelloran>>,
};
