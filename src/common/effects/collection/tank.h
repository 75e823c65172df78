#pragma once

#include "common/effects/collection/delay_lines.h"
#include "common/effects/collection/maths.h"

namespace collection
{
// Lengths in frames at size 1: eight that sound go round in, then four allpasses.
inline constexpr int tank_lines[] = {79, 73, 71, 67, 61, 59, 53, 47, 43, 41, 37, 31};

// A reverb in which sound circulates in two groups of four delay lines. How it leaves them is up to the
// member:
//
//     tank.feed(tank.darken(x));
//     // fill tank.ends from tank.lines
//     const d2 wet = tank.turn_round();
//     // scale tank.ends, which come back with the next frame
class Tank
{
public:
    DelayLines<tank_lines, 100> lines;
    d2 ends[8] = {0., 0., 0., 0., 0., 0., 0., 0.};

    // size: up to 100. frequency: as a share of the sample rate.
    void set(double size, double frequency, double resonance_before, double resonance_after)
    {
        lines.set_size(size);
        before.set_lowpass(frequency, resonance_before);
        after.set_lowpass(frequency, resonance_after);
        last.set_lowpass(frequency, 0.5);
    }

    d2 darken(d2 x) { return before.step(x); }

    void feed(d2 x)
    {
        lines.approach_size();
        d2 diffuse[4];
        for (int i = 0; i < 4; ++i) diffuse[i] = lines.allpass(8 + i, x);
        for (int i = 0; i < 4; ++i) {
            lines.write(i, diffuse[3 - i] + ends[i]);
            lines.write(4 + i, diffuse[i] + ends[4 + i]);
        }
    }

    d2 turn_round()
    {
        d2 sum = 0.;
        for (d2 end : ends) sum += end;
        reflect(ends);
        reflect(ends + 4);
        return last.step(arcsine(clamp(after.step(sum * 0.125), -1., 1.)));
    }

private:
    Biquad before, after, last;
};
}
