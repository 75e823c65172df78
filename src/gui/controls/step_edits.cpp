/*
 * Reads and changes step sequences without any drawing: the triggers packed into one mask, the
 * rotation of steps together with their triggers, and lines of values that may land on a grid.
 */
#include "gui/controls/step_edits.h"

#include <cmath>
#include <cstdlib>

namespace
{
// Each part has 16 bits in a row, so part 1 of step 3 is bit 19. The parts are in the order of the
// bits in Trigger, and a step outside 0 to 15 would hit another part.
constexpr std::uint64_t bit_of(int part, int step)
{
    return std::uint64_t(1) << (StepEdits::count * part + step);
}
}

unsigned StepEdits::triggers(const StepSequencerStorage& sequence, int step)
{
    unsigned bits = 0;
    for (int part = 0; part < 3; ++part)
        if (sequence.trigmask & bit_of(part, step)) bits |= 1u << part;
    return bits;
}

void StepEdits::set_triggers(StepSequencerStorage& sequence, int step, unsigned bits)
{
    std::uint64_t mask = sequence.trigmask; // the LFOs never see a step between two states
    for (int part = 0; part < 3; ++part)
        mask = bits >> part & 1 ? mask | bit_of(part, step) : mask & ~bit_of(part, step);
    sequence.trigmask = mask;
}

unsigned StepEdits::triggers_after_click(unsigned before, bool one_by_one)
{
    // The filter's alone becomes the amplifier's alone. Nothing, the amplifier's alone or
    // trigger_both leads to the filter's.
    if (one_by_one) return !(before & trigger_both) && before & trigger_filter ? trigger_amp : trigger_filter;
    return before ? no_trigger : trigger_both;
}

void StepEdits::rotate(StepSequencerStorage& sequence, int direction)
{
    const StepSequencerStorage before = sequence;
    for (int step = 0; step < count; ++step) {
        // Masking wraps at both ends, as count is a power of two: to the right, step 0 takes from
        // -1 & 15, which is 15.
        const int source = (step - direction) & (count - 1);
        sequence.steps[step] = before.steps[source];
        set_triggers(sequence, step, triggers(before, source));
    }
}

void StepEdits::draw_line(std::span<float> values, int from, float from_value, int to, float to_value,
                          int grid)
{
    const int way = to - from;
    for (int i = 0; i <= std::abs(way); ++i) {
        // A line of a single step has no length to divide by and takes from_value.
        const float share = way ? float(i) / float(std::abs(way)) : 0.f;
        values[std::size_t(from + (way < 0 ? -i : i))] =
            on_grid(from_value + (to_value - from_value) * share, grid);
    }
}

float StepEdits::on_grid(float value, int grid)
{
    // Rounding down after adding a half also finds the nearest for negative values: on a grid of
    // 12, -0.3 gives -3.1, then -4/12.
    return grid > 0 ? std::floor(float(grid) * value + 0.5f) / float(grid) : value;
}
