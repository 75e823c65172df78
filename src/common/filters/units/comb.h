#pragma once

#include "common/dsp/approximations.h"
#include "common/dsp/tables.h"
#include "common/filters/quad_filter.h"
#include "common/filters/units/unit_base.h"

namespace filter_units
{
// A delay with feedback, read between its samples. Coefficients: delay in samples, feedback, dry and wet
// part.
template <int length> struct Comb
{
    static constexpr int coefficients = 4, registers = 0;

    static f4 process(QuadFilterUnitState& s, f4 x)
    {
        constexpr int mask = length - 1;
        glide<0, 1>(s);
        std::int32_t delay[4];
        to_int_nearest(s.coeff[0] * 256.f).store_unaligned(delay);

        f4 products[4];
        for (int lane = 0; lane < 4; ++lane) {
            products[lane] = f4::zero();
            if (!s.active[lane]) continue;
            const float* line = s.delay_line[lane] + ((s.position[lane] - (delay[lane] >> 8) - 6) & mask);
            const float* taps = sinc_table[255 - (delay[lane] & 255)];
            for (int j = 0; j < 12; j += 4)
                products[lane] += f4::load_unaligned(line + j) * f4::load_unaligned(taps + j);
        }
        const f4 delayed = sums(products[0], products[1], products[2], products[3]);

        alignas(16) float in[4];
        soft_clip(s.coeff[1] * delayed + x).store(in);
        for (int lane = 0; lane < 4; ++lane) {
            if (!s.active[lane]) continue;
            float* line = s.delay_line[lane];
            const int position = s.position[lane] & mask;
            line[position] = in[lane];
            if (position < comb_line_tail) line[position + length] = in[lane];
            s.position[lane] = (position + 1) & mask;
        }
        return s.coeff[3] * delayed + s.coeff[2] * x;
    }
};
}
