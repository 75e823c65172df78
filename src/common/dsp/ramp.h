#pragma once

#include "common/dsp/block_size.h"

// Glides a gain or a value over one block, so that a change never clicks. Set a target once per block,
// then apply the ramp as often as needed: applying never moves it.
class BlockLinearInterpolator
{
public:
    float target = 0.f;  // reached at the last sample of the block
    float current = 0.f; // where the block starts

    explicit BlockLinearInterpolator(int block_size = BLOCK_SIZE_OVERSAMPLED) { set_block_size(block_size); }
    void set_block_size(int samples) { step = 4.f / float(samples); }

    void set_target(float value)
    {
        current = target;
        target = value;
    }
    void set_target_smoothed(float value) { set_target(0.25f * value + 0.75f * target); }
    void set_both(float value) { current = target = value; }
    void instantize() { current = target; }

    void multiply_block(float* block, int quads) const;
    void multiply_block_to(const float* src, float* dst, int quads) const;
    void multiply_2_blocks(float* left, float* right, int quads) const;
    void multiply_2_blocks_to(const float* left, const float* right, float* left_out, float* right_out,
                              int quads) const;
    void mac_2_blocks_to(const float* left, const float* right, float* left_out, float* right_out,
                         int quads) const;
    // From a (ramp 0) to b (ramp 1).
    void fade_2_blocks_to(const float* a_left, const float* b_left, const float* a_right,
                          const float* b_right, float* left_out, float* right_out, int quads) const;
    void store_block(float* dst, int quads) const;
    void pan_2_blocks(const float* left, const float* right, float* left_out, float* right_out,
                      int quads) const;

private:
    float step; // share of the way for every four samples
};
