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
        make_room(4);
        collect(place_unit * samples, heights, collected);
        collected += count;
    }

    // Up to `most` steps at the same distance, in samples. heights() gives those of the next four.
    template <class Heights> void add_evenly(float sample, float distance, int count, Heights heights)
    {
        make_room(count);
        const int end = collected + count;
        f4 places = place_unit * (sample + distance * f4(0.f, 1.f, 2.f, 3.f));
        const f4 further = 4.f * place_unit * distance;
        for (int i = collected; i < end; i += 4) {
            collect(places, heights(), i);
            places += further;
        }
        collected = end;
    }
    static constexpr int most = 128;

    void finish(); // gives all steps to the buffer

private:
    // A spline that overlaps the one before would wait for its memory: so each channel has four sums, and
    // steps that follow each other are in different ones.
    static constexpr int sum_length = 2 * BLOCK_SIZE_OVERSAMPLED + 16, channel_length = 4 * sum_length;
    static constexpr int row_bits = 10, rows = 1 << row_bits; // places between two half samples
    static constexpr float place_unit = 2 * 4 * rows;         // a row has four values

    void make_room(int count)
    {
        if (collected + count > most) write();
    }
    void collect(f4 places, f4 heights, int at)
    {
        const i4 nearest = to_int_truncated(places + 2.f), half_samples = nearest >> (row_bits + 2);
        (half_samples + i4(0, sum_length, 2 * sum_length, 3 * sum_length)).store_unaligned(to + at);
        (nearest & i4(4 * (rows - 1))).store_unaligned(row + at);
        heights.store_unaligned(height + at);
    }
    void write();
    static f4 sum_at(const float* channel, int half_sample);
    static void filter(const float* channel, float* out);

    StepBuffer& out;
    StepGains gains{};
    int collected = 0;
    std::int32_t to[most + 3], row[most + 3];
    float height[most + 3];
    alignas(16) float sums[2 * channel_length]; // the second channel in stereo only
};
