#pragma once

#include "common/dsp/block_ops.h"

#include <algorithm>

// For feedback that may give back more than it takes: it would howl on when the notes have ended. From then
// on what comes back has to fall by 40 dB a second. A howl does no more than that,
// all else falls faster by itself.
class HowlLimit
{
public:
    void restart() { most = 1.f; }

    // Once per block, with the input. The loudest that may come back: 1 while notes play.
    float next(const float* left, const float* right, float samplerate_inv)
    {
        constexpr float above_input = 64.f, lowest = 1e-6f;
        const float input =
            std::max(get_absmax_block(left, BLOCK_QUADS), get_absmax_block(right, BLOCK_QUADS));
        const float fall = 1.f - 4.6f * float(BLOCK_SIZE) * samplerate_inv;
        return most = std::clamp(above_input * input, std::max(most * fall, lowest), 1.f);
    }

private:
    float most = 1.f;
};
