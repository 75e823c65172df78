#pragma once

#include "common/patch/records.h"

#include <span>

// What can be done with a step sequence, beside setting a step.
namespace StepEdits
{
inline constexpr int count = 16;

// Which envelopes a step starts.
enum Trigger : unsigned
{
    no_trigger = 0,
    trigger_both = 1,
    trigger_filter = 2,
    trigger_amp = 4
};
unsigned triggers(const StepSequencerStorage&, int step);
void set_triggers(StepSequencerStorage&, int step, unsigned triggers);

// A click turns both on or off. One by one, it turns on the filter's alone, then the amplifier's.
unsigned triggers_after_click(unsigned before, bool one_by_one);

void rotate(StepSequencerStorage&, int direction); // -1: to the left

// A straight line from one value to another, in either direction. With a grid above 0, they land on it.
void draw_line(std::span<float> values, int from, float from_value, int to, float to_value, int grid);
float on_grid(float value, int grid);
}
