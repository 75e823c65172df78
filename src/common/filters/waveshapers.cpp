/*
 * Shapes a signal four lanes at a time with a function picked by type number. by_type pairs each
 * shape with a loop built around it, so both lookups at the end agree on a type, and both give
 * null for type 0 and for numbers outside the table.
 */
#include "common/dsp/tables.h"
#include "common/filters/group_loops.h"

#include <algorithm>
#include <iterator>

namespace
{
f4 soft(f4 input, f4 drive)
{
    // Past 3 the fraction below would climb above 1 again.
    const f4 v = clamp(input * drive, -3.f, 3.f); // reaches +-1 there
    const f4 v2 = v * v;
    return v * (v2 + 27.f) / (9.f * v2 + 27.f);
}

f4 hard(f4 input, f4 drive)
{
    return clamp(input * drive, -1.f, 1.f);
}

template <int row, int steps> f4 from_table(f4 input, f4 drive)
{
    // Zero input lands on entry 512. The limit keeps the conversion to int in range.
    const f4 place = clamp(input * drive * float(steps), -1e9f, 1e9f) + 512.f;
    const i4 nearest = to_int_nearest(place);
    const f4 fraction = place - to_float(nearest); // -0.5 to 0.5
    std::int32_t index[4];
    nearest.store_unaligned(index);

    alignas(16) float here[4], next[4];
    for (int lane = 0; lane < 4; ++lane) {
        // Stops at 1022 because the entry after it is read too.
        const float* entry = waveshapers[row] + std::clamp(index[lane], 0, 1022);
        here[lane] = entry[0];
        next[lane] = entry[1];
    }
    return (1.f - fraction) * f4::load(here) + fraction * f4::load(next);
}

// Steps of a sixteenth of the drive, never at zero.
f4 digital(f4 input, f4 drive)
{
    const f4 steps = clamp(16.f * input / drive, -1e9f, 1e9f);
    // With drive 1, input 0.1 is 1.6 steps, rounds to 2 and gives 1.5 / 16 = 0.09375.
    return (to_float(to_int_nearest(steps + 0.5f)) - 0.5f) * 0.0625f * drive;
}

template <WaveshaperFunction shape> void all_groups(const f4* drive, f4* signal, int count)
{
    for (int g = 0; g < count; ++g) signal[g] = shape(signal[g], drive[g]);
}

struct Waveshaper
{
    WaveshaperFunction function;
    ShaperLoop loop;
};
template <WaveshaperFunction shape> constexpr Waveshaper waveshaper = {shape, all_groups<shape>};

constexpr Waveshaper none = {nullptr, nullptr};
// Indexed by type, so the order of the entries matters.
constexpr Waveshaper by_type[] = {none,
                                  waveshaper<soft>,
                                  waveshaper<hard>,
                                  waveshaper<from_table<3, 32>>,
                                  waveshaper<from_table<4, 256>>,
                                  waveshaper<digital>};

const Waveshaper& find(int type)
{
    return type > 0 && type < int(std::size(by_type)) ? by_type[type] : none;
}
}

WaveshaperFunction get_waveshaper_function(int type)
{
    return find(type).function;
}

ShaperLoop get_shaper_loop(int type)
{
    return find(type).loop;
}
