#include "common/effects/collection/kernels.h"
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// A saturator with a punch: early repeats that each weigh more the louder they are, then a knee that folds
// back, and a little of the last frame, more or less by chance.
class Zonterra : public OneState
{
public:
    void set(const Settings& s)
    {
        const auto steep = [](double x) { return x > 1 ? x * x : x; };
        knee = s[hardness];
        knee_width = s[hardness] < 1 ? 1. - s[hardness] : 1e-21;
        steepest = (1 - s[hardness] * 0.5) * 2 * half_pi;
        character = std::sqrt(steep(s[personality] * 3.));
        gain = steep(s[drive] * 3.) * (1 - character * 0.008);
        level = s[output];
    }

    d2 step(d2 in)
    {
        d2 x = in * gain;
        if (character > 0) {
            history.push(x * character);
            x += repeats();
        }

        const d2 size = abs(x);
        const d2 bent = sine(min(steepest, (size - knee) / knee_width)) * knee_width + knee;
        x = select(size > knee, with_sign_of(bent, x), x);

        return last = blend(x, last, rand15_of_both() * (0.033 / 32767)) * level;
    }

    enum
    {
        hardness,
        personality,
        drive,
        output
    };

private:
    d2 repeats() const
    {
        d2 sums[3] = {0., 0., 0.}; // apart, for each addition waits for the one before
        for (int i = 0; i < 33; i += 3) {
            for (int j = 0; j < 3; ++j) {
                const d2 x = history[i + j + 1];
                const Tap& tap = punch_kernel[std::size_t(i + j)];
                sums[j] += (tap.fixed + tap.leaning * abs(x)) * x;
            }
        }
        return sums[0] + sums[1] + sums[2];
    }

    d2 knee = 1., knee_width = 1., steepest = half_pi;
    double character = 0;
    d2 gain = 1., level = 1.;

    History<34> history;
    d2 last = 0.;
};

constinit const DataSheet collection::zonterra{
    "Zonterra",
    {
        {"Hardness", 0.7f, percent},
        {"Personality", 1.f / 3, percent},
        {"Drive", 1.f / 3, percent},
        {"Output", 1, gain()},
    },
    member<Zonterra>,
};
