/*
 * Mixes both channels to mono, writes the block to a ring and reads it back later, gliding from
 * the last delay to the new one. restart sizes the ring and has to come first.
 */
#pragma once

#include "common/effects/shared/delay_line.h"

// The way to a reverb: both channels as one, some time later.
class PreDelay
{
public:
    void restart(int longest_delay)
    {
        longest = longest_delay;
        last = -1;
        ring.resize(longest + BLOCK_SIZE);
    }
    void process(const float* left, const float* right, float samples, float* out)
    {
        alignas(16) float mono[BLOCK_SIZE];
        for (int i = 0; i < BLOCK_SIZE; ++i) mono[i] = 0.5f * (left[i] + right[i]);
        ring.write_block(mono);

        // Counted from the end of the block just written, so BLOCK_SIZE means no delay.
        const int delay = BLOCK_SIZE + int(std::min(samples, float(longest)));
        std::copy_n(ring.before({last < 0 ? delay : last, delay}, mono), BLOCK_SIZE, out);
        last = delay;
    }

private:
    BlockRing ring;
    int longest = 0;
    int last = -1; // none yet
};
