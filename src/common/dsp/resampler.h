#pragma once

#include "common/dsp/lanes.h"

// Changes the rate of a stereo signal by two, or low-passes it at a quarter of its rate.
// Consecutive blocks form one continuous signal. At most 128 samples at the higher rate for each call.
class HalfbandResampler
{
public:
    HalfbandResampler(int order, bool steep); // order 1 to 6
    void reset();

    void downsample_block(float* left, float* right, int count_in, float* left_out = nullptr,
                          float* right_out = nullptr);
    void upsample_block(const float* left, const float* right, float* left_out, float* right_out, int count_out);
    void filter_block(float* left, float* right, int count);

private:
    struct Section
    {
        f4 x1, x2, y1, y2;
    };
    void run_sections(f4* samples, int count);

    f4 coefficient[6];
    Section section[6];
    f4 previous;
    int order;
};
