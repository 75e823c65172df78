#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// Wears the signal down: sums it up by random amounts, in three places that take turns,
// and bends what they hold.
class Ombrix : public OneState
{
public:
    void set(const Settings& s)
    {
        share = double(s[amount]) * s[amount];
        random_scale = share / (6 * 32767);
        bend = 0.01 / s.overall_scale;
        most = std::sqrt(1 / bend);
        keep = 1 - 1.4e-6 / s.overall_scale;
    }

    d2 step(d2 in)
    {
        d2 random = 0.;
        for (int i = 0; i < 6; ++i) random += rand15_of_both();

        turn = turn < 2 ? turn + 1 : 0;
        const d2 sum = clamp(sums[turn] + in * random * random_scale, -most, most);
        sums[turn] = sum - sum * sum * sum * bend;

        const d2 worn = without_drift(sums[0] + sums[1] + sums[2]);
        return blend(in, sine_clip(worn * (1. - 0.5 * share)), share);
    }

    enum
    {
        amount
    };

private:
    d2 without_drift(d2 x)
    {
        for (d2& drift : drifts) {
            const d2 rest = (x - drift) * keep;
            drift = x - rest;
            x = rest;
        }
        return x;
    }

    double share = 0, random_scale = 0, bend = 0.01, keep = 1;
    d2 most = 10.; // beyond it the bend would turn the signal over
    int turn = 0;
    d2 sums[3] = {};
    d2 drifts[26] = {};
};

constinit const DataSheet collection::ombrix{"Ombrix", {{"Amount", 0, percent}}, member<Ombrix>};
