/*
 * Builds every wave from sine and cosine alone, without branching on their values: comparisons
 * give masks for each lane, which choose between two results or blank one to zero.
 * shape_from_sin_cos() settles the shape at compile time and combines the small helpers for sign,
 * half, quarter and doubled angle.
 */
#pragma once

// Included by sine_shapes.h. The angle runs through four quarters of its cycle: sine and cosine both
// positive, then the cosine negative, then both, then the sine.

namespace sine_shape
{
inline f4 sign(f4 x)
{
    // Zero counts as positive, so the result is never 0.
    return select(x >= 0.f, 1.f, -1.f);
}
inline f4 first_half(f4 s, f4 value)
{
    return (s >= 0.f) & value;
}

// The sine of the double angle, and its cosine.
inline f4 double_sine(f4 s, f4 c)
{
    return s * c * 2.f;
}
inline f4 double_cosine(f4 s)
{
    return 1.f - s * s * 2.f;
}

// 1 - |cosine| with the sign of the sine.
inline f4 turned_cosine(f4 s, f4 c)
{
    // The product is negative where the signs differ. s = 0.6, c = -0.8 gives 1 - 0.8 = 0.2, and s
    // = -0.6, c = -0.8 gives -1 + 0.8 = -0.2.
    return sign(s) + select(s * c < 0.f, c, -c);
}

// 1 to 4 in the four quarters.
inline f4 quarter(f4 s, f4 c)
{
    const f4 sine_down = (s <= 0.f) & f4(1.f), cosine_down = (c <= 0.f) & f4(1.f);
    // The quarters give 1 + 0, 1 + 1, -1 + 4 and 1 + 3. Zero counts as down, so angle 0 gives 4;
    // the result is never 0 and can be divided by.
    return (1.f - cosine_down * sine_down * 2.f) + (3.f * sine_down + cosine_down);
}
}

template <int shape> inline f4 shape_from_sin_cos(f4 s, f4 c)
{
    using namespace sine_shape;
    const f4 zero = f4::zero();
    const f4 s2 = double_sine(s, c), c2 = double_cosine(s);

    if constexpr (shape == 0) return s;
    if constexpr (shape == 1) return turned_cosine(s, c);
    if constexpr (shape == 2) return first_half(s, s);
    if constexpr (shape == 3) return first_half(s, 1.f + select(c <= 0.f, 1.f, -1.f) * c);
    if constexpr (shape == 4) return first_half(s, s2);
    // With the sine and cosine of the doubled angle, a whole cycle of the wave fits into the first
    // half.
    if constexpr (shape == 5) return first_half(s, turned_cosine(s2, c2));
    if constexpr (shape == 6) return first_half(s, abs(s2));
    if constexpr (shape == 7) return abs(first_half(s, turned_cosine(s2, c2)));
    if constexpr (shape == 8) return first_half(s, s) * 2.f - 1.f;
    if constexpr (shape == 9) return (s * c <= 0.f) & s;
    if constexpr (shape == 10) return (s * c >= 0.f) & s;
    if constexpr (shape == 11) return shape_from_sin_cos<3>(s, c) * 2.f - 1.f;
    if constexpr (shape == 12) return sign(c) * s2;
    if constexpr (shape == 13) return (s2 >= 0.f) & (select(s <= 0.f, -1.f, 1.f) * s2);
    if constexpr (shape == 14) return first_half(s, abs(c2));
    if constexpr (shape == 15) return (c >= 0.f) & (sign(s) - s);
    if constexpr (shape == 16) return (c >= 0.f) & select(s >= 0.f, 1.f - s, c - 1.f);
    if constexpr (shape == 17) return sign(s) - s;
    if constexpr (shape == 18) return select(c <= 0.f, c, sign(s) * s2);
    // The product in the second quarter is minus the sine of four times the angle.
    if constexpr (shape == 19) return select(s >= 0.f, select(c >= 0.f, s2, -(c2 * s2 * 2.f)), s);
    if constexpr (shape == 20) return select(s * c >= 0.f, s, sign(s));
    if constexpr (shape == 21) return select(s * c >= 0.f, sign(s), s);
    if constexpr (shape == 22) return (c >= 0.f) & s;
    if constexpr (shape == 23) return (c <= 0.f) & s;
    if constexpr (shape == 24) return select(s >= 0.f, 1.f - s, s);
    if constexpr (shape == 25) return first_half(s, s2 / quarter(s, c));
    if constexpr (shape == 26) return select((s <= 0.f) & (c <= 0.f), zero, s);
    // The peaks shrink from quarter to quarter: 1, -1/2, 1/3, -1/4.
    if constexpr (shape == 27) return s2 / quarter(s, c);
    return zero;
}
