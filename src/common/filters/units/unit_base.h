#pragma once

// What all filter units share. A unit is a struct with one function,
//
//     V process(State& s, V x)
//
// that takes one sample of each voice through the filter. State holds coeff, coeff_delta and reg, arrays of
// V; V is f4, four voices. Registers start at zero.

namespace filter_units
{
enum class Response
{
    lowpass,
    highpass,
    bandpass,
    notch,
    allpass
};

// Moves these coefficients one sample along their glide.
template <int... index, class State> inline void glide(State& s)
{
    ((s.coeff[index] += s.coeff_delta[index]), ...);
}

// Holds a resonance that runs away: the next sample's state is scaled by this.
template <class V> inline V limiter(V level, V amount)
{
    return max(1.f - level * level * amount, V(0.1f));
}

// A one-pole stage with its feedback solved within the sample. Returns the low-pass, moves the state.
template <class V> inline V one_pole(V x, V pole, V& state)
{
    const V step = (x - state) * pole;
    const V low = state + step;
    state = low + step;
    return low;
}
}
