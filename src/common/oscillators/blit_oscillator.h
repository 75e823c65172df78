#pragma once

#include "common/dsp/noise.h"
#include "common/dsp/unison.h"
#include "common/oscillators/oscillator.h"

// The course of time in one block, in cycles of the played note. Frequency modulation bends it for all
// voices.
class NoteClock
{
public:
    NoteClock(float samples_per_cycle, const float* fm_source, float fm_depth); // the source may be null

    float cycles() const { return length; } // that the block lasts
    float sample_at(float time) { return modulated ? modulated_sample_at(time) : time * samples_per_cycle; }

private:
    float modulated_sample_at(float time);

    bool modulated;
    float samples_per_cycle, length;
    int latest = 0;                          // the sample that was found last: the next is seldom far
    float start[BLOCK_SIZE_OVERSAMPLED + 1]; // of each sample
};

// The steps of one block. Each is written as an impulse of twelve samples, placed exactly between two of
// them.
struct StepBuffer
{
    static constexpr int impulse_length = 12, length = BLOCK_SIZE_OVERSAMPLED + impulse_length;

    alignas(16) float left[length];
    alignas(16) float right[length]; // stereo only
    const bool stereo;

    explicit StepBuffer(bool stereo) : stereo(stereo) {}
    void add(float sample, float left_height, float right_height);
};

// What the oscillators share whose waves are made of steps. A leaky integrator turns the impulses into edges,
// which so have hardly any aliases.
class AbstractBlitOscillator : public Oscillator
{
protected:
    using Oscillator::Oscillator;

    static constexpr int max_voices = UnisonSpread::max_voices;
    static constexpr float highest_pitch = 148.f;

    void start_voices(int voices, bool nonzero_init_drift); // and the channels from silence

    float samples_per_cycle(float pitch) const;
    float ratio(float semitones) const; // of the pitches that lie so far apart in this tuning

    // How far apart the voices lie in this block.
    void set_detuning(Parameter&, float pitch, float drift);
    // How long a cycle of the voice lasts, so many semitones above its own pitch, in cycles of the played
    // note.
    float cycle_length(int voice, float semitones_above, float shortest) const;

    StepBuffer begin_steps(bool stereo) const;
    void finish_steps(const StepBuffer&, float leak);
    // The share of its level that the integrator keeps from one sample to the next: less for high notes.
    float leak_at(float pitch, float kept_in_quarter_cycle) const;

    UnisonSpread unison;
    DriftNoise drift_noise[max_voices];

private:
    struct Channel
    {
        float unfinished[StepBuffer::impulse_length] = {}; // impulses that reach into the next block
        float level = 0.f;

        void integrate(const float* impulses, float keep, float* out);
    };

    Channel left, right;
    float detune = 0.f, drift = 0.f; // semitones
    float absolute_factor = 0.f;     // 0: detuned in semitones, else in hertz
};
