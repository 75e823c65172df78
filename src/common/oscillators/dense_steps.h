#pragma once

#include "common/oscillators/steps.h"

// Steps that follow each other closely, four at a time. A wave made of them would spend most of its time on
// impulses: so each step adds no more than a cubic spline, on a grid of half samples, and when all voices
// have added theirs, one filter makes of every spline what a single step is in the buffer.
class DenseSteps
{
public:
    explicit DenseSteps(StepBuffer& out);

    void set_gains(StepGains next) // for what is added from now on
    {
        write();
        gains = next;
    }

    void add(f4 samples, f4 heights, int count) // the first ones of these, within the block
    {
        if (collected > capacity - 4) write();
        const i4 places = to_int_nearest(samples * float(2 * rows)), first = places >> row_bits;
        const i4 sum = first & i4(3);
        const int at = collected;
        ((sum << 7) + (sum << 4) + (first - sum)).store_unaligned(to + at);
        ((places & i4(rows - 1)) << 2).store_unaligned(row + at);
        heights.store_unaligned(height + at);
        collected = at + count;
    }

    void finish(); // gives all steps to the buffer

private:
    // A spline that overlaps the one before would wait for its memory: so each channel has four sums, one for
    // each place in a quad where a spline may begin.
    static constexpr int sum_length = (1 << 7) + (1 << 4), channel_length = 4 * sum_length, front = 4;
    static constexpr int capacity = 64;
    static constexpr int row_bits = 10, rows = 1 << row_bits; // places between two half samples

    void write();
    static f4 sum_at(const float* channel, int half_sample);
    static void filter(const float* channel, float* out);

    StepBuffer& out;
    StepGains gains{};
    int collected = 0;
    alignas(16) std::int32_t to[capacity], row[capacity];
    alignas(16) float height[capacity];
    alignas(16) float sums[2 * channel_length]; // the second channel in stereo only
};
