/*
 * Follows the louder channel by feedback: a frame's size is compared with what the chain had
 * reached before, and only the outcome, not the distance, moves chase, which adds up through
 * chase2 and chase3 into level. Both lanes hold the same state, so both channels lose the same
 * share.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// Chases the level of the louder channel by a chain of integrators, and takes away from the signal as much as
// they have reached.
class Ovrin : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        const double rest = 1. - s[amount], depth = (1 - rest * rest) * 0.7;
        drive = 8 * depth;
        taken = drive * depth * s[mix];
        rise = (depth + 0.1) * 0.0005 / s.overall_scale;
        fall = (depth + 0.001) * 0.00005 / s.overall_scale;
        rate = 1 / s.overall_scale;
    }

    // The first of every four frames thus compares with 0, where sound can only push chase up.
    void begin_four() { reached = 0.; }

    d2 step(d2 in)
    {
        const d2 size = abs(in * drive), louder = max(size, swapped(size));
        chase = bounded(chase + (rise & (louder > reached)) - (fall & (reached > louder)));
        chase2 = bounded(chase2 + chase * rate);
        chase3 = bounded(chase3 + chase2 * rate);
        level = clamp(level + chase3 * rate, 0., 1.);
        reached = max(max(level, chase3), max(chase2, chase));
        return in - in * taken * reached;
    }

    enum
    {
        amount,
        mix
    };

private:
    // At full amount and 44.1 kHz the limits are -0.0004 and about 0.000035, so level takes at
    // least some 28,500 frames from 0 to 1.
    d2 bounded(d2 x) const { return clamp(x, -rise, fall); }

    d2 drive = 0., taken = 0., rise = 0., fall = 0., rate = 1.;
    d2 chase = 0., chase2 = 0., chase3 = 0., level = 0.;
    d2 reached = 0.;
};

constinit const DataSheet collection::ovrin{
    "Ovrin",
    {
        {"Amount", 0, percent},
        {"Mix", 1, percent},
    },
    member<Ovrin>,
};
