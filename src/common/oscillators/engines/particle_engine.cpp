/*
 * Lets six generators click at random, rings a resonance with each click, and blurs the sum.
 * ParticleEngine::render draws a number for each generator and sample, calls tune where a click
 * begins, and adds up clicks for aux and resonances for out. ParticleDiffuser::process then works
 * on the finished out in place. All its delays share one circular memory, so their places must not
 * overlap.
 */
#include "common/oscillators/engines/particle_engine.h"

#include "common/oscillators/engines/building_blocks.h"

#include <cmath>

namespace quenna
{
float ParticleDiffuser::read_between(float place) const
{
    const int whole = int(place);
    const float before = read(whole);
    return before + (place - float(whole)) * (read(whole + 1) - before);
}
void ParticleDiffuser::write(int place, float x)
{
    // Stored values have 4096 steps to a unit, so the clamp lets about -8 to 8 through and keeps
    // louder ones from wrapping around.
    memory[(start + place) & 8191] = std::int16_t(std::clamp(4096.f * x, -32768.f, 32767.f));
}

constexpr float spreading = 0.625f; // of each all-pass

// One all-pass that begins at a place, with what comes out at its end.
float ParticleDiffuser::pass(float x, int place, float delayed)
{
    const float in = x + spreading * delayed;
    write(place, in);
    return delayed - spreading * in;
}

void ParticleDiffuser::process(float share, float decay, float* samples, int size)
{
    sweep += 5.6953e-6f * float(size); // once in 3.7 seconds
    sweep -= std::floor(sweep);
    const float swing = 0.5f + 0.5f * fast_cos_2pi(sweep);
    // The moving ends stop short of what lies behind them: the first gets to 1021 and reads up to
    // 1022, and the loop begins at 1023. The second gets to 8098 of 8191.
    const float first_end = 978.f + 43.f * swing, loop_end = 7758.f + 340.f * swing;

    for (int i = 0; i < size; ++i) {
        // All that was written is now one place further from start, so what enters at 0 comes out
        // at 125 after 125 samples. start may go below zero here, as the mask wraps it all the
        // same.
        --start;
        float x = pass(samples[i], 0, read(125));
        x = pass(x, 127, read(306));
        x = pass(x, 308, read(576));
        x = pass(x, 578, read_between(first_end));

        // Here the loop closes: what was written at 4688 comes back 3070 to 3410 samples later.
        smooth += 0.75f * (x + decay * read_between(loop_end) - smooth);
        const float delayed = read(2675), in = smooth - spreading * delayed; // this one the other way round
        write(1023, in);
        x = pass(delayed + spreading * in, 2677, read(4686));
        write(4688, x);
        samples[i] += share * (2.f * x - samples[i]);
    }
    start &= 8191;
}

void ParticleEngine::Particles::tune(f4 which, const Course& course, SharedRandom& random)
{
    const f4 octaves = (2.f * four_random(random) - 1.f) * (course.spread / 12.f);
    const f4 frequency = min(course.frequency * fast_exp2(octaves), 0.25f);
    // Lanes outside of which keep their tuning, since a new one would bend what still rings in
    // them.
    resonances.set_damping(select(which, tan_dirty(frequency), resonances.g),
                           select(which, 1.f / course.q, resonances.r));
    gains = select(which, 0.5f / sqrt(std::sqrt(course.density) * course.q * frequency), gains);
}

void ParticleEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    constexpr int count = 6;
    const float rate = note_to_frequency(72.f * p.timbre * p.timbre + 60.f);
    const float ringing = semitones_to_ratio(120.f * std::max(p.morph - 0.5f, 0.f));
    const Course course = {.frequency = note_to_frequency(p.note),
                           .density = rate * rate / float(count), // clicks for each sample
                           .spread = 48.f * p.harmonics * p.harmonics,
                           .q = ringing * ringing + 0.5f};
    tone.set_damping(tan_dirty(std::min(course.frequency, 0.49f)), 2.f);

    alignas(16) float drawn[8] = {1.f, 1.f, 1.f, 1.f, 1.f, 1.f, 1.f, 1.f};
    f4 tuned[2] = {0.f, 0.f}; // once in each call is enough
    for (int i = 0; i < size; ++i) {
        random.next_floats(drawn, count);
        // A number equal to the density counts as a click and gives luck / density = 1, so all six
        // click at full height.
        if (i == 0 && p.trigger == Trigger::struck) std::fill_n(drawn, count, course.density);
        f4 ringing = 0.f, clicks = 0.f;
        for (int half = 0; half < 2; ++half) {
            Particles& four = particles[half];
            const f4 luck = f4::load(drawn + 4 * half), click = luck <= course.density;
            f4 heights = 0.f;
            if (any(click)) {
                // Numbers that click are spread evenly from 0 to the density, so heights are
                // spread from 0 to 1. The last two places hold 1 and don't click.
                heights = click & (luck / course.density);
                four.tune(select(tuned[half], 0.f, click), course, random);
                tuned[half] = tuned[half] | click;
            }
            clicks += heights;
            ringing += four.resonances.process(four.gains * heights).band;
        }
        aux[i] = sum(clicks);
        out[i] = tone.process(sum(ringing)).low;
    }

    // Blur and longer ringing exclude each other: both are off at a morph of 0.5. At 0.25 blur2 is
    // 0.25, which makes the share 0.05 and the decay 0.375.
    const float blur = std::max(1.f - 2.f * p.morph, 0.f), blur2 = blur * blur;
    diffuser.process(0.8f * blur2 * blur2, 0.25f + 0.5f * blur2, out, size);
}
}
