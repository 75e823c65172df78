#pragma once

#include "common/dsp/block_ops.h"
#include "common/dsp/block_size.h"
#include "common/dsp/lanes.h"
#include "common/dsp/tables.h"

#include <cstdint>

// "Digital" has no step at zero and would make an offset of silence: leave such blocks out.
inline bool is_silent(const float* block)
{
    return get_absmax_block(block, BLOCK_QUADS) < 1e-5f;
}

// lookup_waveshape for several samples at once, with the same results.
class TableShaper
{
public:
    explicit TableShaper(int type) : table(waveshapers[type]) {}

    f4 operator()(f4 x) const
    {
        const Place p(x);
        return p.between(
            f4(table[p.entry[0]], table[p.entry[1]], table[p.entry[2]], table[p.entry[3]]),
            f4(table[p.entry[0] + 1], table[p.entry[1] + 1], table[p.entry[2] + 1], table[p.entry[3] + 1]));
    }

    f4 first_two(f4 x) const // a left and a right sample
    {
        const Place p(x);
        return p.between(f4(table[p.entry[0]], table[p.entry[1]], 0.f, 0.f),
                         f4(table[p.entry[0] + 1], table[p.entry[1] + 1], 0.f, 0.f));
    }

private:
    struct Place
    {
        f4 place, fraction;
        std::int32_t entry[4];

        explicit Place(f4 x) : place(x * 32.f + 512.f)
        {
            const f4 within = clamp(place, 1.f, 1021.999f);
            const i4 below = to_int_truncated(within);
            fraction = within - to_float(below);
            below.store_unaligned(entry);
        }
        f4 between(f4 here, f4 next) const
        {
            const f4 y = (1.f - fraction) * here + fraction * next;
            return select(place < 1.f, -1.f, select(place < 1022.f, y, 1.f));
        }
    };

    const float* table;
};
