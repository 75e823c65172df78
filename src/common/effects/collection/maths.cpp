#include "common/effects/collection/maths.h"

#include <algorithm>
#include <cmath>
#include <numbers>

void collection::Biquad::set_poles(double frequency, double q)
{
    slope = std::tan(std::numbers::pi * std::min(frequency, 0.49));
    norm = 1 / (1 + slope / q + slope * slope);
    b1 = 2 * (slope * slope - 1) * norm;
    b2 = (1 - slope / q + slope * slope) * norm;
}

// What it has stored would swell as the frequency falls. Two integrators that make the same filter hold it as
// loud as it came: it goes on from what they would have.
void collection::Biquad::set_lowpass(double frequency, double q)
{
    const Biquad old = *this;
    set_poles(frequency, q);
    a0 = a2 = slope * slope * norm;
    a1 = 2 * a0;
    if (old.norm == 0 || (old.slope == slope && old.norm == norm)) return;

    const d2 low = (s1 - s2) / (2 * old.norm);
    const d2 band = (s1 - low * (1 - old.a0)) / (old.slope * old.norm);
    s1 = band * (slope * norm) + low * (1 - a0);
    s2 = s1 - low * (2 * norm);
}

double collection::from_decibels(double decibels)
{
    return std::pow(10., decibels / 20);
}
