/*
 * Mixes a square with a notched sawtooth for one sound and takes the difference of two hard-synced
 * oscillators for the other. The engine turns its parameters into targets, and the oscillators
 * ramp towards them over the call. Each wave is read from a phase between 0 and 1. Where it jumps
 * or turns between two samples, that moment is worked out as a share of a sample, to correct the
 * samples around it. Output therefore runs one sample late, and the pending sample is kept for the
 * next call.
 */
#include "common/oscillators/engines/virtual_analog_engine.h"

#include <cmath>

namespace quenna
{
// A pulse needs two samples at least, up and down.
static f4 fitting_width(f4 width, f4 frequency)
{
    // The bounds lie two samples' worth of phase from either end: at frequency 0.1, a width of
    // 0.05 becomes 0.2. From 0.25 on they would cross, so the middle is taken.
    return select(frequency >= 0.25f, 0.5f, min(max(width, 2.f * frequency), 1.f - 2.f * frequency));
}

void ShapeSyncOscillators::render(const Course& to, f4* out, int size)
{
    const f4 highest = min(to.frequency, 0.25f);
    Ramp<f4> master_step(now.master_frequency, min(to.master_frequency, 0.25f), size);
    Ramp<f4> phase_step(now.frequency, highest, size);
    Ramp<f4> pulse_width(now.pulse_width, fitting_width(to.pulse_width, highest), size);
    Ramp<f4> shape(now.shape, to.shape, size);

    BandLimited<f4> sample{0.f, next_sample};
    for (int i = 0; i < size; ++i) {
        sample.advance();
        const f4 master = master_step.next(), step = phase_step.next(), width = pulse_width.next();
        // Shape 0 leaves only the triangle, 0.5 the plain rise and 1 only the pulse. At 0.75 the
        // wave is half sawtooth, half pulse.
        const f4 s = 2.f * shape.next(), pulse = max(s - 1.f, 0.f), triangle = max(1.f - s, 0.f);
        const f4 rise = 1.f / width, fall = 1.f / (1.f - width), corner = (rise + fall) * step * triangle;
        const auto wave = [=](f4 p) {
            const f4 beyond = p >= width;
            const f4 bent = select(beyond, (1.f - p) * fall, p * rise);
            const f4 straight = p + pulse * ((beyond & f4(1.f)) - p);
            return straight + triangle * (bent - straight);
        };

        // Where the master's cycle ends within this sample, the wave falls to its beginning.
        master_phase += master;
        const f4 starts_over = master_phase >= 1.f;
        f4 since_start = 0.f, may_turn = f4(0.f) == 0.f;
        if (any(starts_over)) {
            master_phase -= starts_over & f4(1.f);
            // Share of this sample that lies after the restart: if the master steps by 0.1 and
            // lands on 1.04, it is 0.4. The lower bound keeps a lane with a step of 0 from
            // dividing by it.
            since_start = master_phase / max(master, 1e-9f);
            const f4 last = phase + (1.f - since_start) * step, is_past = last >= 1.f;
            sample.step(starts_over & -wave(last - (is_past & f4(1.f))), starts_over & since_start);
            // In a lane that starts over, a turn counts only if it came before the restart; a
            // later one belongs to the cycle that was cut off.
            may_turn = select(starts_over, is_past | (select(high, 0.f, last >= width)), may_turn);
        }

        // The edge in the middle of the wave, and its end
        phase += step;
        const f4 at_edge = may_turn & select(high, 0.f, phase >= width);
        if (any(at_edge)) {
            // The edge moves too, so the gap closes by the step plus what the width has lost since
            // the last sample. The mask makes t 0 in lanes without an edge.
            const f4 t = at_edge & ((phase - width) / (previous_width - width + step));
            sample.step(at_edge & pulse, t);
            sample.bend(at_edge & -corner, t);
            high = high | at_edge;
        }
        const f4 at_end = may_turn & high & (phase >= 1.f);
        if (any(at_end)) {
            phase -= at_end & f4(1.f);
            const f4 t = at_end & (phase / step);
            // The wave falls from 1 - triangle to 0 here; a pure triangle is already at 0 and only
            // bends.
            sample.step(at_end & (triangle - 1.f), t);
            sample.bend(at_end & corner, t);
            high = select(at_end, 0.f, high);
        }
        // Has to follow the turns above, which still need the old cycle's phase.
        phase = select(starts_over, since_start * step, phase);
        high = select(starts_over, 0.f, high);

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
    ParameterRamp pulse_width(now.pulse_width, fitting_width(to.pulse_width, highest).first(), size);
    ParameterRamp shape(now.shape, to.shape, size);

    SampleWithEdges sample{0.f, next_sample};
    for (int i = 0; i < size; ++i) {
        sample.advance();
        const float step = phase_step.next(), width = pulse_width.next(), triangle = shape.next();
        const float sawtooth = 1.f - triangle;
        const float rise = 1.f / width, fall = 1.f / (1.f - width);
        const float bend = (rise + fall) * step * triangle;

        phase += step;
        // Takes one turn per sample: if the edge is found, the end waits for the next sample.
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
    // Harmonics 0.75 gives position 2 and so 12 semitones up, 0.25 the same down. The 24 stands
    // twice so that position 4 still has a right neighbour.
    const float interval = look_up(intervals, 4.f * std::fabs(2.f * harmonics - 1.f));
    return std::copysign(interval, harmonics - 0.5f);
}

void VirtualAnalogEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const float other_note = p.note + detune_semitones(p.harmonics), sync = 48.f * p.timbre * p.timbre;
    const float frequency = note_to_frequency(p.note), other_frequency = note_to_frequency(other_note);

    const float pair_width = std::clamp(0.5f + 1.46f * (p.morph - 0.66f), 0.5f, 0.995f);
    const float pair_shape = std::min(1.5f * p.morph, 1.f);
    // Up to timbre 0.5 the square keeps its master's frequency and only widens. From there its
    // sync climbs to 48 semitones at 1, a ratio of 16.
    const float beyond_half = std::max(p.timbre - 0.5f, 0.f), square_sync = 192.f * beyond_half * beyond_half;
    const float square_width = std::clamp(1.3f * p.timbre - 0.15f, 0.005f, 0.5f);
    const float square_gain = std::min(8.f * p.timbre, 1.f);
    const f4 intervals = fast_exp2(f4(sync, sync, square_sync, 0.f) * (1.f / 12.f));
    const f4 masters(frequency, other_frequency, frequency, frequency);
    f4 synced_waves[longest_call]; // of the pair and the square
    synced.render({masters, masters * intervals, f4(pair_width, pair_width, square_width, 0.5f),
                   f4(pair_shape, pair_shape, 1.f, 0.f)},
                  synced_waves, size);

    const float saw_width =
        std::clamp(1.1f * (p.morph < 0.5f ? p.morph + 0.5f : 2.f - 2.f * p.morph), 0.005f, 1.f);
    const float saw_shape = std::clamp(10.f - 21.f * p.morph, 0.f, 1.f);
    const float saw_gain = std::clamp(8.f - 8.f * p.morph, 0.02f, 1.f);
    saw.render({other_frequency, saw_width, saw_shape}, out, size);

    // The louder of the two gets its full level. saw_gain is at least 0.02, so the divisor can't
    // be 0: at timbre 0 and morph 1 the sawtooth still heads for 0.5.
    const float loudest = std::max(saw_gain, square_gain);
    ParameterRamp square_now(square_level, 0.3f * square_gain / loudest, size);
    ParameterRamp saw_now(saw_level, 0.5f * saw_gain / loudest, size);
    for (int i = 0; i < size; ++i) {
        alignas(16) float waves[4];
        synced_waves[i].store(waves);
        out[i] = out[i] * saw_now.next() + waves[2] * square_now.next();
        aux[i] = 0.5f * (waves[1] - waves[0]);
    }
}
}
