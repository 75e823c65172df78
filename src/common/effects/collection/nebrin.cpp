/*
 * Feeds the same input to three decaying sums side by side and adds what they give to it, each
 * with its own gain, before output level and mix. The sums differ in the frames they compare:
 * neighbours for a half of the sample rate, frames two apart for a third and a quarter. set()
 * changes only gains and decay, so what the sums hold lives on when a control moves.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// Lifts or cuts the top at a half, a third and a quarter of the sample rate.
class Nebrin : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        const auto intensity = [&](int control) {
            const double amount = s[control] * 2. - 1.;
            return amount * amount * amount;
        };
        // Input of 1 and -1 in turn makes halves answer with the opposite sign, so a negative
        // amount lifts. The control at 1 gives -2, at 0.75 -0.25, and at 0.5 nothing.
        half_amount = intensity(half_rate) * -2;
        third_amount = -intensity(third_rate);
        quarter_amount = intensity(quarter_rate) * -0.5;
        // From 0.476 to 0.909: it has to stay below 1, or the sums would not die away.
        keep = 1 / (2.1 - s[resonance]);
        level = s[output];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 third = thirds.step(in, keep);
        const d2 quarter = quarters.next().step(in, keep);
        const d2 half = halves.step(in, keep);
        const d2 x = in + quarter * quarter_amount + third * third_amount + half * half_amount;
        return blend(in, x * level, wet);
    }

    enum
    {
        half_rate,
        third_rate,
        quarter_rate,
        resonance,
        output,
        mix
    };

private:
    // As SwingSum, of what comes round every third frame.
    struct SwingInThrees
    {
        d2 last = 0., before = 0.;
        d2 sums[3] = {0., 0., 0.};
        int turn = 0;

        d2 step(d2 x, double keep)
        {
            const d2 change = before - x;
            before = last;
            last = x;
            const d2 sum = sums[turn] += change;
            // This is the sum whose turn was one frame ago; it is heard again two frames from now.
            sums[turn > 0 ? turn - 1 : 2] -= change;
            for (d2& each : sums) each *= keep;
            turn = turn < 2 ? turn + 1 : 0;
            return sum;
        }
    };

    d2 half_amount = 0., third_amount = 0., quarter_amount = 0., level = 1., wet = 1.;
    double keep = 0;

    SwingInThrees thirds;
    EvenOdd<SwingSum> quarters;
    SwingSum halves;
};

constinit const DataSheet collection::nebrin{
    "Nebrin",
    {
        {"22 kHz", 0.5f, range(-100, 100, " %")},
        {"15 kHz", 0.5f, range(-100, 100, " %")},
        {"11 kHz", 0.5f, range(-100, 100, " %")},
        {"Resonance", 0, percent},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Nebrin>,
};
