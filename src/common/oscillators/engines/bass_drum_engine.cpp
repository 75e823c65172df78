/*
 * Renders two models of a bass drum from the same controls. One DrumCourse goes to both: the
 * analog model fills out, which the overdrive then reworks in place, and the synthetic model fills
 * aux. Each has one path that holds a steady tone while nobody strikes, and one where a strike
 * reloads counters and envelopes that run on over later calls. Envelopes and levels pass through
 * follow() or a ParameterRamp, whose stored values carry on from call to call.
 */
#include "common/oscillators/engines/bass_drum_engine.h"

#include <cmath>

namespace quenna
{
// Down is softer than up.
static float lopsided(float x)
{
    // However far x goes down, the result stays above -0.7: -1 gives -1.4 / 3, about -0.47.
    return x < 0.f ? 1.4f * x / (1.f - 2.f * x) : x;
}

// Share of the way to the sound, for each sample.
static float smoothness(const DrumCourse& course)
{
    return std::min(4.f * course.frequency * semitones_to_ratio(108.f * course.tone), 1.f);
}

float AnalogBassDrum::bent(float frequency, float self_bend, float pulse_bend) const
{
    // Adding 0.7, the lower limit of lopsided(), keeps this from going below 0, so the swing can
    // only raise the pitch.
    const float by_swing = 0.08f * self_bend * (lopsided(10.f * swing - 1.f) + 0.7f);
    return std::clamp(frequency * (1.f + pulse_bend + by_swing), 0.f, 0.4f);
}

void AnalogBassDrum::hold(const DrumCourse& course, float self_bend, float* out, int size)
{
    const float follows = smoothness(course);
    ParameterRamp levels(level, held_level(course), size);
    for (int i = 0; i < size; ++i) {
        phase += bent(course.frequency, self_bend, 0.f);
        if (phase >= 1.f) phase -= 1.f;
        const float now = levels.next();
        swing = now * fast_cos_2pi(phase);
        follow(smooth, now * fast_sin_2pi(phase), follows);
        out[i] = smooth;
    }
}

void AnalogBassDrum::render(const DrumCourse& course, float pulse_bend, float self_bend, float* out, int size)
{
    if (course.never_stops()) return hold(course, self_bend, out, size);
    if (course.is_struck()) {
        pulse.strike();
        bend_left = 288;
        swing = 0.f;
    }
    const float q = 1500.f * semitones_to_ratio(80.f * course.decay), gain = 0.001f / course.frequency;
    const float leak = 0.08f * (course.tone + 0.25f), follows = smoothness(course);
    constexpr float softness = 1.f / 4.8f;

    for (int i = 0; i < size; ++i) {
        const float strike = pulse.next(0.8958333f);
        follow(smooth_pulse, strike, softness);
        const float edge = lopsided(strike - smooth_pulse + 0.044f * strike);

        const bool is_bent = bend_left > 0;
        // After a strike rebound is 0 for 287 samples. The 288th sets it to -0.8, which gives the
        // skin a second push and then fades.
        if (is_bent)
            rebound = --bend_left == 0 ? -0.8f : 0.f;
        else
            rebound *= 0.9995833f;
        follow(smooth_bend, is_bent ? 1.f : 0.f, softness);

        const float f = bent(course.frequency, self_bend, 1.7f * pulse_bend * smooth_bend);
        // Damping is about 1 / (f * q) once that product is large, so the ring lasts about as long
        // at each pitch. At decay 0 and f = 0.001 it is 1 / 2.5.
        resonance.set_damping(tan_dirty(f), 1.f / (1.f + f * q));
        const auto skin = resonance.process(gain * (edge - 0.2f * rebound));
        // bent() reads this for the next sample, so the pitch follows the swing one sample late.
        swing = skin.low;
        follow(smooth, leak * edge + skin.band, follows);
        out[i] = smooth;
    }
}

void Overdrive::process(float drive, float* samples, int size)
{
    const float drive2 = drive * drive;
    const float before = 0.5f * drive - 0.5f * drive * drive2 + 24.f * drive * drive2 * drive2 * drive2;
    // At drive 1 before is 24 and this is 1 / soft_clip(24), so a peak of 1 stays at 1.
    const float after = 1.f / soft_clip((2.f - drive) * drive * (before - 0.33f) + 0.33f);
    ParameterRamp gains(gain_before, before, size), makeup(gain_after, after, size);
    for (int i = 0; i < size; ++i) samples[i] = makeup.next() * soft_clip(gains.next() * samples[i]);
}

float SyntheticBassDrum::wave(float dirt, SharedRandom& random)
{
    follow(jitter, random.next_float() - 0.5f, 0.002f);
    const float place = phase + dirt * jitter, p = place - std::floor(place);
    const float triangle = 4.f * std::min(p, 1.f - p) - 1.f;
    const float buzz = 2.f * triangle / (1.f + std::fabs(triangle)), sine = -fast_cos_2pi(p);
    return buzz + (1.f - dirt) * (sine - buzz) - 0.6f;
}

float SyntheticBassDrum::click_and_noise(SharedRandom& random)
{
    // While body_hold runs, click sinks; when it ends, click springs back up. Only such changes
    // are heard, because smooth_click is taken off below.
    const float target = body_hold == 0 ? 1.f : 0.f;
    follow(click, target, target > click ? 0.5f : 0.1f);
    follow(smooth_click, click, 0.04f);
    follow(noise, random.next_float(), 0.05f);
    follow(slow_noise, noise, 0.005f);
    return click_filter.process(click - smooth_click).low + noise - slow_noise;
}

void SyntheticBassDrum::render(const DrumCourse& course, const Attack& attack, SharedRandom& random,
                               float* out, int size)
{
    const float dirt = attack.dirt * std::max(1.f - 8.f * course.frequency, 0.f);
    const float follows = smoothness(course);
    const auto shaped = [](float x) { return 3.f * x / (2.f + std::fabs(x)); };
    ParameterRamp frequencies(frequency, course.frequency, size);

    if (course.never_stops()) {
        ParameterRamp levels(level, held_level(course) * course.decay, size);
        for (int i = 0; i < size; ++i) {
            phase += frequencies.next();
            if (phase >= 1.f) phase -= 1.f;
            const float now = levels.next();
            follow(smooth, -shaped(now * wave(dirt, random)) - 0.3f * now, follows);
            out[i] = smooth;
        }
        return;
    }

    if (course.is_struck()) {
        bend = 1.f;
        body = transient = 0.3f + 0.7f * accent;
        body_hold = 48;
        start_hold = 62;
    }
    const float bend_kept = 1.f - 1.f / (384.f * (1.f + 4.f * attack.bending * attack.bending));
    // The body falls to 1 / e in about 960 samples at decay 0, and in 32 times as many at decay 1.
    const float body_kept = 1.f - semitones_to_ratio(-60.f * course.decay * course.decay) / 960.f;
    for (int i = 0; i < size; ++i) {
        // Taken even while the phase is held, or the ramp would end short of the new frequency.
        const float f = frequencies.next();
        if (start_hold > 0) {
            --start_hold;
            // A quarter of the way, triangle and sine both cross 0 on their way up.
            phase = 0.25f;
        }
        else {
            bend *= bend_kept;
            phase += std::min(f * (1.f + 3.5f * attack.bend * smooth_bend), 0.5f);
            if (phase >= 1.f) phase -= 1.f;
        }
        if (body_hold > 0)
            --body_hold;
        else {
            body *= body_kept;
            transient *= 0.99583334f;
        }
        follow(smooth_body, body, 0.1f);
        follow(smooth_transient, transient, 0.1f);
        follow(smooth_bend, bend, 0.1f);

        // wave() lies 0.6 too low, so shaped() treats its two halves differently. The 0.3 brings
        // back some balance: with a body of 1 the peaks are about -1.03 and 0.8.
        const float tone = shaped(smooth_body * wave(dirt, random)) + 0.3f * smooth_body;
        const float start = smooth_transient * course.tone * click_and_noise(random);
        follow(smooth, -tone - start, follows);
        out[i] = smooth;
    }
}

void BassDrumEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const float sharpness = p.harmonics, second_half = std::max(2.f * sharpness - 1.f, 0.f);
    const DrumCourse course = {p.trigger, note_to_frequency(p.note), p.timbre, p.morph};
    // The controls take turns: up to harmonics 0.25 the pulse bends the pitch more and more, from
    // there to 0.5 the swing does, and beyond that the drive below rises.
    analog.render(course, std::min(4.f * sharpness, 1.f), std::clamp(4.f * sharpness - 1.f, 0.f, 1.f), out,
                  size);
    overdrive.process(0.5f + 0.5f * second_half * std::max(1.f - 16.f * course.frequency, 0.f), out, size);

    const float dirt = course.never_stops() ? sharpness : 0.4f - 0.25f * p.morph * p.morph;
    synthetic.render(course, {dirt, std::min(2.f * sharpness, 1.f), second_half}, random, aux, size);
}
}
