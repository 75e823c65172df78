#include "common/effects/collection/registry.h"

using namespace collection;

// The louder it gets, the more the wave gives way to one minus its cosine, which is an octave higher. The
// envelope moves in equal steps.
class Ekrandi : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        drive.set(from_decibels(24. * s[input_gain] - 12.));
        level.set(from_decibels(24. * s[output_gain] - 12.));
        rise = (s[release] + 0.5) * 0.006 / s.overall_scale;
        fall = (s[release] + 0.01) * 0.0004 / s.overall_scale;
    }

    d2 step(d2 in)
    {
        const d2 driven = in * drive.next();
        const d2 louder = max(abs(driven), abs(swapped(driven)));
        envelope = min(1., envelope + (rise & (louder > envelope)));
        envelope = max(0., envelope - (fall & (envelope > louder)));

        const d2 x = clamp(driven, -half_pi, half_pi);
        const d2 bend = 1. - sine_of_quarter(half_pi - abs(x));
        const d2 bend_share = golden - abs(envelope - golden); // beyond the golden ratio it falls again
        const d2 bent = blend(bend, last_bend, envelope * (1 - golden)) * bend_share;
        last_bend = bend;
        return (x * (1. - envelope) + select(x > d2(0.), bent, -bent)) * level.next();
    }

    enum
    {
        input_gain,
        release,
        output_gain
    };

private:
    static constexpr double golden = 0.6180339887498949;

    GlidingGain drive, level;
    d2 rise = 0., fall = 0.;
    d2 envelope = 1., last_bend = 0.;
};

constinit const DataSheet collection::ekrandi{
    "Ekrandi",
    {
        {"Input Gain", 0.5f, range(-12, 12, " dB").bipolar()},
        {"Release", 0.5f, percent},
        {"Output Gain", 0.5f, range(-12, 12, " dB").bipolar()},
    },
    member<Ekrandi>,
};
