#pragma once

#include "common/filters/units/classic.h"

namespace filter_units
{

// Two poles with every response; loud resonance damps itself. Coefficients: tan of half the cutoff angle,
// damping at rest.
template <Response response> struct Kestrix12
{
    static constexpr int coefficients = 2, registers = 2;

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

        switch (response) {
        case Response::lowpass:
            return 0.74f * low;
        case Response::highpass:
            return 0.74f * high;
        case Response::bandpass:
            return 0.37f * band;
        case Response::notch:
            return 0.37f * (low + high);
        }
    }
};

// A Sallen-Key low-pass or high-pass whose loop saturates, or doesn't.
// Coefficients: pole coefficient, gains of the two loop states, feedback, loop correction, drive.
template <Response response, bool saturated> struct K35
{
    static constexpr int coefficients = 6, registers = 3;

    template <class State, class V> static V process(State& s, V x)
    {
        glide<0, 1, 2, 3, 4, 5>(s);
        const V pole = s.coeff[0], feedback = s.coeff[3];
        V &first = s.reg[0], &second = s.reg[1], &third = s.reg[2];

        const V step = (x - first) * pole;
        const V low = first + step;
        first = low + step;
        const V loop = second * s.coeff[1] + third * s.coeff[2];
        if (response == Response::lowpass) {
            const V in = saturate((loop + low) * s.coeff[4], s.coeff[5]);
            const V in_step = (in - third) * pole;
            const V output = third + in_step;
            third = output + in_step;
            second += 2.f * pole * (feedback * output - second);
            return output;
        }
        const V in = saturate((loop + (x - low)) * s.coeff[4] * feedback, s.coeff[5]);
        const V in_step = (in - third) * pole;
        const V high = in - (third + in_step);
        third += 2.f * in_step;
        second += 2.f * pole * (high - second);
        return in / feedback;
    }

private:
    template <class V> static V saturate(V x, V drive)
    {
        if constexpr (saturated) return tanh_pade(clamp(x * drive, V(-5.f), V(5.f)));
        return x;
    }
};

}
