#pragma once

#include "common/oscillators/steps.h"

// The steps of one voice that follow each other closely, four at a time. An impulse that overlaps the one
// before would wait for its memory: so there are four sums, one for each place in a quad where an impulse may
// begin. Impulses are written when many were collected, which keeps the processor busy, and given to the
// channels at the end, which halves the work in stereo.
class DenseSteps
{
public:
    DenseSteps()
    {
        for (int i = 0; i < front + StepBuffer::length; i += 4) clear(i);
    }

    void add(f4 samples, f4 heights) // within the block
    {
        if (collected == capacity) write();
        const int at = collected;
        const i4 places = to_int_truncated(samples * 16777216.f), first = places >> 24;
        (((first & i4(3)) << 7) + (first & i4(~3))).store_unaligned(to + at);
        ((places >> 16) & i4(255)).store_unaligned(row + at);
        to_float(places & i4(65535)).store(rest + at);
        heights.store(height + at);
        collected = at + 4;
    }

    // Adds all steps since the last time.
    void move_to(StepBuffer& steps, StepGains gains)
    {
        write();
        for (int i = 0; i < StepBuffer::length; i += 4) {
            const f4 impulses = sum(0, i) + sum(1, i) + (sum(2, i) + sum(3, i));
            clear(i); // here nobody reads any more
            (f4::load(steps.left + i) + gains.left * impulses).store(steps.left + i);
            if (steps.stereo) (f4::load(steps.right + i) + gains.right * impulses).store(steps.right + i);
        }
        clear(StepBuffer::length);
    }

private:
    static constexpr int capacity = 64, front = 4;

    void write()
    {
        for (int i = 0; i < collected; ++i) {
            const Impulse impulse(sinc_table[row[i]], rest[i]);
            float* const quads = sums[0] + front + to[i];
            for (int k = 0; k < 3; ++k)
                (f4::load(quads + 4 * k) + height[i] * impulse.quads[k]).store(quads + 4 * k);
        }
        collected = 0;
    }
    f4 sum(int number, int i) const { return f4::load_unaligned(sums[number] + front + i - number); }
    void clear(int i)
    {
        for (float* sum : {sums[0], sums[1], sums[2], sums[3]}) f4::zero().store(sum + i);
    }

    alignas(16) float sums[4][128];
    int collected = 0;
    std::uint32_t to[capacity], row[capacity];
    alignas(16) float rest[capacity], height[capacity];
};
