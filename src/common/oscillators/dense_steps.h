#pragma once

#include "common/oscillators/steps.h"

#include <algorithm>

// Steps that follow each other so closely that their impulses would wait for each other's memory. So there
// are four sums of them, each a sample later than the one before, and each impulse is added to the one in
// which it begins at a quad. Steps are collected first: that keeps the processor busy.
template <bool stereo> class DenseSteps
{
public:
    DenseSteps()
    {
        for (auto& channel : sums)
            for (auto& sum : channel) std::fill_n(sum, std::size(sum), 0.f);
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
        for (int i = front; i < front + collected; ++i) {
            const Impulse impulse(rows[row[i]], rest[i]);
            const float height = levels[i] - level;
            level = levels[i];
            const int sum = first[i] & 3, at = first[i] - sum + 4;
            add_quads(impulse, height * gains.left, sums[0][sum] + at);
            if (stereo) add_quads(impulse, height * gains.right, sums[stereo][sum] + at);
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
    using Sums = float[4][4 + StepBuffer::length];

    static void add_quads(const Impulse& impulse, float height, float* sum)
    {
        for (int i = 0; i < 3; ++i) (f4::load(sum + 4 * i) + height * impulse.quads[i]).store(sum + 4 * i);
    }
    static void move(const Sums& from, float* to)
    {
        for (int i = 0; i < StepBuffer::length; i += 4) {
            f4 all = f4::load(to + i);
            for (int sum = 0; sum < 4; ++sum) all += f4::load_unaligned(from[sum] + 4 + i - sum);
            all.store(to + i);
        }
    }

    alignas(16) Sums sums[stereo ? 2 : 1];

    static constexpr int capacity = 64, front = 4; // room for what is left out in front
    int collected = 0;
    int first[front + capacity + 4], row[front + capacity + 4];
    float rest[front + capacity + 4], levels[front + capacity + 4];
};
