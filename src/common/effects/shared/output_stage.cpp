/*
 * Splits the wet signal into mid and side, scales the side and then fades between dry and wet, so
 * the dry signal keeps its own width. process only reads the ramps, and set moves them on.
 */
#include "common/effects/shared/output_stage.h"

#include "common/dsp/lanes.h"

void scale_side(float* left, float* right, const BlockLinearInterpolator& width)
{
    alignas(16) float gain[BLOCK_SIZE];
    width.store_block(gain, BLOCK_QUADS);
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        const f4 l = f4::load_unaligned(left + i), r = f4::load_unaligned(right + i);
        // Left 1 and right 0 at a gain of 2: 0.5 + 1 and 0.5 - 1, so 1.5 and -0.5.
        const f4 mid = (l + r) * 0.5f, side = (l - r) * 0.5f * f4::load(gain + i);
        (mid + side).store_unaligned(left + i);
        (mid - side).store_unaligned(right + i);
    }
}

void OutputStage::restart()
{
    width.restart();
    mix.restart();
}

void OutputStage::set(float new_width, float new_mix)
{
    width.set_target_smoothed(new_width);
    mix.set_target_smoothed(new_mix);
}

void OutputStage::process(float* wet_left, float* wet_right, float* left, float* right) const
{
    scale_side(wet_left, wet_right, width);
    mix.fade_2_blocks_to(left, wet_left, right, wet_right, left, right, BLOCK_QUADS);
}
