#pragma once

#include "common/dsp/block_size.h"

// Takes stereo blocks to half the rate and back. Its filter starts below 7 kHz: low fidelity sounds dull.
class HalfRateConverter
{
public:
    static constexpr int half_block = BLOCK_SIZE / 2;

    void restart() { *this = {}; }
    void down(const float* left, const float* right, float* half_left, float* half_right);
    void up(const float* half_left, const float* half_right, float* left, float* right);

private:
    static constexpr int past = 24; // samples that the filter needs of the blocks before

    // The end of a signal at half the rate.
    struct Line
    {
        alignas(16) float samples[past + half_block] = {};
        float* next_block(); // to be written
    };
    struct Channel
    {
        Line even, odd; // samples on the way down
        Line slow;      // on the way up
    };
    Channel channels[2];
};
