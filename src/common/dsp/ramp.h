#pragma once

#include "common/dsp/block_size.h"

#include <cmath>

// A gain or another value for each sample of a block. It glides to its target from where the last block
// ended, so that a change never clicks. Set the target once per block, then apply the ramp as often as
// needed: applying never moves it. The first target holds at once.
class BlockLinearInterpolator
{
public:
    float target = 0.f;  // reached at the last sample of the block
    float current = 0.f; // where the block starts

    void restart() { is_first = true; }
    void restart_at(float value) // the first target is glided to from here
    {
        current = target = value;
        is_first = false;
    }

    void set_target(float value)
    {
        current = is_first ? value : target;
        target = value;
        is_first = false;
    }
    void set_target_smoothed(float value) // a quarter of the way in each block
    {
        set_target(is_first ? value : 0.25f * value + 0.75f * target);
    }

    bool is_moving() const { return std::fabs(target - current) > 1e-5f; } // by what can be heard

    // A quad is four samples; they make up the whole block.
    void multiply_block(float* block, int quads) const;
    void multiply_block_to(const float* src, float* dst, int quads) const;
    void multiply_2_blocks(float* left, float* right, int quads) const;
    void multiply_2_blocks_to(const float* left, const float* right, float* left_out, float* right_out,
                              int quads) const;
    void mac_block_to(const float* src, float* sum, int quads) const;
    void mac_2_blocks_to(const float* left, const float* right, float* left_out, float* right_out,
                         int quads) const;
    // From a (ramp 0) to b (ramp 1).
    void fade_2_blocks_to(const float* a_left, const float* b_left, const float* a_right,
                          const float* b_right, float* left_out, float* right_out, int quads) const;
    void store_block(float* dst, int quads) const;
    void pan_2_blocks(const float* left, const float* right, float* left_out, float* right_out,
                      int quads) const;

private:
    bool is_first = true;
};
