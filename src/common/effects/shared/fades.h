#pragma once

#include "common/dsp/block_ops.h"
#include "common/dsp/ramp.h"

// What is switched while sound plays must not click.

// The first block of what goes into an empty delay line: it would come out with a step.
inline void fade_in(float* left, float* right)
{
    BlockLinearInterpolator level;
    level.restart_at(0.f);
    level.set_target(1.f);
    level.multiply_2_blocks(left, right, BLOCK_QUADS);
}

// The last block of what would go on.
inline void fade_out(float* left, float* right)
{
    BlockLinearInterpolator level;
    level.restart_at(1.f);
    level.set_target(0.f);
    level.multiply_2_blocks(left, right, BLOCK_QUADS);
}

// A section of an effect that fades as it is switched on or off.
class SwitchedSection
{
public:
    void restart() { share.restart(); }

    // section (left, right) processes a block in place. While it is off, it isn't called.
    template <class Section> void process(float* left, float* right, bool is_on, Section&& section)
    {
        share.set_target_smoothed(is_on ? 1.f : 0.f);
        if (is_on && share.current > 1.f - inaudible) return section(left, right);
        if (!is_on && share.current < inaudible) return;

        alignas(16) float changed_left[BLOCK_SIZE], changed_right[BLOCK_SIZE];
        copy_block(left, changed_left, BLOCK_QUADS);
        copy_block(right, changed_right, BLOCK_QUADS);
        section(changed_left, changed_right);
        share.fade_2_blocks_to(left, changed_left, right, changed_right, left, right, BLOCK_QUADS);
    }

private:
    static constexpr float inaudible = 0.001f;
    BlockLinearInterpolator share;
};

// For changes that only silence allows: the sound goes, the change is made, the sound comes back.
class SilentChange
{
public:
    BlockLinearInterpolator level; // the sound's

    void restart() // what is wanted first is made at once
    {
        level.restart();
        is_first = true;
    }

    // Once per block. Whether the wanted change is to be made now.
    bool is_time(bool wanted)
    {
        level.set_target_smoothed(wanted && !is_first ? 0.f : 1.f);
        const bool now = wanted && (is_first || level.target < 0.001f);
        is_first = false;
        return now;
    }

private:
    bool is_first = true;
};
