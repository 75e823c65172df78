#pragma once

#include "common/filters/units/classic.h"

namespace filter_units
{
// Two poles with every response; loud resonance damps itself. Coefficients: tan of half the cutoff angle,
// damping at rest.
template <Response response> struct Kestrix12
{
    template <class State, class V> static V process(State& s, V x)
    {
        glide<0, 1>(s);
        const V g = s.coeff[0];
        V &band_state = s.reg[0], &low_state = s.reg[1];

        const V e = 0.0876f * band_state;
        const V damping = s.coeff[1] + e * (0.05f + e * (0.185f + e * (0.00920833f + e * 0.0103592f)));
        const V loss = 2.f * damping + g;
        const V high = (x - loss * band_state - low_state) / (loss * g + 1.f);
        const V band = g * high + band_state;
        band_state = band + g * high;
        const V low = g * band + low_state;
        low_state = low + g * band;

        if (response == Response::lowpass) return 0.74f * low;
        if (response == Response::highpass) return 0.74f * high;
        if (response == Response::bandpass) return 0.37f * band;
        return 0.37f * (low + high);
    }
};

// A Sallen-Key low-pass or high-pass whose loop saturates, or doesn't.
// Coefficients: pole coefficient g / (1 + g), feedback, drive.
template <Response response, bool saturated> struct K35
{
    template <class State, class V> static V process(State& s, V x)
    {
        glide<0, 1, 2>(s);
        const V pole = s.coeff[0], feedback = s.coeff[1], rest = 1.f - pole;
        V &first = s.reg[0], &second = s.reg[1], &third = s.reg[2];

        // The loop without its delay: what it returns within the sample is solved for.
        const V solution = 1.f / (1.f - feedback * pole * rest);
        const V low = one_pole(x, pole, first);
        if constexpr (response == Response::lowpass) {
            const V loop = (third * feedback * rest - second) * rest;
            const V output = one_pole(saturate((low + loop) * solution, s.coeff[2]), pole, third);
            one_pole(feedback * output, pole, second);
            return output;
        }
        else {
            const V loop = (second - third * pole) * rest;
            const V in = saturate((x - low + loop) * solution * feedback, s.coeff[2]);
            const V high = in - one_pole(in, pole, third);
            one_pole(high, pole, second);
            return in / feedback;
        }
    }

private:
    template <class V> static V saturate(V x, V drive)
    {
        if constexpr (saturated) return tanh_pade(clamp(x * drive, V(-5.f), V(5.f)));
        return x;
    }
};
}
