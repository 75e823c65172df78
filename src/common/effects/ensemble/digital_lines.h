#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/tables.h"
#include "common/effects/shared/zeroed_array.h"

#include <algorithm>

// Two plain delay lines, left and right, read at two places each. Lanes: left, left, right, right.
class DigitalLines
{
public:
    void prepare(double samplerate)
    {
        int next_size = 1 << 12;
        while (next_size < 0.335 * samplerate) next_size *= 2;
        if (next_size == size) return clear();
        size = next_size;
        position = 0;
        for (auto& line : lines) line = ZeroedArray<float>(size + taps);
    }
    void clear()
    {
        position = 0;
        for (auto& line : lines) std::fill_n(line.data(), size + taps, 0.f);
    }

    f4 process(f4 input, f4 delay) // in samples
    {
        alignas(16) float samples[4], delays[4];
        input.store(samples);
        clamp(delay, 6.f, float(size - 8)).store(delays);
        for (int side = 0; side < 2; ++side) {
            float* const line = lines[side].data();
            line[position] = samples[2 * side];
            if (position < taps) line[size + position] = samples[2 * side]; // so that no read has to wrap
        }
        const f4 output =
            sums(read(0, delays[0]), read(0, delays[1]), read(1, delays[2]), read(1, delays[3]));
        position = (position + 1) & (size - 1);
        return output;
    }

private:
    static constexpr int taps = 12;

    // The sum of the lanes is the sample.
    f4 read(int side, float delay) const
    {
        const int whole = int(delay);
        const float* const samples = lines[side].data() + ((position + 1 - whole - taps / 2) & (size - 1));
        const float* const weights = sinc_table[int((1.f - (delay - float(whole))) * 256.f)];
        return f4::load_unaligned(samples) * f4::load_unaligned(weights) +
               f4::load_unaligned(samples + 4) * f4::load_unaligned(weights + 4) +
               f4::load_unaligned(samples + 8) * f4::load_unaligned(weights + 8);
    }

    ZeroedArray<float> lines[2];
    int size = 0; // a power of two
    int position = 0;
};
