/*
 * Maps times in a block, counted in cycles of the note, to sample positions. With modulation the
 * constructor sums up a table of start times, and lookups search it from the sample found last, so
 * they change the clock.
 */
#include "common/oscillators/steps.h"

#include <algorithm>

NoteClock::NoteClock(float samples_per_cycle, const float* fm_source, float fm_depth)
    : modulated(fm_source != nullptr), samples_per_cycle(samples_per_cycle)
{
    const float step = 1.f / samples_per_cycle;
    length = BLOCK_SIZE_OVERSAMPLED * step;
    if (!modulated) return;
    double time = 0.;
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        start[i] = float(time);
        // The limits keep time moving forward, so the table rises and the division in
        // modulated_sample_at() has no zero: a modulation of -3 still gives 0.1 of a step.
        time += std::min(std::max(0.1f, 1.f + fm_depth * fm_source[i]), 1.9f) * step;
    }
    start[BLOCK_SIZE_OVERSAMPLED] = length = float(time);
}

float NoteClock::modulated_sample_at(float time)
{
    if (time < start[latest]) latest = 0;
    // In strides first, as the next time may be anywhere.
    while (latest + 8 < BLOCK_SIZE_OVERSAMPLED && time >= start[latest + 8]) latest += 8;
    while (latest + 1 < BLOCK_SIZE_OVERSAMPLED && time >= start[latest + 1]) ++latest;
    // Times past the block's end go on at the pace of its last sample.
    return float(latest) + (time - start[latest]) / (start[latest + 1] - start[latest]);
}

f4 NoteClock::modulated_samples_at(f4 times)
{
    alignas(16) float time[4];
    times.store(time);
    const float a = modulated_sample_at(time[0]), b = modulated_sample_at(time[1]);
    const float c = modulated_sample_at(time[2]), d = modulated_sample_at(time[3]);
    return f4(a, b, c, d);
}
