#pragma once

#include "common/dsp/lanes.h"

// Between two channels and frames of left and right in turn. Counts are multiples of four.

inline void interleave(const float* left, const float* right, float* frames, int count)
{
    for (int i = 0; i < count; i += 4) {
        const f4 l = f4::load(left + i), r = f4::load(right + i);
        alternate_low(l, r).store_unaligned(frames + 2 * i);
        alternate_high(l, r).store_unaligned(frames + 2 * i + 4);
    }
}

inline void deinterleave(const float* frames, float* left, float* right, int count)
{
    for (int i = 0; i < count; i += 4) {
        const f4 a = f4::load_unaligned(frames + 2 * i), b = f4::load_unaligned(frames + 2 * i + 4);
        even_lanes(a, b).store(left + i);
        odd_lanes(a, b).store(right + i);
    }
}
