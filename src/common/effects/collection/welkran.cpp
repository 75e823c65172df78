/*
 * Feeds the darkened input into a tank, reads the ends of its eight lines, takes the reverb from
 * them and scales what goes round again. The ends that step() leaves behind enter the lines with
 * the next frame, so their order of use matters.
 */
#include "common/effects/collection/registry.h"
#include "common/effects/collection/tank.h"

using namespace collection;

// A reverb that doesn't fade by itself: damping and loud sounds, in it or at its input, use it up.
class Welkran : public TwoStates
{
public:
    void set(const Settings& s)
    {
        // From 100 Hz to 10 kHz, as a share of the sample rate.
        const double frequency = (s[filter] * s[filter] * 9900. + 100) / s.sample_rate;
        tank.set(s[size] * s[size] * 90. + 10, frequency, 0.6180339887498949,
                 0.5 * s[filter] + 0.11803398874989485);
        blur = s[damping] * s[damping] * 0.5;
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        tank.feed(tank.darken(in) * wet * 0.5);

        d2(&ends)[8] = tank.ends;
        for (int i = 0; i < 8; ++i) ends[i] = tank.lines.read(i);
        for (int i : {0, 4}) ends[i] += (tank.lines.read(i, 1) - ends[i]) * blur;

        // Taken before turn_round(), which reflects the ends and so changes them. Up to a level of
        // 0.4 the gain is 0.5; at 1 it is 0.38, and from 2.9 on 0.
        const d2 gains[] = {gain_at(ends[0]), gain_at(ends[4])}, gain = gain_at(in);
        const d2 reverb = tank.turn_round();
        for (int i = 0; i < 8; ++i) ends[i] *= i % 4 == 0 ? gains[i / 4] : gain;
        return blend(in, reverb, wet);
    }

    enum
    {
        filter,
        damping,
        size,
        mix
    };

private:
    // 0.5 keeps what circulates.
    static d2 gain_at(d2 level) { return clamp(0.5 - (abs(level) - 0.4) * 0.2, 0., 0.5); }

    double blur = 0;
    d2 wet = 1.;
    Tank tank;
};

constinit const DataSheet collection::welkran{
    "Welkran",
    {
        {"Filter", 1, percent},
        {"Damping", 0, percent},
        {"Size", 0.5f, percent},
        {"Mix", 1, percent},
    },
    member<Welkran>,
};
