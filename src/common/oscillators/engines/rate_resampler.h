#pragma once

#include "common/dsp/block_size.h"

#include <cstdint>

namespace quenna
{
// Takes both sounds of a voice from 48 kHz to the rate of the oscillators. Give it samples while it needs
// some, then read a block:
//
//   while (resampler.needs_input()) {
//       const auto next = resampler.next_input();
//       voice.render(patch, next.out, next.aux, 4);
//       resampler.add(4);
//   }
//   resampler.read_block(main, second);
class EngineRateResampler
{
public:
    struct Input
    {
        float *out, *aux; // room for the longest call of an engine
    };

    explicit EngineRateResampler(double output_rate);

    Input next_input() { return {out + count, aux + count}; }
    void add(int samples) { count += samples; }
    bool needs_input() const
    {
        return whole(position + (BLOCK_SIZE_OVERSAMPLED - 1) * step) + ahead >= count;
    }
    void read_block(float* main, float* second); // 64 samples

    // The first block begins at the end of what was added until now, which is at least one kernel.
    void start_here() { position = std::uint64_t(count - 1 - ahead) << 32; }

    // Where the next sample falls in the block to come: from just above -1 to 63. It is heard a little later.
    float next_place() const
    {
        return float(double(std::int64_t(std::uint64_t(count - ahead) << 32) - std::int64_t(position)) /
                     double(step));
    }

private:
    static constexpr int behind = 3, ahead = 4; // samples of the kernel around the one that it is at
    static constexpr double longest_step = 4.;  // below a host's rate of 6 kHz everything sounds lower
    static constexpr int capacity = int(longest_step) * BLOCK_SIZE_OVERSAMPLED + 64;

    alignas(16) float out[capacity], aux[capacity];
    int count = 0; // samples in them

    // In samples, times 2^32
    static int whole(std::uint64_t place) { return int(place >> 32); }
    std::uint64_t position = std::uint64_t(behind) << 32; // of the next output
    std::uint64_t step;                                   // from one output to the next
};
}
