#pragma once

#include "common/dsp/ramp.h"
#include "common/effects/shared/delay_line.h"

#include <algorithm>

// Dry against wet, where filters hold the wet sound back for some samples: the dry one comes as late, or
// parts of both would cancel each other.
class LateMix
{
public:
    static constexpr int resampling = 4; // samples, about, to a higher rate and back

    void restart()
    {
        for (BlockRing& ring : dry) ring.resize(longest);
        share.restart();
        delay = {};
    }
    void set(float mix, int samples_late) // once per block
    {
        share.set_target_smoothed(mix);
        const int next = BLOCK_SIZE + std::min(samples_late, longest);
        delay = {delay.to ? delay.to : next, next};
    }
    void process(float* wet_left, float* wet_right, float* left, float* right) // into the dry blocks
    {
        float* const channels[] = {left, right};
        for (int side : {0, 1}) {
            float scratch[BLOCK_SIZE];
            dry[side].write_block(channels[side]);
            std::copy_n(dry[side].before(delay, scratch), BLOCK_SIZE, channels[side]);
        }
        share.fade_2_blocks_to(left, wet_left, right, wet_right, left, right, BLOCK_QUADS);
    }

private:
    static constexpr int longest = 256;
    BlockRing dry[2];
    BlockRing::Delay delay{}; // from the end of a block
    BlockLinearInterpolator share;
};
