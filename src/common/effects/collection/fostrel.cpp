/*
 * The input is smoothed twice, boosted and bent, and its difference from the unsmoothed input is
 * smoothed once more. Two lowpasses in a row then take the lows out of that difference, and what
 * remains is subtracted from the input. One length, derived from the amount in set, rules the
 * smoothers, the boost and the pace of the lowpasses together.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// Saturates a smoothed copy of the signal and takes from the signal what that removed, without its lows.
class Fostrel : public AddingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        input_gain = 2. * s[input];
        output_gain = 2. * s[output];

        // Goes from 1 to 4, and twice that for the last smoother, which matches the 4 and 8 that
        // the boxes are declared with.
        const double length = (1. + s[amount]) * (1. + s[amount]);
        boost = length;
        first_smoother.set_length(length);
        second_smoother.set_length(length);
        removed_smoother.set_length(2 * length);
        lows_share = length * 0.00052 / s.overall_scale;
    }

    d2 step(d2 in)
    {
        const d2 x = in * input_gain;
        const d2 smooth = second_smoother.step(first_smoother.step(x)) * boost;
        const d2 saturated = sine_of_square(clamp(smooth, -root_of_half_pi, root_of_half_pi));

        // Dividing by the boost brings the bent copy back to the scale of x before the two are
        // compared.
        d2 removed = removed_smoother.step(x - saturated / boost);
        for (d2& low : lows) {
            // Each low follows what the one before it left over. A steady difference is thus
            // followed until nothing of it is removed, and the output keeps its lows.
            low += (removed - low) * lows_share;
            removed -= low;
        }
        return (x - removed) * output_gain;
    }

    enum
    {
        input,
        amount,
        output
    };

private:
    d2 input_gain = 1., output_gain = 1., boost = 1., lows_share = 0.;
    RunningBox<4> first_smoother, second_smoother;
    RunningBox<8> removed_smoother;
    d2 lows[2] = {0., 0.};
};

constinit const DataSheet collection::fostrel{
    "Fostrel",
    {
        {"Input", 0.5f, gain(0, 2, 1.996f)},
        {"Amount", 0, percent},
        {"Output", 0.5f, gain(0, 2, 1.996f)},
    },
    member<Fostrel>,
};
