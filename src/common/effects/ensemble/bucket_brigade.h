#pragma once

#include "common/dsp/lanes.h"
#include "common/effects/shared/zeroed_array.h"

// Four delay lines of buckets that hand on their charge at every tick of a clock, one line in each lane. The
// clocks run apart from the sample rate and from each other: slower ones make a line longer and coarser.
class BucketBrigadeLines
{
public:
    static constexpr int most_stages = 4096;

    void prepare(double samplerate);
    void set_stages(int count);             // empties the lines
    void set_cutoff(float hertz);           // of the filters around the buckets
    float gain() const { return low_gain; } // of low tones
    f4 process(f4 input, f4 delay);         // in samples

private:
    static constexpr int most_ticks = 256; // in one sample

    // Two complex poles for each line, and their conjugates.
    struct BucketBrigadeFilterBank
    {
        float pole_re[2] = {}, pole_im[2] = {}, gain_re[2] = {}, gain_im[2] = {};
        float direct = 0.f; // gain of what doesn't pass the poles
        f4 re[2] = {0.f, 0.f}, im[2] = {0.f, 0.f};

        f4 process(f4 input);
    };
    // From one point to the next; the points around them give the slopes.
    struct Cubic
    {
        f4 c0, c1, c2, c3;

        static Cubic through(f4 before, f4 from, f4 to, f4 after);
        f4 at(f4 place) const { return c0 + place * (c1 + place * (c2 + place * c3)); }
    };
    struct Line
    {
        ZeroedArray<float> buckets{2 * most_stages + most_ticks + 8};
        int next = 0; // to be filled
    };

    void clear();
    int first_bucket() const { return stages + 2; } // after those that are read
    void fill(const Cubic& signal, f4 cycle, i4 ticks);
    Cubic read() const;

    BucketBrigadeFilterBank input_bank;
    float output_gain = 1.f, output_edge = 0.f; // of the level and of its changes
    float low_gain = 1.f;
    f4 past_input[3] = {0.f, 0.f, 0.f}, last_output = 0.f;
    Line lines[4];
    int stages = 0;
    f4 wait = 0.f; // samples until the next tick
    float samplerate = 48000.f;
};
