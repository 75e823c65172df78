#include "common/oscillators/engines/virtual_analog_engine.h"

#include <cmath>

namespace quenna
{
// A pulse needs two samples at least, up and down.
static float fitting_width(float width, float frequency)
{
    return frequency >= 0.25f ? 0.5f : std::min(std::max(width, 2.f * frequency), 1.f - 2.f * frequency);
}

void ShapeSyncOscillator::render(const Course& to, float* out, int size)
{
    const float highest = std::min(to.frequency, 0.25f);
    ParameterRamp master_step(now.master_frequency, std::min(to.master_frequency, 0.25f), size);
    ParameterRamp phase_step(now.frequency, highest, size);
    ParameterRamp pulse_width(now.pulse_width, fitting_width(to.pulse_width, highest), size);
    ParameterRamp shape(now.shape, to.shape, size);

    SampleWithEdges sample{0.f, next_sample};
    for (int i = 0; i < size; ++i) {
        sample.advance();
        const float master = master_step.next(), step = phase_step.next(), width = pulse_width.next();
        const float s = shape.next();
        const float pulse = std::max(2.f * s - 1.f, 0.f), triangle = std::max(1.f - 2.f * s, 0.f);
        const float rise = 1.f / width, fall = 1.f / (1.f - width);
        const float bend = (rise + fall) * step * triangle;
        const auto wave = [=](float p) {
            const bool beyond = p >= width;
            const float bent = beyond ? 1.f - (p - width) * fall : p * rise;
            const float sawtooth_or_pulse = p + pulse * ((beyond ? 1.f : 0.f) - p);
            return sawtooth_or_pulse + triangle * (bent - sawtooth_or_pulse);
        };

        // The master's cycle ends within this sample: the wave falls to its beginning.
        bool starts_over = false, passes_edge = false;
        float since_start = 0.f;
        master_phase += master;
        if (master_phase >= 1.f) {
            master_phase -= 1.f;
            starts_over = true;
            since_start = master_phase / master;
            float last = phase + (1.f - since_start) * step;
            passes_edge = last >= 1.f || (!high && last >= width);
            if (last >= 1.f) last -= 1.f;
            sample.step(-wave(last), since_start);
        }

        phase += step;
        while (passes_edge || !starts_over) {
            if (!high) {
                if (phase < width) break;
                const float t = (phase - width) / (previous_width - width + step);
                sample.step(pulse, t);
                sample.bend(-bend, t);
                high = true;
            }
            if (phase < 1.f) break;
            phase -= 1.f;
            const float t = phase / step;
            sample.step(triangle - 1.f, t);
            sample.bend(bend, t);
            high = false;
        }
        if (starts_over) {
            phase = since_start * step;
            high = false;
        }

        sample.next += wave(phase);
        previous_width = width;
        out[i] = 2.f * sample.now - 1.f;
    }
    next_sample = sample.next;
}

void NotchSawOscillator::render(const Course& to, float* out, int size)
{
    constexpr float top = 1.2f; // of the notch
    const float highest = std::min(to.frequency, 0.25f);
    ParameterRamp phase_step(now.frequency, highest, size);
    ParameterRamp pulse_width(now.pulse_width, fitting_width(to.pulse_width, highest), size);
    ParameterRamp shape(now.shape, to.shape, size);

    SampleWithEdges sample{0.f, next_sample};
    for (int i = 0; i < size; ++i) {
        sample.advance();
        const float step = phase_step.next(), width = pulse_width.next(), triangle = shape.next();
        const float sawtooth = 1.f - triangle;
        const float rise = 1.f / width, fall = 1.f / (1.f - width);
        const float bend = (rise + fall) * step * triangle;

        phase += step;
        if (!high && phase >= width) {
            const float t = (phase - width) / (previous_width - width + step);
            sample.step((top - width) * sawtooth, t);
            sample.bend(-bend, t);
            high = true;
        }
        else if (phase >= 1.f) {
            phase -= 1.f;
            const float t = phase / step;
            sample.step(-top * sawtooth, t);
            sample.bend(bend, t);
            high = false;
        }

        const bool beyond = phase >= width;
        sample.next += (beyond ? top : phase) * sawtooth +
                       (beyond ? 1.f - (phase - width) * fall : phase * rise) * triangle;
        previous_width = width;
        out[i] = (2.f * sample.now - 1.f) / top;
    }
    next_sample = sample.next;
}

// Fifths and octaves have a place of their own on the way to two octaves.
static float detune_semitones(float harmonics)
{
    constexpr float intervals[] = {0.f, 7.f, 12.f, 19.f, 24.f, 24.f};
    const float position = 4.f * std::fabs(2.f * harmonics - 1.f);
    const int whole = int(position);
    const float interval =
        intervals[whole] + (position - float(whole)) * (intervals[whole + 1] - intervals[whole]);
    return std::copysign(interval, harmonics - 0.5f);
}

void VirtualAnalogEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const float other_note = p.note + detune_semitones(p.harmonics), sync = 48.f * p.timbre * p.timbre;
    const float frequency = note_to_frequency(p.note), other_frequency = note_to_frequency(other_note);

    const float pair_width = std::clamp(0.5f + 1.46f * (p.morph - 0.66f), 0.5f, 0.995f);
    const float pair_shape = std::min(1.5f * p.morph, 1.f);
    first.render({frequency, note_to_frequency(p.note + sync), pair_width, pair_shape}, out, size);
    second.render({other_frequency, note_to_frequency(other_note + sync), pair_width, pair_shape}, aux, size);
    for (int i = 0; i < size; ++i) aux[i] = 0.5f * (aux[i] - out[i]);

    const float beyond_half = std::max(p.timbre - 0.5f, 0.f);
    const float square_sync = 192.f * beyond_half * beyond_half;
    const float square_width = std::clamp(1.3f * p.timbre - 0.15f, 0.005f, 0.5f);
    const float square_gain = std::min(8.f * p.timbre, 1.f);
    float square_wave[longest_call];
    square.render({frequency, note_to_frequency(p.note + square_sync), square_width, 1.f}, square_wave, size);

    const float saw_width =
        std::clamp(1.1f * (p.morph < 0.5f ? p.morph + 0.5f : 2.f - 2.f * p.morph), 0.005f, 1.f);
    const float saw_shape = std::clamp(10.f - 21.f * p.morph, 0.f, 1.f);
    const float saw_gain = std::clamp(8.f - 8.f * p.morph, 0.02f, 1.f);
    saw.render({other_frequency, saw_width, saw_shape}, out, size);

    const float loudest = std::max(saw_gain, square_gain);
    ParameterRamp square_now(square_level, 0.3f * square_gain / loudest, size);
    ParameterRamp saw_now(saw_level, 0.5f * saw_gain / loudest, size);
    for (int i = 0; i < size; ++i) out[i] = out[i] * saw_now.next() + square_wave[i] * square_now.next();
}
}
