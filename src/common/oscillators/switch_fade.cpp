/*
 * Starts a fade when the chosen number differs from the last block's; after a restart, -1 prevents
 * one.
 */
#include "common/oscillators/switch_fade.h"

#include "common/dsp/block_size.h"

#include <utility>

void SwitchFade::process(int now, float* left, float* right)
{
    const int before = std::exchange(switches, now);
    if (before >= 0 && before != now) fade.expect_another();
    fade.process(left, right, BLOCK_SIZE_OVERSAMPLED);
}
