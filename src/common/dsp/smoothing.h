#pragma once

#include "common/dsp/lanes.h"

// The share of the way in one block where it is 0.004 for each sample.
inline constexpr float lag_per_block = 0.12037f;

// A control value that follows its target step by step, each time by the same share of the way that is left.
// The first target holds at once.
template <class T> struct OnePoleLag
{
    T value = 0;
    T target = 0;
    bool first_run = true;
    T coefficient = T(0.004); // share of the way for each step

    OnePoleLag() = default;
    explicit OnePoleLag(T share) : coefficient(share) {}
    void set_rate(T share) { coefficient = share; }
    void restart() { first_run = true; }

    void new_value(T x)
    {
        target = x;
        if (first_run) {
            value = x;
            first_run = false;
        }
    }
    void instantize() { value = target; }

    // Whether there is nothing to hear of a level: then the work for it can be left out.
    bool is_silent()
    {
        if (target == 0 && value < T(1e-6) && value > T(-1e-6)) value = 0;
        return target == 0 && value == 0;
    }
    T process() { return value += coefficient * (target - value); }
    T next(T x) // of a target that is new with each step
    {
        new_value(x);
        return process();
    }

    // As many steps as there are samples in the block, which gets the value before each of them. Done four at
    // a time: the distance to the target just shrinks by the same factor from sample to sample.
    template <int count> void process_block(float (&values)[count])
    {
        const float c = float(1 - coefficient), c2 = c * c;
        f4 distance = float(value - target) * f4(1.f, c, c2, c2 * c);
        for (int i = 0; i < count; i += 4) {
            (float(target) + distance).store_unaligned(values + i);
            distance *= c2 * c2;
        }
        value = target + T(distance.first());
    }
};
