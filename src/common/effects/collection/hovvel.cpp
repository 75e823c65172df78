#include "common/effects/collection/registry.h"

using namespace collection;

// Boosts the signal and follows it at a pace that slackens towards full scale.
class Hovvel : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        const double factor = 1. + s[boost];
        gain = factor * factor * factor * factor * factor;
        pace = s.overall_scale;
        level = s[output];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 x = in * gain;
        const d2 way = x - follower;
        const d2 room = 1. - (x ^ (way & d2(-0.))); // to full scale, on the side that it moves to
        const d2 reach = sine(clamp(room * 1.2566108, 0., 3.141527)) * pace;
        follower += clamp(way, -reach, reach);
        return blend(in, follower * level, wet);
    }

    enum
    {
        boost,
        output,
        mix
    };

private:
    d2 gain = 1., pace = 1., level = 1., wet = 1.;
    d2 follower = 0.;
};

constinit const DataSheet collection::hovvel{
    "Hovvel",
    {
        {"Boost", 0, percent},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Hovvel>,
};
