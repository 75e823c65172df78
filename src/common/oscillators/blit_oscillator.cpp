/*
 * Turns impulses that a derived oscillator places into a wave, and works out how long the cycles
 * of its detuned voices last. start_voices() comes first in a note, as the rest goes by its voice
 * count. In each block set_detuning() must run before cycle lengths are asked for. The derived
 * class then takes a buffer from begin_steps(), adds its impulses and hands it to finish_steps(),
 * which integrates it into the output. The tails of impulses and the integrator's level go on from
 * block to block in the two channels.
 */
#include "common/oscillators/blit_oscillator.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/lanes.h"
#include "common/dsp/tables.h"

#include <algorithm>
#include <limits>

// ---- Steps

StepGains AbstractBlitOscillator::gains_of(int voice, bool stereo) const
{
    const float all = unison.attenuation;
    return {stereo ? all * unison.gain_left[voice] : all, all * unison.gain_right[voice]};
}

GainsOf<f4> AbstractBlitOscillator::gains_of_four(int first, bool stereo) const
{
    // In mono each voice has the same gain, whatever its place between the channels.
    const f4 all = unison.attenuation;
    if (!stereo) return {all, all};
    return {all * f4::load_unaligned(unison.gain_left + first),
            all * f4::load_unaligned(unison.gain_right + first)};
}

StepBuffer AbstractBlitOscillator::begin_steps(bool stereo) const
{
    StepBuffer steps(stereo);
    auto begin = [](float* to, const Channel& channel) {
        // What the last block's impulses left over comes first, then zeros, so new impulses can
        // simply be added on top.
        std::copy_n(channel.unfinished, Impulse::length, to);
        std::fill_n(to + Impulse::length, BLOCK_SIZE_OVERSAMPLED, 0.f);
    };
    begin(steps.left, left);
    if (stereo) begin(steps.right, right);
    return steps;
}

namespace
{
// Each sample is the one before it times what is kept, plus its impulses and minus what the wave falls. Done
// for eight at a time: then the level, which each waits for, takes one step and not eight.
struct LeakyIntegrator
{
    // kept is what remains of a level after one to four samples, kept_later after five to eight.
    f4 keep, keep2, keep4, kept, kept_later;

    explicit LeakyIntegrator(float k)
        : keep(k), keep2(k * k), keep4(keep2 * keep2), kept(k, k * k, k * k * k, k * k * k * k),
          kept_later(kept * keep4)
    {
    }

    // Leaky sum of four samples in two moves: first each takes in its neighbour, then the pair
    // before. With keep at 0.5, 1 0 0 0 becomes 1 0.5 0 0 and then 1 0.5 0.25 0.125.
    f4 sum_up(f4 sum) const
    {
        sum += keep * shift_lanes<1>(sum);
        return sum + keep2 * shift_lanes<2>(sum);
    }
    void integrate(const float* impulses, f4 fall, f4& level, float* out) const
    {
        const f4 early = sum_up(f4::load(impulses) - fall), late = sum_up(f4::load(impulses + 4) - fall);
        const f4 both = late + kept * last_lane_everywhere(early);
        (early + kept * level).store(out);
        const f4 end = both + kept_later * level;
        end.store(out + 4);
        // The last sample goes into all lanes, since the next eight each need it, times their own
        // power of keep.
        level = last_lane_everywhere(end);
    }
};
}

void AbstractBlitOscillator::finish_steps(const StepBuffer& steps, float keep, StepGains fall)
{
    const LeakyIntegrator integrator(keep);
    const f4 fall_left = fall.left, fall_right = fall.right;
    f4 level_left = left.level, level_right = right.level;
    if (steps.stereo) // both in one loop, as each sample waits for the one before
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 8) {
            integrator.integrate(steps.left + i, fall_left, level_left, output_left + i);
            integrator.integrate(steps.right + i, fall_right, level_right, output_right + i);
        }
    else
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 8)
            integrator.integrate(steps.left + i, fall_left, level_left, output_left + i);

    left.finish(steps.left, level_left.first());
    if (steps.stereo)
        right.finish(steps.right, level_right.first());
    else
        right = left; // from where it goes on when the scene becomes wide
}

void AbstractBlitOscillator::Channel::finish(const float* impulses, float last_level)
{
    level = last_level;
    std::copy_n(impulses + BLOCK_SIZE_OVERSAMPLED, Impulse::length, unfinished);
}

// By the first terms of e^-x, as the loss is always small.
float AbstractBlitOscillator::kept_by_integrator(float samples_per_cycle, float lost_in_cycle) const
{
    // The greater of two losses counts. At 48 kHz the constant one keeps 0.99833 of each sample,
    // so a loss of 0.02005 in a cycle takes over only when the cycle is shorter than about 12
    // samples.
    const float always = 1.f - 40.f * storage->samplerate_inv, lost = lost_in_cycle / samples_per_cycle;
    return std::min(always * always, 1.f - lost + 0.5f * lost * lost);
}

// ---- Voices

void AbstractBlitOscillator::start_voices(int voices, const NoteStart& start)
{
    // Without this a new note would begin with the tails and the level of the last one.
    left = right = {};
    unison.set_voices(voices_of(start, voices));
    for (int i = 0; i < unison.voices; ++i) drift_noise[i].start(start.adrift);
}

double AbstractBlitOscillator::first_step(int voice, const NoteStart& start) const
{
    if (start.from_zero) return 0.;
    const float spread = osc_storage->p[p_unison_detune].apply_extended_range(value(p_unison_detune));
    // Half a cycle of this voice, not of the note: one tuned an octave up waits at most 0.25. The
    // lower bound on the ratio keeps the wait within 50 cycles of the note.
    return 0.5 * storage->rand_01() / std::max(ratio(spread * unison.detune(voice)), 1.f / longest_cycle);
}

// In other scales the number of a key says little about its pitch, so there the pitch itself has a limit.
float AbstractBlitOscillator::samples_per_cycle(float pitch) const
{
    const float samples = float(storage->dsamplerate_os / midi_0_frequency);
    const float shortest =
        storage->is_retuned() ? samples * storage->note_to_pitch_inverse_ignoring_tuning(highest_pitch) : 1.f;
    return std::max(shortest, samples * storage->note_to_pitch_inverse(pitch));
}

float AbstractBlitOscillator::ratio(float semitones) const
{
    const TuningState::Centre centre = storage->tuning_centre();
    return storage->note_to_pitch(centre.note + semitones) / centre.pitch;
}

void AbstractBlitOscillator::set_detuning(float pitch, float drift)
{
    Parameter& parameter = osc_storage->p[p_unison_detune];
    centre = storage->tuning_centre();
    // cycle_length() reads centre and in_hertz later, so they must belong to the same block as the
    // detuning.
    in_hertz = parameter.absolute;
    limit_cycles(pitch);
    // In hertz the spread depends on the pitch: this is what one unit of it amounts to in
    // semitones here, and drift is scaled alike.
    const float factor = in_hertz ? semitones_of_absolute(1.f, pitch) : 1.f;
    const float spread =
        unison.voices > 1 ? factor * parameter.apply_extended_range(value(p_unison_detune)) : 0.f;
    // Whole groups of four are written, even past the last voice. The array has room for that, and
    // a single voice gets no spread.
    for (int i = 0; i < unison.voices; i += 4) {
        const f4 place = unison.detune_offset + unison.detune_bias * (float(i) + f4(0.f, 1.f, 2.f, 3.f));
        (spread * place).store(detuning + i);
    }
    if (drift == 0.f) return;
    int chances[max_voices];
    rand15(chances, unison.voices);
    for (int i = 0; i < unison.voices; ++i) detuning[i] += factor * drift * drift_noise[i].step(chances[i]);
}

void AbstractBlitOscillator::limit_cycles(float pitch)
{
    // A note at 120 leaves 36 semitones of sync, so three octaves or an eighth of its cycle.
    highest_sync = highest_synced_pitch - pitch;
    shortest = shortest_cycle;
    if (!storage->is_retuned()) return;
    // Semitones set no sure limit in other scales, so there the length of the cycle is bounded
    // instead: that of the highest synced pitch, as a share of the played note's.
    highest_sync = std::numeric_limits<float>::infinity();
    const float shortest_in_samples = float(storage->dsamplerate_os / midi_0_frequency) *
                                      storage->note_to_pitch_inverse_ignoring_tuning(highest_synced_pitch);
    shortest = std::max(shortest, shortest_in_samples / samples_per_cycle(pitch));
}

float AbstractBlitOscillator::cycle_length(int voice, float sync) const
{
    const float interval = std::min(sync, highest_sync) + detuning[voice];
    // Hertz were turned into equal semitones, so they bypass the scale. Otherwise the interval is
    // counted from the centre of the tuning, as in ratio().
    const float length =
        in_hertz ? std::max(shortest_in_hertz, storage->note_to_pitch_inverse_ignoring_tuning(interval))
                 : storage->note_to_pitch_inverse(centre.note + interval) * centre.pitch;
    return limit_range(length, shortest, longest_cycle);
}

f4 AbstractBlitOscillator::cycle_lengths(int first, float sync, float least_in_hertz)
{
    if (in_hertz || !storage->is_retuned()) {
        const f4 interval = std::min(sync, highest_sync) + f4::load(detuning + first);
        // One entry for each group of four, made anew as soon as one of its intervals changes. An
        // interval of 12 gives 0.5. The initial entry, 0 and 1, is already a true pair.
        KnownCycles& known = known_cycles[first / 4]; // most voices keep theirs
        if (any(abs(interval - known.interval) > f4::zero()))
            known = {interval, clamp(fast_exp2(interval * (-1.f / 12.f)), shortest_cycle, longest_cycle)};
        // This limit stays out of the stored length: it can change with the pitch while the
        // interval remains the same.
        return max(known.length, in_hertz ? std::max(shortest, least_in_hertz) : shortest);
    }
    const auto length = [=, this](int voice) { return cycle_length(voice, sync); };
    return f4(length(first), length(first + 1), length(first + 2), length(first + 3));
}
