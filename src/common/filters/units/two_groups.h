#pragma once

#include "common/dsp/approximations.h"
#include "common/filters/quad_filter.h"

namespace filter_units
{
// Two groups of voices in one unit, instruction by instruction. The processor looks only some hundred
// instructions ahead: where one sample takes more than that, this is the way to fill the time that a group
// waits for itself.
struct TwoGroups
{
    f4 a, b;

    TwoGroups() = default;
    TwoGroups(f4 a, f4 b) : a(a), b(b) {}
    TwoGroups(float x) : a(x), b(x) {}

    TwoGroups& operator+=(TwoGroups x) { return *this = {a + x.a, b + x.b}; }
    TwoGroups& operator*=(TwoGroups x) { return *this = {a * x.a, b * x.b}; }
    friend TwoGroups operator+(TwoGroups x, TwoGroups y) { return {x.a + y.a, x.b + y.b}; }
    friend TwoGroups operator-(TwoGroups x, TwoGroups y) { return {x.a - y.a, x.b - y.b}; }
    friend TwoGroups operator*(TwoGroups x, TwoGroups y) { return {x.a * y.a, x.b * y.b}; }
    friend TwoGroups tanh_pade(TwoGroups x) { return {::tanh_pade(x.a), ::tanh_pade(x.b)}; }
    friend TwoGroups clamp(TwoGroups x, TwoGroups low, TwoGroups high)
    {
        return {::clamp(x.a, low.a, high.a), ::clamp(x.b, low.b, high.b)};
    }
};

// The unit tells how many coefficients and registers it uses.
template <class Unit>
inline void process_two(QuadFilterUnitState& a, QuadFilterUnitState& b, f4& x_a, f4& x_b)
{
    struct
    {
        TwoGroups coeff[Unit::coefficients], coeff_delta[Unit::coefficients], reg[Unit::registers];
    } both;
    for (int i = 0; i < Unit::coefficients; ++i) {
        both.coeff[i] = {a.coeff[i], b.coeff[i]};
        both.coeff_delta[i] = {a.coeff_delta[i], b.coeff_delta[i]};
    }
    for (int i = 0; i < Unit::registers; ++i) both.reg[i] = {a.reg[i], b.reg[i]};

    const TwoGroups out = Unit::process(both, TwoGroups(x_a, x_b));

    for (int i = 0; i < Unit::coefficients; ++i) a.coeff[i] = both.coeff[i].a, b.coeff[i] = both.coeff[i].b;
    for (int i = 0; i < Unit::registers; ++i) a.reg[i] = both.reg[i].a, b.reg[i] = both.reg[i].b;
    x_a = out.a;
    x_b = out.b;
}
}
