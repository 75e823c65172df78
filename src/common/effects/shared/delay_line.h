#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/lanes.h"
#include "common/dsp/rate_tables.h"
#include "common/dsp/tables.h"
#include "common/effects/shared/zeroed_array.h"

#include <algorithm>

// The last samples of a signal that comes in blocks. What is read lies in a row, one block and a few samples
// more, wherever it starts.
class BlockRing
{
public:
    static constexpr int overlap = BLOCK_SIZE + 12; // what lies in a row

    BlockRing() = default;
    explicit BlockRing(int longest_delay) { resize(longest_delay); }

    // First of all, and to forget everything. Allocates only where the length differs from the present one.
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

    // Takes no time: what was written before is never read again.
    void clear()
    {
        if (written > 0) std::fill_n(memory.data() + size - overlap, 2 * overlap, 0.f);
        written = position = 0;
    }

    // From so many samples before the block that is written next.
    const float* before(int samples) const
    {
        if (samples - overlap >= written) return silence;
        return memory.data() + ((position - samples) & (size - 1));
    }

    // A delay at the start and at the end of a block: where they differ, one sound fades into the other.
    struct Delay
    {
        int from, to;
    };
    const float* before(Delay delay, float* scratch) const
    {
        if (delay.from != delay.to) fade(before(delay.from), before(delay.to), scratch);
        return delay.from != delay.to ? scratch : before(delay.to);
    }
    static void fade(const float* from, const float* to, float* out)
    {
        for (int i = 0; i < BLOCK_SIZE; ++i)
            out[i] = from[i] + (to[i] - from[i]) * (float(i + 1) / float(BLOCK_SIZE));
    }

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
    int written = 0; // since the last clear

    alignas(16) static constexpr float silence[overlap] = {};
};

// A mono delay line whose length may glide: read between the samples through a windowed sinc.
// Restart it first; in each block read first, then write.
class DelayLine
{
public:
    static constexpr int taps = 12;
    static constexpr int latency = 6; // what is read is older than asked for by so many samples

    // Forgets everything. There is room for 5.4 seconds at every rate.
    void restart(float samplerate)
    {
        const int size = (1 << 18) * line_multiple(samplerate);
        ring.resize(size - BLOCK_SIZE);
        longest = float(size - taps - 1);
    }

    // Shorter and longer delays than these are limited.
    static constexpr float shortest = float(BLOCK_SIZE);
    float longest = shortest;

    // Where to find the samples for four delays.
    struct Places
    {
        std::int32_t whole[4], row[4]; // samples; steps of a 256th back from the next one

        Places(const DelayLine& line, f4 delay)
        {
            const i4 samples = to_int_truncated(clamp(delay, shortest, line.longest));
            const f4 rest = (to_float(samples) + 1.f - delay) * 256.f;
            samples.store_unaligned(whole);
            to_int_truncated(clamp(rest, 0.f, 255.f)).store_unaligned(row);
        }
    };

    // What lies one of the four delays before sample i of the block that is written next. Its value is the
    // sum of the four lanes: sums() adds up four of them in one go.
    f4 read_lanes(int i, const Places& places, int n) const
    {
        const float* samples = ring.before(places.whole[n] + taps - i);
        const float* weights = sinc_table_delay[places.row[n]];
        return f4::load_unaligned(samples) * f4::load_unaligned(weights) +
               f4::load_unaligned(samples + 4) * f4::load_unaligned(weights + 4) +
               f4::load_unaligned(samples + 8) * f4::load_unaligned(weights + 8);
    }

    // A block with a delay for each sample.
    void read_block(const float* delays, float* out) const
    {
        for (int i = 0; i < BLOCK_SIZE; i += 4) {
            const Places places(*this, f4::load_unaligned(delays + i));
            sums(read_lanes(i, places, 0), read_lanes(i + 1, places, 1), read_lanes(i + 2, places, 2),
                 read_lanes(i + 3, places, 3))
                .store(out + i);
        }
    }

    void write_block(const float* block) { ring.write_block(block); }

private:
    BlockRing ring;
};
