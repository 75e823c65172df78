#pragma once

#include "common/filters/units/unit_base.h"

namespace filter_units
{
// A transistor ladder as its differential equations, solved four times a sample by the classical Runge-Kutta
// method. Coefficients: cutoff (radians for each of the four steps), feedback, compensation of the lost bass.
struct VintageLadder1
{
    static constexpr int coefficients = 3, registers = 4;

    template <class State, class V> static V process(State& s, V x)
    {
        // The input is followed by three zeros; these taps take the result back to one sample.
        const V first = step(s, x * (1.f / unit));
        step(s, V(0.f));
        const V third = step(s, V(0.f));
        const V fourth = step(s, V(0.f));
        return 1.5f * unit * (fourth + 0.5731591582298279f * third - 0.06368439644575119f * first);
    }

private:
    // Transistors saturate as 3 (c - c^3 / 3), where c is a third of the voltage, limited to 1. In units of
    // 3 sqrt (3) that is v - v^3.
    static constexpr float unit = 5.1961524f;
    template <class V> static V saturate(V v)
    {
        const V c = clamp(v, V(-0.57735027f), V(0.57735027f));
        return c * (1.f - c * c);
    }

    template <class V> struct Voltages
    {
        V a, b, c, d;

        Voltages operator+(const Voltages& x) const { return {a + x.a, b + x.b, c + x.c, d + x.d}; }
        Voltages operator*(float x) const { return {a * x, b * x, c * x, d * x}; }
    };

    template <class State, class V> static V step(State& s, V x)
    {
        for (int i = 0; i < 3; ++i) s.coeff[i] += 0.25f * s.coeff_delta[i];
        const V cutoff = s.coeff[0], feedback = s.coeff[1], dry = s.coeff[2] * x;

        // How far the voltages move within a part of the step, from the slopes at v.
        const auto move = [&](const Voltages<V>& v, V part) -> Voltages<V> {
            const V in = saturate(x - feedback * (v.d - dry));
            const V a = saturate(v.a), b = saturate(v.b), c = saturate(v.c), d = saturate(v.d);
            return {part * (in - a), part * (a - b), part * (b - c), part * (c - d)};
        };
        const Voltages<V> start = {s.reg[0], s.reg[1], s.reg[2], s.reg[3]};
        const V half = 0.5f * cutoff;
        const Voltages<V> k1 = move(start, half);
        const Voltages<V> k2 = move(start + k1, half);
        const Voltages<V> k3 = move(start + k2, cutoff);
        const Voltages<V> k4 = move(start + k3, half);
        const Voltages<V> end = start + (k1 + k2 + k2 + k3 + k4) * (1.f / 3.f);
        s.reg[0] = end.a, s.reg[1] = end.b, s.reg[2] = end.c, s.reg[3] = end.d;
        return end.d;
    }
};

// A transistor ladder with one tanh a stage, run twice a sample. Voltages are in units of 70, the thermal
// voltage. Coefficients: pole coefficient, feedback, compensation of the lost bass.
struct VintageLadder2
{
    static constexpr int coefficients = 3, registers = 9;

    template <class State, class V> static V process(State& s, V x)
    {
        x *= 1.f / 70.f;
        step(s, x);
        return 70.f * step(s, x);
    }

private:
    template <class V> static V saturate(V v) { return tanh_pade(clamp(v, V(-5.f), V(5.f))); }

    template <class State, class V> static V step(State& s, V x)
    {
        for (int i = 0; i < 3; ++i) s.coeff[i] += 0.5f * s.coeff_delta[i];
        const V speed = s.coeff[0];
        V *stage = s.reg, *saturated = s.reg + 4;
        V &last_before = s.reg[7], &output = s.reg[8];

        V in = saturate(x - (output - s.coeff[2] * x) * s.coeff[1]);
        for (int i = 0; i < 3; ++i) {
            stage[i] += speed * (in - saturated[i]);
            in = saturated[i] = saturate(stage[i]);
        }
        stage[3] += speed * (in - saturate(stage[3]));
        output = 0.5f * (stage[3] + last_before);
        last_before = stage[3];
        return output;
    }
};

// Four stages with feedback; the first one saturates.
// Coefficients: pole coefficient g / (1 + g), feedback, drive of the first stage and its inverse.
template <int slope> struct Kestrix24
{
    template <class State, class V> static V process(State& s, V x)
    {
        glide<0, 1, 2, 3>(s);
        const V pole = s.coeff[0], feedback = s.coeff[1];
        const V pole2 = pole * pole;
        V* state = s.reg;
        const V returned = ((state[0] * pole + state[1]) * pole + state[2]) * pole + state[3];
        const V in = (x - feedback * returned * (1.f - pole)) / (1.f + feedback * pole2 * pole2);

        V low[4];
        low[0] = one_pole(in, pole, state[0]);
        state[0] = tanh_pade(clamp(state[0] * s.coeff[2], V(-5.f), V(5.f))) * s.coeff[3];
        for (int i = 1; i < 4; ++i) low[i] = one_pole(low[i - 1], pole, state[i]);

        const V output = slope == 3 ? low[2] + low[3] : low[slope]; // the steepest mixes its last two stages
        return output * (0.45f * feedback + 1.f) * 0.6f;
    }
};

// Four coupled stages, each loading the one before it.
// Coefficients: pole coefficient, loop gain, tan of half the cutoff angle, g1 to g4, feedback.
template <int slope> struct DiodeLadder
{
    template <class State, class V> static V process(State& s, V x)
    {
        glide<0, 1, 2, 3, 4, 5, 6, 7>(s);
        const V pole = s.coeff[0], loop_gain = s.coeff[1], angle = s.coeff[2];
        const V g1 = s.coeff[3], g2 = s.coeff[4], g3 = s.coeff[5], g4 = s.coeff[6], feedback = s.coeff[7];
        V* state = s.reg;
        V &back4 = s.reg[4], &back3 = s.reg[5], &back2 = s.reg[6]; // what each stage hands to the one before

        // Voltages of the stages as their neighbours see them.
        const V inverse = 1.f / angle;
        const V state1 = state[0] * inverse, state2 = 2.f * state[1] * inverse,
                state3 = 2.f * state[2] * inverse;
        const V before4 = back4, before3 = back3;
        back4 = state[3] * (1.f - pole);
        back3 = (before4 + state3) * g2;
        back2 = (before3 + state2) * g3;
        const V f3 = (back4 + state3) * g2;
        const V f2 = (back3 + state2) * g3;
        const V f1 = (back2 + state1) * g4;
        const V sigma = f2 * g2 * g1 + g3 * g2 * g1 * f1 + f3 * g1 + back4;

        const V in = ((0.3f * feedback + 1.f) * x - sigma * feedback) / (feedback * loop_gain + 1.f);
        const V low1 = one_pole(in * (g4 * g3 + 1.f) + back2 + f1 * g3, pole, state[0]);
        const V low2 = one_pole(0.5f * ((g3 * g2 + 1.f) * low1 + back3 + f2 * g2), pole, state[1]);
        const V low3 = one_pole(0.5f * ((g2 * g1 + 1.f) * low2 + back4 + f3 * g1), pole, state[2]);
        const V low4 = one_pole(0.5f * low3, pole, state[3]);
        return slope == 0 ? 0.125f * low1 : slope == 1 ? 0.3f * low2 : slope == 2 ? 0.6f * low3 : 1.2f * low4;
    }
};
}
