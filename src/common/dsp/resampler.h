#pragma once

#include "common/dsp/lanes.h"

// Changes the rate of a stereo signal by two, or low-passes it at a quarter of its rate, with two parallel
// chains of allpass sections. Consecutive blocks form one continuous signal; use an instance for one of the
// three jobs only. Lengths are multiples of eight.
class HalfbandResampler
{
public:
    HalfbandResampler(int order, bool steep); // order: sections in each chain, 1 to 6
    void reset();

    // Without outputs the result goes into the first half of the inputs.
    void downsample_block(float* left, float* right, int count_in, float* left_out = nullptr,
                          float* right_out = nullptr);
    void upsample_block(const float* left, const float* right, float* left_out, float* right_out,
                        int count_out); // at half the level
    void filter_block(float* left, float* right, int count);

private:
    // The last input of every section, then the last output. Sections reach two samples back, so even and
    // odd samples never meet: each run of every other sample is a chain with a history of its own.
    struct Chains
    {
        f4 last[7];
    };

    f4 coefficient[6]; // lanes: chain A left, chain B left, chain A right, chain B right
    Chains even, odd;  // the two changes of rate need one of them only
    f4 previous;       // last output that filter_block saw
    int order;
};
