#pragma once

#include "common/filters/units/unit_base.h"

// Biquads with a nonlinear state: loud signals move the cutoff or the resonance. One to four in a row.

namespace filter_units
{
struct Tanh
{
    template <class V> static V apply(V x) { return tanh_pade(clamp(x, V(-5.f), V(5.f))); }
};

struct SoftClip
{
    template <class V> static V apply(V x) { return soft_clip(x); }
};

// Straight in the middle, with one soft knee below and a sharper one above.
struct Halden
{
    template <class V> static V apply(V x)
    {
        const V c = clamp(x, V(-1.7f), V(1.1f));
        const V below = min(c + 0.3f, V(0.f)), above = max(c - 0.9f, V(0.f));
        return c + below * below * (1.f / 2.8f) - above * above * (1.f / 0.4000001f);
    }
};

struct Sine
{
    template <class V> static V apply(V x)
    {
        const V c = clamp(x, V(-3.1415927f), V(3.1415927f));
        const V c2 = c * c;
        return -c * (((479249.f * c2 - 52785430.f) * c2 + 1.6406359e9f) * c2 - 1.151134e10f) /
               (((18361.f * c2 + 3177720.f) * c2 + 2.779207e8f) * c2 + 1.151134e10f);
    }
};

// Coefficients: a1, a2, b0, b1, b2, gain of each stage.
template <int stages, class Shape> struct CutoffWarp
{
    template <class State, class V> static V process(State& s, V x)
    {
        const auto& c = s.coeff;
        for (int stage = 0; stage < stages; ++stage) {
            V &r1 = s.reg[2 * stage], &r2 = s.reg[2 * stage + 1];
            const V output = x * c[2] + r1;
            const V shaped = Shape::apply(output);
            r1 = c[3] * x - c[0] * shaped + r2;
            r2 = c[4] * x - c[1] * shaped;
            x = c[5] * output;
        }
        glide<0, 1, 2, 3, 4, 5>(s);
        return x;
    }
};

// Coefficients: a1, a2, b0, b1, b2.
template <int stages, class Shape> struct ResonanceWarp
{
    template <class State, class V> static V process(State& s, V x)
    {
        const auto& c = s.coeff;
        for (int stage = 0; stage < stages; ++stage) {
            V &r1 = s.reg[2 * stage], &r2 = s.reg[2 * stage + 1];
            const V output = x * c[2] + r1;
            r1 = Shape::apply(c[3] * x - c[0] * output + r2);
            r2 = Shape::apply(c[4] * x - c[1] * output);
            x = output;
        }
        glide<0, 1, 2, 3, 4>(s);
        return x;
    }
};
}
