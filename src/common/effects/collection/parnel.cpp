#include "common/effects/collection/registry.h"

using namespace collection;

// Takes a signal apart: a body that follows it reluctantly, the breath that is left of its recent detours,
// and the rest. Each has its own gain.
class Parnel : public AddingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        breath_gain = s[breathy] * 2.;
        rest_gain = s[rest] * 2.;
        body_gain = s[body] * 2.;
        level = s[output];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        for (int i = 5; i > 0; --i) detours[i] = detours[i - 1];
        detours[0] = in - follower;

        const d2 two = detours[0] + detours[1], three = two + detours[2], four = three + detours[3];
        const d2 five = four + detours[4], six = five + detours[5];
        const d2 breath = three * (1. / 3);
        const d2 means[] = {six * (1. / 6), five * 0.2, four * 0.25, breath, two * 0.5};

        // Half way between the smallest mean and the one that it took over from.
        d2 smallest = detours[0], before = detours[0];
        for (d2 mean : means) {
            const d2 is_smaller = abs(smallest) > abs(mean);
            before = select(is_smaller, smallest, before);
            smallest = select(is_smaller, mean, smallest);
        }
        follower += (smallest + before) * 0.5;

        const d2 parts = (in - follower - breath) * rest_gain + follower * body_gain + breath * breath_gain;
        return blend(in, parts * level, wet);
    }

    enum
    {
        breathy,
        rest,
        body,
        output,
        mix
    };

private:
    d2 breath_gain = 1., rest_gain = 1., body_gain = 1., level = 1., wet = 1.;
    d2 follower = 0.;
    d2 detours[6] = {0., 0., 0., 0., 0., 0.}; // of the signal from the follower, the newest first
};

constinit const DataSheet collection::parnel{
    "Parnel",
    {
        {"Breathy", 0.5f, range(-100, 100, " %")},
        {"Parnel", 0.5f, range(-100, 100, " %")},
        {"Body", 0.5f, range(-100, 100, " %")},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Parnel>,
};
