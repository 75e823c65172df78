#pragma once

#include "common/effects/collection/maths.h"

// Curves that several members bend a wave with, and what they put around them.

namespace collection
{
// sin(steepness * x) / steepness: straight while it is quiet, and folding back beyond its crest.
inline d2 scaled_sine(d2 x, d2 steepness)
{
    return sine(steepness * x) / select(steepness == d2(0.), 1., steepness);
}

// Of 1 it makes 1.
inline d2 root_sine(d2 x)
{
    const d2 root = sqrt(sqrt(abs(x)));
    return sine(root * x * half_pi) / select(root == d2(0.), 1., root);
}

// Up to 1: bends the crest down and makes up for it.
inline d2 cubic_bend(d2 x, double amount)
{
    const d2 bend = x * amount;
    return (x - x * bend * bend) * (1 + amount);
}

// Highpass of two one-pole filters that take turns.
class HighpassInTurns
{
public:
    void set(double coefficient) { share = coefficient < 1 ? coefficient : 1; }
    d2 step(d2 x)
    {
        d2& low = lows.next();
        low += (x - low) * share;
        return x - low;
    }

private:
    d2 share = 0.;
    EvenOdd<d2> lows{d2(0.)};
};
}
