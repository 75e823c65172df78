#include "common/oscillators/blit_oscillator.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/lanes.h"
#include "common/dsp/tables.h"
#include "common/storage/storage.h"

#include <algorithm>

// ---- Steps

StepGains AbstractBlitOscillator::gains_of(int voice, bool stereo) const
{
    const float all = unison.attenuation;
    return {stereo ? all * unison.gain_left[voice] : all, all * unison.gain_right[voice]};
}

StepBuffer AbstractBlitOscillator::begin_steps(bool stereo) const
{
    StepBuffer steps(stereo);
    auto begin = [](float* to, const Channel& channel) {
        std::copy_n(channel.unfinished, Impulse::length, to);
        std::fill_n(to + Impulse::length, BLOCK_SIZE_OVERSAMPLED, 0.f);
    };
    begin(steps.left, left);
    if (stereo) begin(steps.right, right);
    return steps;
}

namespace
{
// Each sample is the one before it times what is kept, plus its impulses. Done for four at a time.
struct LeakyIntegrator
{
    float keep, keep2;
    f4 kept;

    explicit LeakyIntegrator(float keep)
        : keep(keep), keep2(keep * keep), kept(keep, keep2, keep2 * keep, keep2 * keep2)
    {
    }

    void integrate(const float* impulses, f4& level, float* out) const
    {
        f4 sum = f4::load(impulses);
        sum += keep * shift_lanes<1>(sum);
        sum += keep2 * shift_lanes<2>(sum);
        const f4 now = sum + kept * level;
        now.store(out);
        level = last_lane_everywhere(now);
    }
};
}

void AbstractBlitOscillator::finish_steps(const StepBuffer& steps, float keep)
{
    const LeakyIntegrator integrator(keep);
    f4 level_left = left.level, level_right = right.level;
    if (steps.stereo) // both in one loop, as each sample waits for the one before
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
            integrator.integrate(steps.left + i, level_left, output_left + i);
            integrator.integrate(steps.right + i, level_right, output_right + i);
        }
    else
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4)
            integrator.integrate(steps.left + i, level_left, output_left + i);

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

// Whatever the note, sounds below some 25 Hz fade.
float AbstractBlitOscillator::leak_at(float pitch, float log2_kept_in_quarter_cycle) const
{
    const float always = 1.f - 40.f * storage->samplerate_inv;
    const float quarters =
        4.f * std::min(ratio(pitch) * float(midi_0_frequency) * float(storage->dsamplerate_os_inv), 1.f);
    return std::min(always * always, fast_exp2(log2_kept_in_quarter_cycle * quarters));
}

// ---- Voices

void AbstractBlitOscillator::start_voices(int voices, const NoteStart& start)
{
    left = right = {};
    unison.set_voices(voices_of(start, voices));
    for (int i = 0; i < unison.voices; ++i) drift_noise[i].start(start.adrift);
}

double AbstractBlitOscillator::first_step(int voice, const NoteStart& start) const
{
    if (start.from_zero) return 0.;
    const float spread = osc_storage->p[p_unison_detune].apply_extended_range(value(p_unison_detune));
    return 0.5 * storage->rand_01() / ratio(spread * unison.detune(voice));
}

float AbstractBlitOscillator::samples_per_cycle(float pitch) const
{
    return std::max(1.f, float(storage->dsamplerate_os / midi_0_frequency) *
                             storage->note_to_pitch_inverse(pitch));
}

float AbstractBlitOscillator::ratio(float semitones) const
{
    const TuningState::Centre centre = storage->tuning_centre();
    return storage->note_to_pitch(centre.note + semitones) / centre.pitch;
}

void AbstractBlitOscillator::set_detuning(float pitch, float drift_amount)
{
    Parameter& parameter = osc_storage->p[p_unison_detune];
    drift = drift_amount;
    centre = storage->tuning_centre();
    detune = parameter.apply_extended_range(value(p_unison_detune));
    absolute_factor =
        parameter.absolute ? storage->note_to_pitch_inverse_ignoring_tuning(pitch) * 16.f / 0.9443f : 0.f;
}

float AbstractBlitOscillator::cycle_length(int voice, float semitones_above, float shortest) const
{
    float detuning = drift_noise[voice].last * drift;
    if (unison.voices > 1) detuning += detune * unison.detune(voice);
    if (absolute_factor == 0.f) {
        constexpr float shortest_of_scales = 0.01f; // or the steps of one block might never end
        return std::max(shortest_of_scales,
                        storage->note_to_pitch_inverse(centre.note + semitones_above + detuning) *
                            centre.pitch);
    }
    return std::max(shortest, storage->note_to_pitch_inverse_ignoring_tuning(detuning * absolute_factor +
                                                                             semitones_above));
}
