#include "common/effects/collection/maths.h"

#include <algorithm>
#include <cmath>
#include <numbers>

double collection::Biquad::set_poles(double frequency, double q)
{
    const double k = std::tan(std::numbers::pi * std::min(frequency, 0.49));
    norm = 1 / (1 + k / q + k * k);
    b1 = 2 * (k * k - 1) * norm;
    b2 = (1 - k / q + k * k) * norm;
    return k;
}

double collection::from_decibels(double decibels)
{
    return std::pow(10., decibels / 20);
}
