/*
 * Sends the input through a predelay into a tank of delay lines and adds what comes round in it to
 * the dry sound. set() turns the controls into coefficients. In each frame step() feeds the tank,
 * reads its eight lines at places that eight slow sine waves move, lets two of the ends leak into
 * each other, has the tank turn round and then weakens the ends that stay in it.
 */
#include "common/effects/collection/registry.h"
#include "common/effects/collection/tank.h"

#include <cmath>

using namespace collection;

// A reverb in which every delay sways, on each side at a pace of its own.
class Caldwyr : public TwoStates
{
public:
    Caldwyr()
    {
        // Both start from one phase, so their squares add up to 1. next() only turns the pair and
        // never corrects its length, so a wrong start would stay wrong.
        for (Sway& sway : sways) {
            const d2 phase = rand15_of_both();
            sway.sine = sine(phase);
            sway.cosine = cosine(phase);
        }
    }

    void set(const Settings& s)
    {
        const double scale = s[size] * s[size] * 90. + 10;
        tank.set(scale, (s[filter] * 9000. + 1000) / s.sample_rate, 1.618033988749895, 0.6180339887498949);

        const double lean = (s[flavor] - 0.5) * 2;
        crossing = 0.5 * lean * lean * lean;
        const double crossed = std::abs(crossing);
        // With Flavor at either end crossed is 0.5 and 1/29 of the size is left: at scale 100 the
        // line goes from 2900 frames to about 100, but not to 0.
        predelay.set_size(scale - 56. / 29 * scale * crossed);

        const double loss = 1 - (0.82 - (0.5 * s[damping] + 0.002 * scale));
        // loss goes from 0.2 to 0.88, which keeps gain below 0.5.
        gain = (1 - loss * loss * loss * loss) * (0.5 - 0.031 * crossed);

        constexpr double paces[] = {0.003251, 0.002999, 0.002917, 0.002749,
                                    0.002503, 0.002423, 0.002146, 0.002088}; // radians in a frame
        for (int i = 0; i < 8; ++i) {
            // The 0.06 keeps the waves moving at Speed 0: the first then needs some 32200 frames
            // for a round, against 1820 at full speed.
            const double angle = paces[i] * (s[speed] + 0.06);
            turns[i] = sine(d2(angle, angle + half_pi));
        }
        depth = (s[modulation] * s[modulation] * s[modulation] + 0.027) * 100;
        glide = 1 - (0.955 - 0.007 * scale);
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        predelay.approach_size();
        // Mix scales what goes in, not the reverb, so a tail that is already in the tank dies away
        // at its own pace.
        tank.feed(sine(tank.darken(predelay.delay(0, in)) * wet));

        d2(&ends)[8] = tank.ends;
        for (int i = 0; i < 8; ++i)
            ends[i] = swaying(i, (sways[i].next(turns[i].first(), turns[i].second()) + 1.) * depth);

        const double kept = 1 - std::abs(crossing);
        ends[0] = ends[0] * kept + ends[4] * crossing;
        ends[4] = ends[4] * kept + ends[0] * crossing;

        const d2 reverb = tank.turn_round();
        for (d2& end : ends) end *= gain;
        return in * (1. - wet) + reverb;
    }

    enum
    {
        filter,
        damping,
        speed,
        modulation,
        size,
        flavor,
        mix
    };

private:
    // A sine wave, turned by a fixed angle in each frame.
    struct Sway
    {
        d2 sine, cosine;

        d2 next(double sine_of_turn, double cosine_of_turn)
        {
            const d2 last = sine;
            sine = last * cosine_of_turn + cosine * sine_of_turn;
            cosine = cosine * cosine_of_turn - last * sine_of_turn;
            return sine;
        }
    };

    // Reads a line so many frames too early. From frame to frame it goes only part of the way.
    d2 swaying(int line, d2 early) const
    {
        const int left = int(early.first()), right = int(early.second());
        const auto read = [&](int more) {
            return d2(tank.lines.read(line, left + more).first(),
                      tank.lines.read(line, right + more).second());
        };
        const d2 from = read(0);
        return from + (read(1) - from) * (early - d2(left, right)) * glide;
    }

    static constexpr int predelay_line[] = {29};

    double crossing = 0, gain = 0.5, depth = 0, glide = 0;
    d2 turns[8]; // sine and cosine of the angles
    d2 wet = 1.;

    Sway sways[8];
    DelayLines<predelay_line, 100> predelay;
    Tank tank;
};

constinit const DataSheet collection::caldwyr{
    "Caldwyr",
    {
        {"Filter", 1, percent},
        {"Damping", 0, percent},
        {"Speed", 0, percent},
        {"Modulation", 0, percent},
        {"Size", 0.5f, percent},
        {"Flavor", 0.5f, percent},
        {"Mix", 1, percent},
    },
    member<Caldwyr>,
};
