/*
 * Runs four delay lines in step, one per lane. For each sample it reads the delayed sound through
 * 12 sinc taps, then writes the clipped mix of input and feedback, and returns wet plus dry. The
 * read comes first, so the delay must be long enough for its taps to lie behind the write
 * position.
 */
#pragma once

#include "common/dsp/approximations.h"
#include "common/dsp/tables.h"
#include "common/filters/quad_filter.h"
#include "common/filters/units/unit_base.h"

namespace filter_units
{
// A delay with feedback, read between its samples. Coefficients: delay in samples, feedback, dry and wet
// part, and comb_input.
struct Comb
{
    static f4 process(QuadFilterUnitState& s, f4 x)
    {
        const i4 mask = s.line_size - 1;
        glide<0, 1, comb_input>(s);
        // In 256ths of a sample: 100.25 becomes 25664, which splits into 100 whole samples and a
        // fraction of 64, so the window starts 106 behind the write position and uses row 191.
        const i4 delay = to_int_nearest(s.coeff[0] * 256.f);
        const i4 write = i4::load_unaligned(s.position) & mask;
        std::int32_t start[4], row[4], end[4];
        ((write - (delay >> 8) - 6) & mask).store_unaligned(start);
        (i4(255) - (delay & 255)).store_unaligned(row);
        write.store_unaligned(end);
        ((write + 1) & mask).store_unaligned(s.position);

        f4 products[4];
        for (int lane = 0; lane < 4; ++lane) {
            products[lane] = f4::zero();
            // The line pointer of an unused lane is never followed.
            if (!s.active[lane]) continue;
            const float *line = s.delay_line[lane] + start[lane], *taps = sinc_table[row[lane]];
            products[lane] = f4::load_unaligned(line) * f4::load_unaligned(taps) +
                             f4::load_unaligned(line + 4) * f4::load_unaligned(taps + 4) +
                             f4::load_unaligned(line + 8) * f4::load_unaligned(taps + 8);
        }
        const f4 delayed = sums(products[0], products[1], products[2], products[3]);

        alignas(16) float in[4];
        soft_clip(s.coeff[1] * delayed + s.coeff[comb_input] * x).store(in);
        for (int lane = 0; lane < 4; ++lane) {
            if (!s.active[lane]) continue;
            float* line = s.delay_line[lane] + end[lane];
            *line = in[lane];
            // Lets a read run past the end without wrapping: from 2045 in a line of 2048, the last
            // nine taps find samples 0 to 8 here. The buffer needs line_size + 12 floats.
            if (end[lane] < comb_line_tail) line[s.line_size] = in[lane];
        }
        return s.coeff[3] * delayed + s.coeff[2] * x;
    }
};
}
