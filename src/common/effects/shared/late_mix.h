#pragma once

#include "common/dsp/ramp.h"
#include "common/effects/shared/delay_line.h"

#include <algorithm>

// The last block of a sound, some samples later.
class LateSound
{
public:
    void restart()
    {
        for (BlockRing& side : sides) side.resize(longest);
        delay = {};
    }
    void write(const float* left, const float* right)
    {
        sides[0].write_block(left);
        sides[1].write_block(right);
    }
    void read(int samples_late, float* left, float* right) // once per block
    {
        const int next = BLOCK_SIZE + std::min(samples_late, longest); // from the end of a block
        delay = {delay.to ? delay.to : next, next};
        float scratch[BLOCK_SIZE];
        std::copy_n(sides[0].before(delay, scratch), BLOCK_SIZE, left);
        std::copy_n(sides[1].before(delay, scratch), BLOCK_SIZE, right);
    }

private:
    static constexpr int longest = 256;
    BlockRing sides[2];
    BlockRing::Delay delay{};
};

// Dry against wet, where filters hold the wet sound back for some samples: the dry one comes as late, or
// parts of both would cancel each other.
class LateMix
{
public:
    static constexpr int resampling = 4; // samples, about, to a higher rate and back

    void restart()
    {
        dry.restart();
        share.restart();
    }
    void set(float mix, int samples_late) // once per block
    {
        share.set_target_smoothed(mix);
        late = samples_late;
    }
    void process(float* wet_left, float* wet_right, float* left, float* right) // into the dry blocks
    {
        dry.write(left, right);
        dry.read(late, left, right);
        share.fade_2_blocks_to(left, wet_left, right, wet_right, left, right, BLOCK_QUADS);
    }

private:
    LateSound dry;
    int late = 0;
    BlockLinearInterpolator share;
};
