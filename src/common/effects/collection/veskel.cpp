/*
 * Turns the input into an angle and takes its sine. The angle is held at a last one, so louder
 * input doesn't go round any further.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// Folds a wave with a sine of one to four half turns.
class Veskel : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        last_angle = (s[fracture] * 2.999 + 1) * 2 * half_pi;
        // At a drive of 0.25 the factor is 1. With the lowest fracture an input of 0.5 then gives
        // a quarter turn, the peak, and an input of 1 a half turn, back at 0.
        angle_of_1 = last_angle * (16. * s[drive] * s[drive]);
        level = s[output];
        wet = s[mix];
    }
    d2 step(d2 in)
    {
        const d2 folded = sine(clamp(in * angle_of_1, -last_angle, last_angle));
        return blend(in, folded * level, wet);
    }

    enum
    {
        drive,
        fracture,
        output,
        mix
    };
    static constexpr const char* const fractures[] = {"1x", "2x", "3x", "4x"};

private:
    d2 angle_of_1 = 0., last_angle = 0., level = 1., wet = 1.;
};

constinit const DataSheet collection::veskel{
    "Veskel",
    {
        {"Drive", 0.25f, gain(0, 4, 3.983f)},
        {"Fracture", 0, choice(Veskel::fractures)},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Veskel>,
};
