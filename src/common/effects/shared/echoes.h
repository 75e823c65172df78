#pragma once

#include "common/dsp/approximations.h"
#include "common/effects/effect.h"

#include <utility>

// The blocks after which echoes have faded by 96 dB that return after so many samples with this gain; once
// through the line more, and a while for the filters in the loop. Effect::never where echoes don't fade.
inline int echo_ringout_blocks(float gain, float delay)
{
    constexpr float log2_of_minus_96_db = -15.945f;
    constexpr int filters = 64;
    if (gain >= 1.f) return Effect::never;
    const float times = gain > 1.6e-5f ? log2_of_minus_96_db / fast_log2(gain) : 1.f;
    return int(std::min((times + 1.f) * delay / float(BLOCK_SIZE), 1e6f)) + filters;
}

// Synced times are zero until the host reports a tempo. When the first one arrives, they jump to their place.
class FirstTempo
{
public:
    bool arrives(float temposyncratio_inv) // once per block
    {
        return temposyncratio_inv != 0.f && !std::exchange(is_known, true);
    }

private:
    bool is_known = false;
};
