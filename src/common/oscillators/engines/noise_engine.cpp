/*
 * Picks values of white noise at the ticks of a clock, holds them, and filters the result at two
 * frequencies. ClockedNoise::render fills a buffer with one noise to a lane, then
 * NoiseEngine::render scales and filters it; only the first two lanes have a gain. The buffer
 * holds longest_call samples, so a call may not be longer.
 */
#include "common/oscillators/engines/noise_engine.h"

#include "common/oscillators/engines/building_blocks.h"

#include <cmath>

namespace quenna
{
void ClockedNoise::render(f4 frequency, SharedRandom& random, f4* out, int size)
{
    Ramp<f4> steps(step, clamp(frequency, 0.f, 1.f), size);
    BandLimited<f4> sample{0.f, next_samples};
    for (int i = 0; i < size; ++i) {
        const f4 white = 2.f * four_random(random) - 1.f;

        sample.advance();
        const f4 now = steps.next();
        phases += now;
        const f4 ticks = phases >= 1.f;
        phases -= ticks & f4(1.f);
        const f4 height = ticks & (white - held);
        // The phase left over, divided by the step, is how many samples ago the tick was. After
        // restart_clock the phase is 1 plus a step, so the first sample ticks.
        sample.step(height, phases / now);
        held += height;
        sample.next += held;
        // Up to a clock of 0.25 only the held values are heard, from 0.5 on only white noise;
        // 0.375 gives half of each.
        out[i] = sample.now + clamp(4.f * now - 1.f, 0.f, 1.f) * (white - sample.now);
    }
    next_samples = sample.next;
}

void NoiseEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const float frequency = note_to_frequency(p.note);
    // In the middle of the control both resonances are at the note, at its ends the other is two
    // octaves below or above.
    const float other = note_to_frequency(p.note + 48.f * p.harmonics - 24.f);
    const float slowest = p.trigger == Trigger::unconnected ? 0.f : -24.f; // notes
    const float clock = note_to_frequency(slowest + (128.f - slowest) * p.timbre);
    const float q = 0.5f * semitones_to_ratio(120.f * p.morph);
    const float gain = 1.f / std::sqrt((q + 0.5f) * 40.f * frequency);

    f4 samples[longest_call];
    if (p.trigger == Trigger::struck) noise.restart_clock();
    noise.render(f4(clock, clock * other / frequency, clock, clock), random, samples, size);

    Ramp<f4> g(tangents, tan_accurate(f4(frequency, other, 0.f, 0.f)), size), r(damping, 1.f / q, size),
        level(gains, f4(gain, gain, 0.f, 0.f), size);
    ParameterRamp place(mode, p.harmonics, size);
    for (int i = 0; i < size; ++i) {
        filters.set_damping(g.next(), r.next());
        const auto [low, band, high] = filters.process(level.next() * samples[i]);
        const float beside = 1.f - 2.f * place.next(); // 1 low-pass, 0 band-pass, -1 high-pass
        out[i] = std::max(beside, 0.f) * low.first() + (1.f - std::fabs(beside)) * band.first() +
                 std::min(beside, 0.f) * high.first();
        aux[i] = sum(band);
    }
}
}
