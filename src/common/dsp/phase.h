#pragma once

#include "common/dsp/lanes.h"

#include <cstdint>

// Phases of 32 bits: 2^32 is a whole cycle, so they wrap by themselves and stay exact however long a note is.
inline constexpr double whole_cycle = 4294967296.;

// Of any number of cycles.
inline std::uint32_t to_phase(double cycles)
{
    return std::uint32_t(std::int64_t(cycles * whole_cycle));
}
inline i4 to_phase(f4 cycles)
{
    return to_int_nearest((cycles - to_float(to_int_nearest(cycles))) * float(whole_cycle));
}

// From -1/2 to 1/2.
inline f4 to_cycles(i4 phase)
{
    return to_float(phase) * float(1. / whole_cycle);
}

// A phase and its next three.
inline i4 four_phases(std::uint32_t phase, std::uint32_t step)
{
    return i4(phase, phase + step, phase + 2 * step, phase + 3 * step);
}
