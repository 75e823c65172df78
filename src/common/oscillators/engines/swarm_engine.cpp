/*
 * Adds up eight sawtooths, and sines at the same phases as the second sound, in two groups of four
 * lanes. A call turns the controls into one course. Each group then starts new grains, finds their
 * levels and pitches, and adds its sound to the cleared buffers. Grains are scheduled once per
 * call, and ramps carry frequencies and gains through its samples.
 */
#include "common/oscillators/engines/swarm_engine.h"

namespace quenna
{
SwarmEngine::SwarmEngine(SharedRandom& random) : Engine(random)
{
    grains[0].rank = f4(-3.f, -2.f, -1.f, 0.f) / 3.f;
    grains[1].rank = f4(1.f, 2.f, 3.f, 4.f) / 3.f;
}

void SwarmEngine::Grains::schedule(const Course& course, SharedRandom& random)
{
    f4 starts;
    if (course.trigger == Trigger::struck) {
        pace = 16.f;
        // This is the middle of the window, so a strike is heard at once. All grains start with
        // it, and each start leaves 0.8 to 1 of the pace before.
        progress = 0.5f;
        starts = f4(0.f) == 0.f;
    }
    else {
        progress += course.progress * pace;
        starts = progress >= 1.f;
        progress -= to_float(to_int_truncated(progress));
    }
    if (!any(starts)) return;

    // The pitch that a glide has reached becomes the one where the next begins, so endless grains
    // don't jump.
    pitch = select(starts, next_pitch, pitch);
    next_pitch = select(starts, four_random(random), next_pitch);
    const f4 luck = four_random(random);
    const f4 next_pace =
        course.trigger == Trigger::unconnected ? 0.5f + 1.5f * luck : pace * (0.8f + 0.2f * luck);
    pace = select(starts, next_pace, pace);
}

// When a grain begins to have an end, or no longer has one, its level goes there slowly.
f4 SwarmEngine::Grains::levels(f4 shortness)
{
    const f4 are_windowed = shortness >= 1.f;
    if (!has_started) were_windowed = are_windowed;
    has_started = true;
    // A shortness of 4 opens the window from progress 0.25 to 0.75.
    const f4 place = clamp((progress - 0.5f) * shortness, -1.f, 1.f);
    const f4 window = select(are_windowed, 0.5f + 0.5f * fast_cos_2pi(0.5f * place), 1.f);
    // A change leaves 0.5 - 0.475, so the level goes only 0.025 of its way in that call. This
    // grows back towards half.
    reluctance = 0.95f * select(are_windowed ^ were_windowed, 0.5f, reluctance);
    were_windowed = are_windowed;
    envelope += (window - envelope) * (0.5f - reluctance);
    return 0.125f * envelope;
}

void SwarmEngine::Grains::render(const Course& course, f4 shortness, SharedRandom& random, float* out,
                                 float* aux, int size)
{
    schedule(course, random);
    const f4 level = levels(shortness);

    // Endless grains glide from pitch to pitch.
    const f4 gliding = 2.f * (pitch + progress * (next_pitch - pitch)) - 1.f;
    const f4 octaves = 4.f * course.spread * rank * select(shortness < 1.f, gliding, pitch);
    // The 0.01 keeps opposite ranks apart: at full spread rank 1 gives 1.2525 and rank -1 gives
    // 1.2475.
    const f4 detune = 1.f + 0.25f * course.spread * rank * (rank + 0.01f);
    const f4 frequency = min(course.note_frequency * detune * fast_exp2(octaves), 0.25f);

    Ramp<f4> steps(step, frequency, size), saw_gains(saw_gain, level, size),
        sine_gains(sine_gain, (1.f - 4.f * frequency) * level, size);
    for (int i = 0; i < size; ++i) {
        out[i] += sum(saw_gains.next() * sawtooths.next(steps.next()));
        aux[i] += sum(sine_gains.next() * fast_cos_2pi(sawtooths.phases));
    }
}

void SwarmEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const Course course = {.trigger = p.trigger,
                           .note_frequency = note_to_frequency(p.note),
                           .progress = 0.025f * float(size) * note_to_frequency(120.f * p.timbre),
                           .spread = p.harmonics * p.harmonics * p.harmonics,
                           .shortness = 0.25f * semitones_to_ratio(84.f * (1.f - p.morph))};
    std::fill_n(out, size, 0.f);
    std::fill_n(aux, size, 0.f);

    // Each a little longer than the one before.
    constexpr float next = 0.97f;
    // Morph 1 gives 0.25 and Morph 0 gives 32. Around 1 the grains differ: at 1.1 the first four
    // have an end and the last four don't.
    f4 shortness = course.shortness * f4(1.f, next, next * next, next * next * next);
    for (Grains& four : grains) {
        four.render(course, shortness, random, out, aux, size);
        shortness *= next * next * next * next;
    }
}
}
