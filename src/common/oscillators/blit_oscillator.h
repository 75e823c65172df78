#pragma once

#include "common/dsp/noise.h"
#include "common/dsp/unison.h"
#include "common/oscillators/oscillator.h"
#include "common/oscillators/steps.h"
#include "common/tuning/tuning_state.h"

// What the oscillators share whose waves are made of steps. A leaky integrator turns the impulses into edges,
// which so have hardly any aliases.
class AbstractBlitOscillator : public Oscillator
{
protected:
    using Oscillator::Oscillator;

    bool is_mono() const final { return unison.voices == 1; }

    static constexpr int max_voices = UnisonSpread::max_voices;

    enum CommonParameter
    {
        p_unison_detune = 5,
        p_unison_voices
    };

    void start_voices(int voices, const NoteStart&);      // and the channels from silence
    double first_step(int voice, const NoteStart&) const; // anywhere in half a cycle, unless it retriggers

    float samples_per_cycle(float pitch) const;
    float ratio(float semitones) const; // of the pitches that lie so far apart in this tuning

    // How far apart the voices lie in this block.
    void set_detuning(float pitch, float drift);
    // How long a cycle of the voice lasts when sync lifts it by so many semitones,
    // in cycles of the played note.
    float cycle_length(int voice, float sync) const;
    f4 cycle_lengths(int first_voice, float sync, float least_in_hertz = 0.f); // of four voices
    static constexpr float shortest_in_hertz = 0.1f; // stored sounds rely on it, except those of Classic

    StepGains gains_of(int voice, bool stereo) const;
    GainsOf<f4> gains_of_four(int first_voice, bool stereo) const;
    StepBuffer begin_steps(bool stereo) const;
    // fall: of the wave, with each sample
    void finish_steps(const StepBuffer&, float keep, StepGains fall = {});
    // The share of its level that the integrator keeps from one sample to the next: less for high notes.
    // Whatever the note, sounds below some 25 Hz fade.
    float kept_by_integrator(float samples_per_cycle, float lost_in_cycle) const;

    UnisonSpread unison;

private:
    // In any scale and detuning, or the steps of one block might never end, and a voice might be silent for
    // minutes after a leap up.
    static constexpr float shortest_cycle = 0.01f, longest_cycle = 100.f;
    static constexpr float highest_synced_pitch = 156.f; // nobody hears more, and each step takes time
    void limit_cycles(float pitch);

    struct Channel
    {
        float unfinished[Impulse::length] = {}; // impulses that reach into the next block
        float level = 0.f;

        void finish(const float* impulses, float last_level);
    };

    Channel left, right;
    DriftNoise drift_noise[max_voices];
    // In this block:
    alignas(16) float detuning[max_voices] = {}; // semitones
    bool in_hertz = false;                       // or it follows the tuning
    TuningState::Centre centre{};
    float highest_sync = 0.f; // semitones, in equal temperament
    float shortest = 0.f;     // cycle, which is the limit in other scales

    struct KnownCycles // in equal temperament
    {
        f4 interval = f4::zero(), length = 1.f;
    };
    KnownCycles known_cycles[max_voices / 4];
};
