#pragma once

#include "common/dsp/lanes.h"

// Shared polynomials in place of library functions: fast everywhere and the same on every system.
// The scalar and the four-lane forms give the same bits. Each states its range and its largest error.

float fast_sin(float x);   // any |x| up to some thousand radians
float fast_cos(float x);
f4 fast_sin(f4 x);
f4 fast_cos(f4 x);
float fast_tanh(float x);
f4 fast_tanh(f4 x);
float fast_exp2(float x);
f4 fast_exp2(f4 x);
float fast_log2(float x);

// x (x^6 + 378 x^4 + 17325 x^2 + 135135) / (28 x^6 + 3150 x^4 + 62370 x^2 + 135135); clamp x to +-5 first.
inline f4 tanh_pade(f4 x)
{
    const f4 x2 = x * x;
    return x * (((x2 + 378.f) * x2 + 17325.f) * x2 + 135135.f) /
           (((28.f * x2 + 3150.f) * x2 + 62370.f) * x2 + 135135.f);
}

// Clamped to +-1.5, then x - 4/27 x^3.
inline f4 soft_clip(f4 x)
{
    const f4 c = clamp(x, -1.5f, 1.5f);
    return c - 0.14814815f * c * c * c;
}
inline float soft_clip(float x) { return soft_clip(f4(x)).first(); }
