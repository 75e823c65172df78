/*
 * Each sample updates two levels, one per side, and the control of the side it is on then moves
 * towards the inverse square of that side's level. The two controls are blended into one weight
 * for the sample. The levels see each frame, while the controls exist twice and take turns. The
 * mixed output is kept in last and sets the pace of the next frame.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// A compressor with a control for each half of the wave, which weigh the sample by how far it leans to their
// side. It slows down as its output grows.
class Glenmor : public AddingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        drive = from_decibels(14. * s[compress]);
        // Gives back part of the drive: with no compression the drive is 1, and an output of 0.5
        // makes this 1 as well.
        makeup = 2 * s[output] / ((drive - 1) / 1.5 + 1);
        speed = s[compress] / 135 * 0.012 / s.overall_scale;
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 x = in * drive;
        // An output of 1 halves the pace. With compress at 0 the speed is 0 and levels and
        // controls stay where they are.
        const d2 share = speed / (abs(last) + 1.);

        const d2 up = max(0., 1. + x), down = max(0., 1. - x);
        up_level += (up * up - up_level) * share;
        down_level += (down * down - down_level) * share;

        Controls& controls = both_controls.next();
        const d2 is_up = x > d2(0.);
        controls.up += (1. / (up_level * up_level) - controls.up) * share & is_up;
        controls.down += select(is_up, 0., (1. / (down_level * down_level) - controls.down) * share);

        // At silence both halves count 0.5, so controls of 1 give a weight of 1. At x = 1 down is
        // 0 and the upper control counts alone.
        const d2 weight = min(1., down * 0.5) * controls.down + min(1., up * 0.5) * controls.up;
        return last = blend(in, weight * x * makeup, wet);
    }

    enum
    {
        compress,
        output,
        mix
    };

private:
    struct Controls
    {
        d2 up = 1., down = 1.;
    };

    d2 drive = 1., makeup = 1., speed = 0., wet = 1.;
    EvenOdd<Controls> both_controls;
    d2 up_level = 1., down_level = 1.;
    d2 last = 0.;
};

constinit const DataSheet collection::glenmor{
    "Glenmor",
    {
        {"Compress", 0, percent},
        {"Output", 0.5f, gain(0, 2, 1.996f)},
        {"Mix", 1, percent},
    },
    member<Glenmor>,
};
