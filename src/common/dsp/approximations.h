#pragma once

#include "common/dsp/lanes.h"

// Shared polynomials in place of library functions: fast everywhere and the same on every system.
// The scalar and the four-lane forms give the same bits.
//
//                      for                       largest error
// fast_sin, fast_cos   |x| up to 8000 radians    1.2e-7 (4e-7 at the far end)
// ..._2pi              |phase| up to 2^19        1.6e-7
// fast_exp2            -126 to 127, limited      1.5e-7 of the result
// fast_exp             -87 to 88, limited        2e-7 of the result
// fast_log2            above 0                   2e-7 of the result
// fast_tanh            everything                3e-7 of the result

namespace polynomial
{
// Sine of |r| up to pi/2, and of 2 pi r for |r| up to 1/4. The terms go in pairs, not one after the other:
// feedback waits for each result.
inline f4 sine(f4 r)
{
    const f4 r2 = r * r;
    return r +
           r * r2 *
               ((-0.1666665955f + r2 * 0.00833306625f) + r2 * r2 * (-0.000198096030f + r2 * 2.60578080e-6f));
}
inline f4 sine_2pi(f4 r)
{
    const f4 r2 = r * r, x = r * 6.28318531f;
    return x + x * r2 * ((-6.57973346f + r2 * 12.9874625f) + r2 * r2 * (-12.1886325f + r2 * 6.32960818f));
}

// Sine and cosine of |r| up to pi/4.
inline f4 small_sine(f4 r)
{
    const f4 r2 = r * r;
    return r + r * r2 * (-0.1666665461f + r2 * (0.00833216076f + r2 * -0.000195152832f));
}
inline f4 small_cosine(f4 r)
{
    const f4 r2 = r * r;
    return 1.f - r2 * (0.5f - r2 * (0.041666645683f + r2 * (-0.00138873163f + r2 * 2.44331572e-5f)));
}

// 2^r - 1 for |r| up to 1/2.
inline f4 exp2_minus_1(f4 r)
{
    return r * (0.693147215f +
                r * (0.240226528f +
                     r * (0.0555031055f + r * (0.00961769298f + r * (0.00134066438f + r * 0.00015594677f)))));
}

// clang-format off
inline f4 flip_sign_of_odd(f4 x, i4 half_turns) { return x ^ from_bits(half_turns << 31); }
inline f4 power_of_two(i4 exponent) { return from_bits((exponent + 127) << 23); }
// clang-format on

// x - n pi, with pi in parts of which the first two times n are exact.
inline f4 without_half_turns(f4 x, f4 n)
{
    return ((x - n * 3.140625f) - n * 0.0009670257568359375f) - n * 6.27832957e-7f;
}

// From quarter turns and the rest within them to the sine and cosine of the whole.
inline void turn_quarters(i4 quarters, f4 rest, f4& sine_out, f4& cosine_out)
{
    const f4 s = small_sine(rest), c = small_cosine(rest);
    const f4 odd = from_bits((quarters << 31) >> 31);
    sine_out = select(odd, c, s) ^ from_bits((quarters >> 1) << 31);
    cosine_out = select(odd, s, c) ^ from_bits(((quarters + 1) >> 1) << 31);
}
}

inline f4 fast_sin(f4 x)
{
    const i4 n = to_int_nearest(x * 0.318309886f);
    return polynomial::flip_sign_of_odd(polynomial::sine(polynomial::without_half_turns(x, to_float(n))), n);
}

inline f4 fast_cos(f4 x)
{
    const i4 n = to_int_nearest(x * 0.318309886f - 0.5f);
    const f4 rest = polynomial::without_half_turns(x, to_float(n) + 0.5f);
    return polynomial::flip_sign_of_odd(polynomial::sine(rest), n + 1);
}

// Both at once, for little more than one.
inline void fast_sin_cos(f4 x, f4& sine, f4& cosine)
{
    const i4 n = to_int_nearest(x * 0.636619772f);
    polynomial::turn_quarters(n, polynomial::without_half_turns(x, to_float(n) * 0.5f), sine, cosine);
}

// Of 2 pi x: the cheapest way for an oscillator that counts its phase in cycles. Adding a large number whose
// last bit stands for a half (or a quarter) leaves the count of them in its bits.
inline f4 fast_sin_2pi(f4 phase)
{
    const f4 halves = phase + 6291456.f;
    const f4 rest = phase - (halves - 6291456.f);
    return polynomial::flip_sign_of_odd(polynomial::sine_2pi(rest), bits_of(halves));
}

inline f4 fast_cos_2pi(f4 phase)
{
    const f4 halves = (phase + 0.25f) + 6291456.f;
    const f4 rest = phase - (halves - 6291456.f - 0.25f);
    return polynomial::flip_sign_of_odd(polynomial::sine_2pi(rest), bits_of(halves));
}

inline void fast_sin_cos_2pi(f4 phase, f4& sine, f4& cosine)
{
    const f4 quarters = phase + 3145728.f;
    const f4 rest = phase - (quarters - 3145728.f);
    polynomial::turn_quarters(bits_of(quarters), rest * 6.28318531f, sine, cosine);
}

inline f4 fast_exp2(f4 x)
{
    const f4 limited = clamp(x, -126.f, 127.f);
    const i4 n = to_int_nearest(limited);
    const f4 scale = polynomial::power_of_two(n);
    return scale + scale * polynomial::exp2_minus_1(limited - to_float(n));
}

inline f4 fast_exp(f4 x)
{
    const f4 limited = clamp(x, -87.f, 88.f);
    const i4 n = to_int_nearest(limited * 1.44269504f);
    // ln 2 in two parts, of which the first times n is exact.
    const f4 rest = (limited - to_float(n) * 0.693359375f) + to_float(n) * 0.000212194440f;
    const f4 scale = polynomial::power_of_two(n);
    return scale + scale * polynomial::exp2_minus_1(rest * 1.44269504f);
}

inline f4 fast_log2(f4 x)
{
    const i4 bits = bits_of(max(x, 1.17549435e-38f));
    const i4 exponent = (bits - 0x3f3504f3) >> 23; // leaves a mantissa from sqrt (1/2) to sqrt (2)
    const f4 mantissa = from_bits(bits - (exponent << 23));
    const f4 s = (mantissa - 1.f) / (mantissa + 1.f);
    const f4 s2 = s * s;
    return to_float(exponent) +
           s * (2.88539008f + s2 * (0.961798848f + s2 * (0.576714384f + s2 * 0.431735884f)));
}

// By way of e^(2x) - 1, so that small values keep all their digits.
inline f4 fast_tanh(f4 x)
{
    const f4 twice = min(abs(x), 10.f) * 2.88539008f;
    const i4 n = to_int_nearest(twice);
    const f4 scale = polynomial::power_of_two(n);
    const f4 e = (scale - 1.f) + scale * polynomial::exp2_minus_1(twice - to_float(n));
    return (e / (e + 2.f)) | (x & f4(-0.f));
}

// clang-format off
inline float fast_sin(float x) { return fast_sin(f4(x)).first(); }
inline float fast_cos(float x) { return fast_cos(f4(x)).first(); }
inline float fast_sin_2pi(float phase) { return fast_sin_2pi(f4(phase)).first(); }
inline float fast_cos_2pi(float phase) { return fast_cos_2pi(f4(phase)).first(); }
inline float fast_exp2(float x) { return fast_exp2(f4(x)).first(); }
inline float fast_exp(float x) { return fast_exp(f4(x)).first(); }
inline float fast_log2(float x) { return fast_log2(f4(x)).first(); }
inline float fast_tanh(float x) { return fast_tanh(f4(x)).first(); }
// clang-format on

// x (x^6 + 378 x^4 + 17325 x^2 + 135135) / (28 x^6 + 3150 x^4 + 62370 x^2 + 135135); clamp x to +-5 first.
inline f4 tanh_pade(f4 x)
{
    const f4 x2 = x * x, x4 = x2 * x2; // in pairs, for filters wait for the result
    return x * ((x2 + 378.f) * x4 + (17325.f * x2 + 135135.f)) /
           ((28.f * x2 + 3150.f) * x4 + (62370.f * x2 + 135135.f));
}

// e^x as (x^4 + 20 x^3 + 180 x^2 + 840 x + 1680) over the same with odd terms subtracted; for -6 to 4.
inline f4 exp_pade(f4 x)
{
    const f4 x2 = x * x;
    const f4 even = (x2 + 180.f) * x2 + 1680.f, odd = x * (20.f * x2 + 840.f);
    return (even + odd) / (even - odd);
}

// Clamped to +-1.5, then x - 4/27 x^3.
inline f4 soft_clip(f4 x)
{
    const f4 c = clamp(x, -1.5f, 1.5f);
    return c - 0.14814815f * c * c * c;
}
inline float soft_clip(float x)
{
    return soft_clip(f4(x)).first();
}
