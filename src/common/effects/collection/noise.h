#pragma once

#include "common/base/random.h"
#include "common/dsp/lanes.h"

#include <cstdint>

// What a member of the collection puts in place of silence, so that its filters never run on denormal
// numbers, and what it adds to its output. A member inherits one of each, or one of the states that do both:
//
//                  at the input                        at the output
// ReplacingFill    a trace of noise for silence
// AddingFill       the same, on every sample
// NoFill           nothing
// RandDither                                           shaped, from the common random source
// SignedDither                                         from its own state, around 0
// NoDither                                             nothing
// OneState         its state for silence               from the same state, both channels in turn
// TwoStates        the same, a state for each channel

namespace collection
{
// Sets how loud dither is: 2^(e + 62), where 2^e lies just above the sample as a float.
inline d2 dither_scale(d2 y)
{
    const d2 sample = to_double(to_float(y));
    const __m128i exponent = _mm_castpd_si128(_mm_and_pd(sample.v, _mm_set1_pd(__builtin_inf())));
    const d2 scale = _mm_castsi128_pd(_mm_add_epi64(exponent, _mm_set1_epi64x(63LL << 52)));
    return select(sample == d2(0.), 0x1p62, scale);
}

inline std::uint32_t xorshift32_step(std::uint32_t& state)
{
    state ^= state << 13;
    state ^= state >> 17;
    return state ^= state << 5;
}

// What a division of the square leaves, in 32 bits. A few of them in a row make a counter look random.
inline std::int32_t rest_of_square(std::int32_t t, std::int32_t divisor)
{
    return std::int32_t(std::uint32_t(t) * std::uint32_t(t)) % divisor;
}

// A trace of noise, up to 1.6e-15.
inline double next_residue(std::int32_t& counter)
{
    counter = counter % 1700021 + 1;
    std::int32_t t = rest_of_square(counter, 170003);
    t = rest_of_square(t, 17011);
    t = rest_of_square(t, 1709);
    t = rest_of_square(t, 173);
    t = rest_of_square(t, 17);
    return t * 1e-8 * 1e-8;
}

// 0 to 32767 for each channel.
inline d2 rand15_of_both()
{
    const int left = rand15();
    return {double(left), double(rand15())};
}

inline d2 below(d2 x, double limit)
{
    return abs(x) < d2(limit);
}

class ReplacingFill
{
public:
    d2 fill(d2 x)
    {
        const int silent = _mm_movemask_pd(below(x, 1.2e-38).v);
        if (silent == 0) return x;
        return {silent & 1 ? next_residue(left) : x.first(), silent & 2 ? next_residue(right) : x.second()};
    }

private:
    std::int32_t left = 0, right = 0;
};

class AddingFill
{
public:
    d2 fill(d2 x)
    {
        const double l = next_residue(left);
        const d2 residue(l, next_residue(right));
        const d2 sum = x + residue;
        return select(below(sum, 1.2e-38), sum - residue, sum);
    }

private:
    std::int32_t left = 0, right = 850010;
};

struct NoFill
{
    d2 fill(d2 x) { return x; }
};

class RandDither
{
public:
    d2 dither(d2 y)
    {
        const d2 now = rand15_of_both() * (1. / 2.5352238292040035e30) * dither_scale(y);
        const d2 shaped = y + now - previous;
        previous = now;
        return shaped;
    }

private:
    d2 previous = 0.;
};

struct SignedDither
{
    std::uint32_t state = 17;

    d2 dither(d2 y)
    {
        const auto left = std::int32_t(xorshift32_step(state)), right = std::int32_t(xorshift32_step(state));
        return y + dither_scale(y) * (d2(left, right) * 5.960464655174751e-36);
    }
};

struct NoDither
{
    d2 dither(d2 y) { return y; }
};

struct OneState
{
    std::uint32_t state = 17;

    d2 fill(d2 x) { return select(below(x, 1.18e-37), double(state) * 1.18e-37, x); }
    d2 dither(d2 y)
    {
        const std::uint32_t left = xorshift32_step(state), right = xorshift32_step(state);
        return y + dither_scale(y) * ((d2(left, right) - 2147483647.) * 5.5e-36);
    }
};

struct TwoStates
{
    std::uint32_t left_state = seed(), right_state = seed();

    d2 fill(d2 x) { return select(below(x, 1.18e-37), d2(left_state, right_state) * 1.18e-37, x); }
    d2 dither(d2 y)
    {
        const d2 states(xorshift32_step(left_state), xorshift32_step(right_state));
        return y + dither_scale(y) * ((states - 2147483647.) * 5.5e-36);
    }

private:
    static std::uint32_t seed()
    {
        std::uint32_t state = 0;
        while (state < 16386) state = 0u - std::uint32_t(rand15());
        return state;
    }
};
}
