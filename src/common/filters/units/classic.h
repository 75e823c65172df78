#pragma once

#include "common/filters/units/unit_base.h"

namespace filter_units
{
// "Clean": a state-variable filter that takes two steps a sample.
// Coefficients: frequency, damping, limiter amount, output gain.
template <Response response, int sections> struct StateVariable
{
    template <class State, class V> static V process(State& s, V x)
    {
        V& limit = s.reg[0];
        glide<0, 1, 2, 3>(s);
        const V frequency = s.coeff[0], both = s.coeff[0] + s.coeff[1];
        V middle;
        for (int section = 0; section < sections; ++section) {
            V &band = s.reg[1 + 2 * section], &low = s.reg[2 + 2 * section];
            V high;
            step(x, frequency, both, low, band, high);
            middle = band;
            step(x, frequency, both, low, band, high);
            x = response == Response::lowpass ? low : response == Response::highpass ? high : band;
            band *= limit;
            low *= limit;
        }
        limit = limiter(middle, s.coeff[2]);
        return x * s.coeff[3];
    }

private:
    // low += frequency * band, high = x - low - damping * band, band += frequency * high, in an order that
    // keeps the way from band to band short.
    template <class V> static void step(V x, V frequency, V both, V& low, V& band, V& high)
    {
        high = (x - low) - both * band;
        low += frequency * band;
        band += frequency * high;
    }
};

// "Driven": a biquad as a rotating pair of states, which distorts gently when it is loud.
// Coefficients: real and imaginary part of the rotation, input gain, -, output gains of the two states and of
// the input, limiter amount.
template <int sections> struct CoupledForm
{
    template <class State, class V> static V process(State& s, V x)
    {
        V& limit = s.reg[0];
        glide<0, 1, 2, 4, 5, 6, 7>(s);
        const auto& c = s.coeff;
        for (int section = 0; section < sections; ++section) {
            V &a = s.reg[1 + 2 * section], &b = s.reg[2 + 2 * section];
            const V output = x * c[6] + a * c[4] + b * c[5];
            const V rotated = a * c[0] - b * c[1] + x * c[2];
            b = (b * c[0] + a * c[1]) * limit;
            a = rotated * limit;
            x = output;
        }
        limit = limiter(x, c[7]);
        return x;
    }
};

// "Smooth", notches and the allpass: a biquad as a normalised lattice, which stays calm while it is
// modulated. Coefficients: two reflections, their complements, three output taps, limiter amount.
template <int sections> struct Lattice
{
    template <class State, class V> static V process(State& s, V x)
    {
        V& limit = s.reg[0];
        glide<0, 1, 2, 3, 4, 5, 6, 7>(s);
        const auto& c = s.coeff;
        for (int section = 0; section < sections; ++section) {
            V &a = s.reg[1 + 2 * section], &b = s.reg[2 + 2 * section];
            const V inner = x * c[3] - b * c[1];
            const V forward = inner * c[2] - a * c[0];
            const V backward = inner * c[0] + a * c[2];
            x = (x * c[1] + b * c[3]) * c[6] + backward * c[5] + forward * c[4];
            a = forward * limit;
            b = backward * limit;
        }
        limit = limiter(x, c[7]);
        return x;
    }
};

// Four poles in a row with feedback from the last; any of them is the output.
// Coefficients: input gain, pole coefficient, feedback.
template <int pole> struct LegacyLadder
{
    template <class State, class V> static V process(State& s, V x)
    {
        glide<0, 1, 2>(s);
        const V speed = s.coeff[1];
        V *poles = s.reg, &last_before = s.reg[4];
        const V wanted = x * s.coeff[0] - (poles[3] + last_before) * s.coeff[2];
        const V first = clamp((wanted - poles[0]) * speed + poles[0], V(-12.f), V(12.f));
        last_before = poles[3];
        poles[0] = first - first * first * first * (1.f / 3456.f);
        poles[1] += (poles[0] - poles[1]) * speed;
        poles[2] += (poles[1] - poles[2]) * speed;
        poles[3] += (poles[2] - poles[3]) * speed;
        return poles[pole];
    }
};

// Takes a new value whenever its clock passes zero. Coefficients: clock step, feedback of the held value.
struct SampleAndHold
{
    template <class State, class V> static V process(State& s, V x)
    {
        V &clock = s.reg[0], &held = s.reg[1];
        glide<0, 1>(s);
        clock += s.coeff[0];
        const auto due = clock > V(0.f);
        held = select(due, soft_clip(x - held * s.coeff[1]), held);
        clock = select(due, clock - 1.f, clock);
        return held;
    }
};
}
