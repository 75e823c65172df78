#pragma once

#include "common/dsp/approximations.h"

// What the granular effect and the macro engines have in common. Their random source is SharedRandom in
// common/base/random.h, their filters are in filters.h.

// 1 at 0 semitones, doubling every 12.
inline float semitones_to_ratio(float semitones)
{
    return fast_exp2(semitones / 12.f);
}

// The line between the two entries around a place, which lies before the last one.
inline float look_up(const float* table, float place)
{
    const int whole = int(place);
    return table[whole] + (place - float(whole)) * (table[whole + 1] - table[whole]);
}

// Curve through s1 (t = 0) and s2 (t = 1) that also follows their neighbours. For f4 and float.
template <class T> T hermite4(T s0, T s1, T s2, T s3, T t)
{
    const T slope = (s2 - s0) * 0.5f, step = s1 - s2, w = slope + step;
    const T a = w + step + (s3 - s1) * 0.5f, b = w + a;
    return ((a * t - b) * t + slope) * t + s1;
}

// Close to tanh up to 3, where it reaches 1. Beyond that it rises on, slowly: limit it where that matters.
template <class T> T soft_limit(T x)
{
    const T x2 = x * x;
    return x * (27.f + x2) / (27.f + 9.f * x2);
}
