#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// A soft lowpass and highpass: six sections, of which each frame passes three. The controls glide.
class Dunvask : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        low.target = s[lowpass] * s[lowpass];
        high.target = s[highpass] * s[highpass];
        wet.target = s[mix];
    }

    void begin_four()
    {
        low.begin_four();
        high.begin_four();
        wet.begin_four();
    }

    d2 step(d2 in)
    {
        const d2 low_share = low.next(), high_share = high.next();
        turn = turn < 5 ? turn + 1 : 0;

        d2 x = in;
        for (int number : {0, 1 + turn % 2, 3 + turn % 3}) {
            Section& section = sections[number];
            section.highpass += (x - section.highpass) * high_share;
            x -= section.highpass;
            section.lowpass += (x - section.lowpass) * low_share;
            x = section.lowpass;
        }
        return blend(in, x, wet.next());
    }

    enum
    {
        lowpass,
        highpass,
        mix
    };

private:
    // Moves on by some 300 frames' share, and faster at first where the control has just leapt.
    struct Glide
    {
        double value, target = 0;
        double last_target = 1000; // far away: a new effect is there at once
        double share = 1;

        void begin_four()
        {
            const double slowness = 300 / (std::abs(last_target - target) + 1);
            share = 1 / (slowness + 1);
            last_target = target;
        }
        double next() { return value += (target - value) * share; }
    };
    struct Section
    {
        d2 highpass = 0., lowpass = 0.;
    };

    Glide low{1}, high{0}, wet{1};
    Section sections[6];
    int turn = 0;
};

constinit const DataSheet collection::dunvask{
    "Dunvask",
    {
        {"Lowpass", 1, percent},
        {"Highpass", 0, percent},
        {"Mix", 1, percent},
    },
    member<Dunvask>,
};
