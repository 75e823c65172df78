#pragma once

#include "common/dsp/approximations.h"
#include "common/effects/effect.h"

// The blocks after which echoes have faded by 96 dB that return after so many samples with this gain, and
// once through the line more; Effect::never where they don't fade.
inline int echo_ringout_blocks(float gain, float delay)
{
    constexpr float log2_of_minus_96_db = -15.945f;
    if (gain >= 1.f) return Effect::never;
    const float times = gain > 1.6e-5f ? log2_of_minus_96_db / fast_log2(gain) : 1.f;
    return int(std::min((times + 1.f) * delay / float(BLOCK_SIZE), 1e6f));
}
