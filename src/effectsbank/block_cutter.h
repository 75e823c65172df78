#pragma once

#include "common/dsp/block_size.h"

#include <algorithm>

// Cuts the host's buffers into the blocks of 32 samples that effects play. Samples wait until there are so
// many of them, also where all buffers are whole blocks: hosts cut one at a loop or where playing begins, and
// a latency that changes then would leave the track beside the others.
class BlockCutter
{
public:
    struct Channels
    {
        float *left, *right;                 // in place
        const float *side_left, *side_right; // null: silence
    };

    static constexpr int latency = BLOCK_SIZE;
    void clear();

    // play(left, right) does a block in place. It finds the side chain, whole blocks of it, in side.
    template <class Play> void process(Channels, int samples, float (&side)[2][BLOCK_SIZE], Play&& play);

private:
    alignas(16) float block[2][BLOCK_SIZE] = {}; // of input up to `filled`, of output from there on
    int filled = 0;
};

inline void BlockCutter::clear()
{
    std::fill_n(block[0], 2 * BLOCK_SIZE, 0.f);
    filled = 0;
}

template <class Play>
void BlockCutter::process(Channels host, int samples, float (&side)[2][BLOCK_SIZE], Play&& play)
{
    float* const sound[] = {host.left, host.right};
    const float* const side_chain[] = {host.side_left, host.side_right};

    for (int at = 0, count; at < samples; at += count) {
        count = std::min(BLOCK_SIZE - filled, samples - at);
        for (int channel = 0; channel < 2; ++channel) {
            std::swap_ranges(sound[channel] + at, sound[channel] + at + count, block[channel] + filled);
            if (side_chain[channel])
                std::copy_n(side_chain[channel] + at, count, side[channel] + filled);
            else
                std::fill_n(side[channel] + filled, count, 0.f);
        }
        filled += count;
        if (filled < BLOCK_SIZE) continue;
        play(block[0], block[1]);
        filled = 0;
    }
}
