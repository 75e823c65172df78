#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/resampler.h"

#include <algorithm>
#include <array>

// Takes a stereo block to 2^stages times its rate and back. Each stage up halves the level: what matters at
// the higher rate is at 1 / 2^stages there.
template <int stages> class Oversampler
{
public:
    static constexpr int factor = 1 << stages;
    static constexpr int block_size = factor * BLOCK_SIZE;

    alignas(16) float left[block_size] = {}; // at the higher rate, to work on between up and down
    alignas(16) float right[block_size] = {};

    void reset()
    {
        for (auto& stage : up_stages) stage.reset();
        for (auto& stage : down_stages) stage.reset();
        std::fill_n(left, block_size, 0.f);
        std::fill_n(right, block_size, 0.f);
    }

    void up(const float* from_left, const float* from_right)
    {
        for (int s = 0; s < stages; ++s) {
            // Each stage reads from the end of the place that it writes to, always ahead of what it writes.
            const int count = BLOCK_SIZE << (s + 1), place = block_size - count;
            up_stages[s].upsample_block(from_left, from_right, left + place, right + place, count);
            from_left = left + place;
            from_right = right + place;
        }
    }

    void down(float* to_left, float* to_right)
    {
        for (int s = stages - 1; s >= 0; --s)
            down_stages[s].downsample_block(left, right, BLOCK_SIZE << (s + 1), s ? left : to_left,
                                            s ? right : to_right);
    }

private:
    // Gentle filters: an effect colours more than they do.
    struct Stage : HalfbandResampler
    {
        Stage() : HalfbandResampler(3, false) {}
    };
    std::array<Stage, stages> up_stages, down_stages;
};
