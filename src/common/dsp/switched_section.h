#pragma once

#include "common/dsp/block_ops.h"
#include "common/dsp/ramp.h"

#include <utility>

// A part of a sound's way, like a filter, that fades in and out as it is switched.
class SwitchedSection
{
public:
    void restart() { *this = {}; } // the next switch holds at once

    // section (left, right) processes a block in place; right is null in mono. begin () comes before it
    // whenever it was off for a while: what it held then must not be heard again.
    template <int quads = BLOCK_QUADS, class Begin, class Section>
    void process(float* left, float* right, bool is_on, Begin&& begin, Section&& section)
    {
        share.set_target_smoothed(is_on ? 1.f : 0.f);
        if (!is_on && share.current < inaudible) {
            was_off = true;
            return;
        }
        if (std::exchange(was_off, false)) begin();
        if (is_on && share.current > 1.f - inaudible) return section(left, right);
        alignas(16) float without[2][4 * quads];
        float* const second = right ? right : left; // mono is done twice, with the same result
        copy_block(left, without[0], quads);
        copy_block(second, without[1], quads);
        section(left, right);
        share.fade_2_blocks_to(without[0], left, without[1], second, left, second, quads);
    }

private:
    static constexpr float inaudible = 0.001f;
    BlockLinearInterpolator share;
    bool was_off = false;
};
