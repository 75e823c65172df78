#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/lanes.h"
#include "common/dsp/tables.h"
#include "common/effects/shared/zeroed_array.h"

#include <algorithm>

// The last samples of a signal that comes in blocks. What is read lies in a row, one block and a few samples
// more, wherever it starts.
class BlockRing
{
public:
    static constexpr int overlap = BLOCK_SIZE + 12;

    explicit BlockRing(int longest_delay = 0) { resize(longest_delay); }

    // Forgets everything. Allocates only where the length differs from the present one.
    void resize(int longest_delay)
    {
        int next = 2 * BLOCK_SIZE;
        while (next < longest_delay + BLOCK_SIZE) next *= 2;
        if (next == size)
            clear();
        else {
            size = next;
            position = written = 0;
            memory = ZeroedArray<float>(size + overlap);
        }
    }

    void clear()
    {
        std::fill_n(memory.data(), written, 0.f);
        std::fill_n(memory.data() + size, written ? overlap : 0, 0.f);
        written = position = 0;
    }

    // From so many samples before the block that is written next.
    const float* before(int samples) const { return memory.data() + ((position - samples) & (size - 1)); }

    void write_block(const float* block)
    {
        std::copy_n(block, BLOCK_SIZE, memory.data() + position);
        if (position < overlap)
            std::copy_n(block, std::min(BLOCK_SIZE, overlap - position), memory.data() + size + position);
        position = (position + BLOCK_SIZE) & (size - 1);
        written = std::max(written, position == 0 ? size : position);
    }

private:
    ZeroedArray<float> memory;
    int size = 0; // a power of two
    int position = 0;
    int written = 0; // since the last clear; what lies behind is still zero
};

// A mono delay line whose length may glide: read between the samples through a windowed sinc.
// Read a block first, then write it.
class DelayLine
{
public:
    static constexpr int size = 1 << 18;
    static constexpr int taps = 12;
    static constexpr int latency = 6;           // what is read is older than asked for by so many samples
    static constexpr int shortest = BLOCK_SIZE; // shorter and longer delays are limited
    static constexpr int longest = size - taps - 1;

    void clear() { ring.clear(); }

    // The sample that lies so many samples before sample i of the block that is written next. Its value is
    // the sum of the four lanes: sums() adds up four of them in one go.
    f4 read_lanes(int i, float delay) const
    {
        delay = std::min(std::max(0.f, delay), float(size));
        const int whole = std::clamp(int(delay), shortest, longest);
        const int row = std::clamp(int((float(whole + 1) - delay) * 256.f), 0, 255);
        const float* samples = ring.before(whole + taps - i);
        const float* weights = sinc_table_delay[row];
        return f4::load_unaligned(samples) * f4::load_unaligned(weights) +
               f4::load_unaligned(samples + 4) * f4::load_unaligned(weights + 4) +
               f4::load_unaligned(samples + 8) * f4::load_unaligned(weights + 8);
    }
    void read_block(const float* delays, float* out) const
    {
        for (int i = 0; i < BLOCK_SIZE; i += 4)
            sums(read_lanes(i, delays[i]), read_lanes(i + 1, delays[i + 1]), read_lanes(i + 2, delays[i + 2]),
                 read_lanes(i + 3, delays[i + 3]))
                .store(out + i);
    }

    void write_block(const float* block) { ring.write_block(block); }

private:
    BlockRing ring{size - BLOCK_SIZE};
};
