/*
 * Turns the jumps of a dragged control into even ramps. start notes the new value and its
 * distance; step, once per block, collects those distances and shortens what is left; lead
 * subtracts the remainder from a copy of the values.
 */
#include "engine/edit_glides.h"

#include "common/dsp/block_size.h"

#include <cmath>

void EditGlides::start(const Parameter& parameter, float way)
{
    targets[parameter.id] = parameter.value.f;
    started[parameter.id].fetch_add(way, std::memory_order_relaxed);
    any_started = true;
}

void EditGlides::step(float samplerate)
{
    const bool starts = any_started && any_started.exchange(false);
    if (!starts && !any) return;
    any = false;
    constexpr float seconds = 0.025f; // a little more than from one mouse event to the next
    for (int id = 0; id < n_total_params; ++id) {
        if (const float way = starts ? started[id].exchange(0.f, std::memory_order_relaxed) : 0.f; way != 0.f)
        {
            rest[id] += way;
            // A new way joins what is left, and the sum gets a fresh 25 ms: at 48000 Hz that is
            // 1200 samples, so each block takes BLOCK_SIZE / 1200 of it.
            speed[id] = rest[id] * float(BLOCK_SIZE) / (seconds * samplerate);
        }
        rest[id] = std::fabs(rest[id]) > std::fabs(speed[id]) ? rest[id] - speed[id] : 0.f;
        any |= rest[id] != 0.f;
    }
}

void EditGlides::lead(ParameterValue* values, int first_id, int count)
{
    if (!any && !any_started) return;
    for (int i = 0; i < count; ++i) {
        const int id = first_id + i;
        const float way = started[id]; // since this block's step: the values may have been copied before
        if (rest[id] == 0.f && way == 0.f) continue;
        // With a target of 0.8 and 0.3 left, 0.5 is heard. A copy that differs while a way waits
        // counts as older than that start, so only the earlier rest comes off.
        if (values[i].f == targets[id])
            values[i].f -= rest[id] + way;
        else if (way != 0.f)
            values[i].f -= rest[id];
        else
            rest[id] = 0.f; // a host's value, from which the next way begins
    }
}

void EditGlides::finish(int first_id, int count)
{
    if (!any && !any_started) return;
    for (int id = first_id; id < first_id + count; ++id) {
        rest[id] = 0.f;
        started[id] = 0.f;
    }
}
