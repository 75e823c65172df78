#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/lanes.h"
#include "common/dsp/tables.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>

// Large zeroed memory as the system hands it out: pages cost nothing before they are touched, so an effect
// with megabytes of delay is there at once. Use it in place of arrays from some 64 kB on.
template <class T> class ZeroedArray
{
public:
    explicit ZeroedArray(std::size_t count)
        : items(static_cast<T*>(std::calloc(count, sizeof(T)))), count(count)
    {
        if (!items) throw std::bad_alloc();
    }
    std::size_t size() const { return count; }
    T* data() { return items.get(); }
    const T* data() const { return items.get(); }
    T& operator[](std::size_t i) { return items.get()[i]; }
    const T& operator[](std::size_t i) const { return items.get()[i]; }

private:
    struct Free
    {
        void operator()(T* p) const { std::free(p); }
    };
    std::unique_ptr<T, Free> items;
    std::size_t count;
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

    void clear()
    {
        std::fill_n(memory.data(), written, 0.f);
        std::fill_n(&memory[size], taps, 0.f);
        written = position = 0;
    }

    // The sample that lies so many samples before sample i of the block that is written next. Its value is
    // the sum of the four lanes: sums() adds up four of them in one go.
    f4 read_lanes(int i, float delay) const
    {
        delay = std::min(std::max(0.f, delay), float(size));
        const int whole = std::clamp(int(delay), shortest, longest);
        const int row = std::clamp(int((float(whole + 1) - delay) * 256.f), 0, 255);
        const float* samples = memory.data() + ((position + i - whole - taps) & (size - 1));
        const float* weights = sinc_table_delay[row];
        return f4::load_unaligned(samples) * f4::load_unaligned(weights) +
               f4::load_unaligned(samples + 4) * f4::load_unaligned(weights + 4) +
               f4::load_unaligned(samples + 8) * f4::load_unaligned(weights + 8);
    }
    float read(int i, float delay) const { return sum(read_lanes(i, delay)); }

    void write_block(const float* block)
    {
        std::copy_n(block, BLOCK_SIZE, &memory[position]);
        if (position == 0) std::copy_n(block, taps, &memory[size]); // reads never wrap
        position = (position + BLOCK_SIZE) & (size - 1);
        written = std::max(written, position == 0 ? size : position);
    }

private:
    ZeroedArray<float> memory{size + taps};
    int position = 0;
    int written = 0; // since the last clear; what lies behind is still zero
};
