/*
 * Shapes each frame by itself: a sine curve, then two cuts to its size, then the mix with the
 * input. set() prepares the amounts, and step() stores nothing.
 */
#include "common/effects/collection/fading.h"
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// The flaws of an amplifier: a lopsided curve, crests that sag, and a gap where one half of the wave hands
// over to the other.
class Maravelle : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        is_driven = s[drive] > 0;
        intensity = 8. * s[drive] * s[drive] + 0.001;
        per_intensity = 1. / intensity;
        sag = std::pow(s[class_ab], 3) * 0.125;
        gap = std::pow(s[class_b], 7) * 0.125;
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        constexpr double centre = 0.5, sine_of_centre = 0.479425538604203;
        d2 x = in;
        // Adding the sine of 0.5 back keeps silence at zero. At full drive intensity is 8.001, so
        // crests stop near 0.185 above zero and 0.065 below it.
        if (is_driven) x = (sine_clip(x * intensity - centre) + sine_of_centre) * per_intensity;

        d2 size = abs(x);
        // With sag at 0.125, a size of 0.01 would become -0.00375. It has to stop at 0, for
        // with_sign_of takes abs(size) and would make it sound again.
        size = max(size - (sqrt(size) + size) * sag, 0.);
        size = max(size - gap, 0.);
        return blend(in, with_sign_of(size, x), wet);
    }

    enum
    {
        drive,
        class_ab,
        class_b,
        mix
    };

private:
    bool is_driven = false;
    d2 intensity = 0.001, per_intensity = 1000., sag = 0., gap = 0., wet = 1.;
};

constinit const DataSheet collection::maravelle{
    "Maravelle",
    {
        {"Drive", 0, percent},
        {"Class AB", 0, percent},
        {"Class B", 0, percent},
        {"Mix", 1, percent},
    },
    member<Fading<Maravelle>>,
};
