#pragma once

#include "common/dsp/phase.h"

// The waves of the modern oscillator, four samples at a time. Each is the ideal wave seen through a
// triangular window that reaches one sample to both sides: that keeps aliases down, and it differs from the
// ideal wave only next to its corners, by a small polynomial of the distance to them.
//
// Phases are signed, 2^32 a cycle; inverse is 1 / the cycles for each sample, at most half a cycle.
namespace modern_wave
{
// How near a corner is: 1 on it, 0 from one sample away.
inline f4 nearness(f4 distance, f4 inverse)
{
    return max(1.f - distance * inverse, 0.f);
}

inline f4 with_sign_of(f4 x, f4 magnitude)
{
    return magnitude ^ (x & f4(-0.f));
}

// From -1 to 1 over the cycle.
inline f4 sawtooth(i4 phase, f4 inverse)
{
    const f4 x = to_cycles(phase), near = nearness(abs(x), inverse);
    return x * 2.f - with_sign_of(x, 1.f - near * near);
}

// 1 in the first half, -1 in the second.
inline f4 square(i4 phase, f4 inverse)
{
    return sawtooth(phase + i4(std::int32_t(0x80000000u)), inverse) - sawtooth(phase, inverse);
}

// 0, 1, 0, -1 at the quarters.
inline f4 triangle(i4 phase, f4 inverse)
{
    const f4 from_top = abs(to_cycles(phase - i4(0x40000000)));
    const f4 top = nearness(from_top, inverse), bottom = nearness(0.5f - from_top, inverse);
    const f4 corners = top * top * top - bottom * bottom * bottom;
    return 1.f - 4.f * from_top - corners * (4.f / 3.f) / inverse;
}

// Two parabolas, one upside down.
inline f4 parabolic_sine(i4 phase, f4 inverse)
{
    const f4 x = to_cycles(phase), distance = abs(x);
    const f4 start = nearness(distance, inverse), middle = nearness(0.5f - distance, inverse);
    const f4 start2 = start * start, middle2 = middle * middle;
    const f4 flattening = (1.f - start2 * start2 - middle2 * middle2) * (8.f / 3.f) / (inverse * inverse);
    return with_sign_of(x, 8.f * distance * (1.f - 2.f * distance) - flattening);
}
}
