#pragma once

#include "common/oscillators/steps.h"

#include <algorithm>

// Steps that follow each other so closely that their impulses would wait for each other's memory. So each
// sample has four sums, for what lies in the first, the second, the third or the last lane of a quad. Steps
// are collected first: that keeps the processor busy.
template <bool stereo> class DenseSteps
{
public:
    DenseSteps()
    {
        for (auto& channel : sums) std::fill_n(channel, std::size(channel), 0.f);
    }

    // The steps of one voice to four levels, or to some of them, at places that are rising.
    void collect(f4 samples, f4 next_levels, int from = 0, int to = 4)
    {
        const i4 places = to_int_truncated(samples * 16777216.f);
        const int at = front + collected - from;
        (places >> 24).store_unaligned(first + at);
        ((places >> 16) & i4(255)).store_unaligned(row + at);
        to_float(places & i4(65535)).store_unaligned(rest + at);
        next_levels.store_unaligned(levels + at);
        collected += to - from;
    }
    bool is_full() const { return collected > capacity - 4; }

    // Adds what was collected and gives the last level.
    float add(float level, StepGains gains)
    {
        const float(*const rows)[2 * Impulse::length] = sinc_table;
        const int end = front + collected;
        for (int i = front; i < end; ++i) {
            const Impulse impulse(rows[row[i]], rest[i]);
            const float height = levels[i] - level;
            level = levels[i];
            add_impulse(impulse, height * gains.left, sums[0] + 4 * (front + first[i]));
            if (stereo) add_impulse(impulse, height * gains.right, sums[stereo] + 4 * (front + first[i]));
        }
        collected = 0;
        return level;
    }

    void move_to(StepBuffer& steps) const
    {
        move(sums[0], steps.left);
        if (stereo) move(sums[stereo], steps.right);
    }

private:
    static constexpr int capacity = 64, front = 4; // room for what is left out in front

    static void add_impulse(const Impulse& impulse, float height, float* sum)
    {
        for (int quad = 0; quad < 3; ++quad, sum += 16)
            (f4::load(sum) + height * impulse.quads[quad]).store(sum);
    }
    static void move(const float* from, float* to)
    {
        const float* sum = from + 4 * front;
        for (int i = 0; i < StepBuffer::length; ++i, sum += 4)
            to[i] += (sum[0] + sum[-3]) + (sum[-6] + sum[-9]);
    }

    alignas(16) float sums[stereo ? 2 : 1][4 * (front + StepBuffer::length)];
    int collected = 0;
    int first[front + capacity + 4], row[front + capacity + 4];
    float rest[front + capacity + 4], levels[front + capacity + 4];
};
