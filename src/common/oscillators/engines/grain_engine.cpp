/*
 * Makes formant sounds from oscillators that restart with the cycle of the note.
 * GrainEngine::render() maps the controls to a Course for each of the two oscillators, then takes
 * the constant offset out of both sounds. The oscillators glide from the last Course to the new
 * one. At each restart they evaluate their waveform just before and just after it and pass the
 * difference on as a band-limited step, so the waveform functions must be callable at exactly
 * those points.
 */
#include "common/oscillators/engines/grain_engine.h"

namespace quenna
{
namespace
{
// Where a sine is read to get the window: first a bell that gets longer, then one that leans to its start, at
// last a beginning at the top that fades ever faster.
float window_phase(float phase, float shape)
{
    const float position = 3.f * shape;
    const int kind = int(position);
    const float w = 1.f - (position - float(kind)), w3 = w * w * w;
    // Sine phases 0.75 to 1.75 lead from the bottom over the top and back. With shape at 0 the
    // phase runs 16 times as fast, so the bell takes a sixteenth of the cycle and then rests at
    // the bottom, which is silence.
    if (kind == 0) return std::min(phase * (1.f + 15.f * w3), 1.f) + 0.75f;
    if (kind == 1) {
        // The peak moves from 0.5, the symmetric bell that the first kind ends with, towards
        // 0.001. It never gets to 0, by which the next line would divide.
        const float peak = 0.001f + 0.499f * w3;
        return 0.75f + (phase < peak ? 0.5f * phase / peak : 0.5f + 0.5f * (phase - peak) / (1.f - peak));
    }
    const float rest = 1.f - w;
    return std::min(0.25f + phase * (0.5f + 14.5f * rest * rest * rest), 0.75f);
}

// The window goes from 0 to 1. The division by 1 + bleed keeps the result within -1 and 1 however
// much of the window is added.
float grains_at(float phase, float first, float second, float shape, float bleed)
{
    alignas(16) float sines[4];
    fast_sin_2pi(f4(window_phase(phase, shape), first, second, 0.f)).store(sines);
    return 0.25f * (sines[0] + 1.f) * (sines[1] + sines[2] + 2.f * bleed) / (1.f + bleed);
}

// Over each half the fade goes from 1 to 0, so the sound ends at -offset * contour wherever the
// formant is. For a mode between 0.333 and 0.666, offset is minus the sine's own starting value,
// so that the end of one half meets the start of the next.
float distorted_at(float phase, float half_phase, float formant_phase, float shape, float mode)
{
    const float shift = mode < 0.333f ? 0.25f + 1.5f * mode : 0.7495f - 0.75f * (mode - 0.33f);
    const float contour_phase = shape < 0.5f ? phase + 0.25f : phase + 0.5f * shape;
    alignas(16) float sines[4];
    fast_sin_2pi(f4(0.5f * half_phase + 0.25f, formant_phase + shift, shift, contour_phase)).store(sines);

    const float offset = mode < 0.333f ? 1.f : mode < 0.666f ? -sines[2] : 0.001f;
    float fade = 0.5f + 0.5f * sines[0], contour = sines[3];
    // Below the middle, shape brings in the second half of the cycle and bends the contour from
    // flat to a cosine. From 0.5 on it shifts the contour's phase instead; the two agree at 0.5.
    if (shape < 0.5f) {
        if (phase >= 0.5f) fade *= 2.f * shape;
        contour = 1.f + (contour - 1.f) * 2.f * shape;
    }
    return (fade * (sines[1] + offset) - offset) * contour;
}
}

void FormantGrainOscillator::render(const Course& to, float* out, int size)
{
    ParameterRamp frequency(now.frequency, std::min(to.frequency, 0.125f), size);
    ParameterRamp first_formant(now.formants[0], std::min(to.formants[0], 0.25f), size);
    ParameterRamp second_formant(now.formants[1], std::min(to.formants[1], 0.25f), size);
    ParameterRamp shape(now.shape, to.shape, size), bleed(now.bleed, to.bleed, size);
    auto& [first, second] = formant_phases;

    // Output runs one sample behind, so what was computed last is carried over to the next call.
    SampleWithEdges sample{0.f, next_sample};
    for (int i = 0; i < size; ++i) {
        sample.advance();
        const float step = frequency.next(), first_step = first_formant.next(),
                    second_step = second_formant.next();
        phase += step;
        if (phase >= 1.f) {
            phase -= 1.f;
            const float t = phase / step, until = 1.f - t;
            // Suppose a step of 0.1 took the phase to 1.03: t is 0.3, and the wrap came after 0.7
            // of the sample. The formants are advanced by just that part. The ramps must be read
            // here, before next() moves them on.
            const float before = grains_at(1.f, first + until * first_step, second + until * second_step,
                                           shape.subsample(until), bleed.subsample(until));
            const float after = grains_at(0.f, 0.f, 0.f, shape.next(), bleed.next());
            sample.step(after - before, t);
            first = t * first_step;
            second = t * second_step;
        }
        else {
            // Both branches move the ramps exactly once per sample, so that they arrive at their
            // targets.
            shape.next();
            bleed.next();
            first += first_step;
            second += second_step;
            // One subtraction is enough because the formant steps are limited to 0.25.
            if (first >= 1.f) first -= 1.f;
            if (second >= 1.f) second -= 1.f;
        }
        sample.next += grains_at(phase, first, second, shape.value(), bleed.value());
        out[i] = sample.now;
    }
    next_sample = sample.next;
}

void PhaseDistortionOscillator::render(const Course& to, float* out, int size)
{
    ParameterRamp frequency(now.frequency, std::min(to.frequency, 0.125f), size);
    ParameterRamp formant(now.formant, std::min(to.formant, 0.25f), size);
    ParameterRamp shape(now.shape, to.shape, size), mode(now.mode, to.mode, size);

    SampleWithEdges sample{0.f, next_sample};
    for (int i = 0; i < size; ++i) {
        sample.advance();
        // Twice the frequency, as half_phase wraps in the middle of the cycle and at its end.
        const float step = 2.f * frequency.next(), formant_step = formant.next();
        half_phase += step;
        if (half_phase >= 1.f) {
            half_phase -= 1.f;
            const float t = half_phase / step, until = 1.f - t;
            const float before =
                distorted_at(is_second_half ? 1.f : 0.5f, 1.f, formant_phase + until * formant_step,
                             shape.subsample(until), mode.subsample(until));
            const float after =
                distorted_at(is_second_half ? 0.f : 0.5f, 0.f, 0.f, shape.next(), mode.next());
            sample.step(after - before, t);
            formant_phase = t * formant_step;
            // Only now, since before and after both depend on which half is ending.
            is_second_half = !is_second_half;
        }
        else {
            shape.next();
            mode.next();
            formant_phase += formant_step;
            if (formant_phase >= 1.f) formant_phase -= 1.f;
        }
        const float phase = 0.5f * half_phase + (is_second_half ? 0.5f : 0.f);
        sample.next += distorted_at(phase, half_phase, formant_phase, shape.value(), mode.value());
        out[i] = sample.now;
    }
    next_sample = sample.next;
}

void GrainEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const float frequency = note_to_frequency(p.note), formant = note_to_frequency(24.f + 84.f * p.timbre);
    const float interval = semitones_to_ratio(48.f * p.harmonics - 24.f);
    const float bleed = std::max(1.f - 2.f * p.harmonics, 0.f);
    // Draws the window towards 0.33, the symmetric bell, as the note rises, and holds it there
    // from 1/24 cycle per sample, which is 2 kHz. At 1 kHz a Morph of 1 still gives 0.665.
    const float shape = 0.33f + (p.morph - 0.33f) * std::max(1.f - 24.f * frequency, 0.f);
    grains.render({frequency, {formant, formant * interval}, shape, bleed * (2.f - bleed)}, out, size);
    // This formant is counted from the note, up to eight octaves above it, while those of the
    // grains don't depend on it.
    distortion.render({frequency, note_to_frequency(p.note + 96.f * p.timbre), p.morph, p.harmonics}, aux,
                      size);

    // Below the fundamental, so that the offset goes and the note stays.
    const float lowest = tan_dirty(0.3f * frequency);
    out_without_offset.set(lowest);
    aux_without_offset.set(lowest);
    for (int i = 0; i < size; ++i) {
        out[i] = out_without_offset.high_pass(out[i]);
        aux[i] = aux_without_offset.high_pass(aux[i]);
    }
}
}
