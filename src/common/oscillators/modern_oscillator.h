#pragma once

#include "common/dsp/noise.h"
#include "common/dsp/unison.h"
#include "common/oscillators/oscillator.h"
#include "common/oscillators/synced_tone.h"

// Mixes a sawtooth, a pulse and a third wave, all without audible aliasing, with hard sync, phase modulation
// and up to 16 detuned voices. The third wave can come from one sub-oscillator an octave below instead.
class ModernOscillator final : public Oscillator
{
public:
    static const OscillatorDescription description;

    // The third parameter's deform_type.
    enum ModeWord
    {
        third_wave_mask = 15, // 0 triangle, 1 square, 2 sine
        sub_oscillator = 1024,
        sub_ignores_sync = 2048
    };

    using Oscillator::Oscillator;

protected:
    void start_note(const NoteStart&) override;
    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) override;
    bool has_character() const override { return true; }
    bool is_mono() const override { return unison.voices == 1; }

private:
    using Block = float[BLOCK_SIZE_OVERSAMPLED];

    struct Mix;

    // Softens the step where sync starts a wave anew.
    struct SyncStep
    {
        float previous_output = 0.f, held_value = 0.f;
        bool is_due = false;

        void soften(Block& wave, const ToneBlock&, bool synced);
    };

    double increment_of(float note, double part = 1.) const; // of its frequency
    void prepare(Mix&, bool fm, float fm_depth);
    void render_voices(const Mix&, float pitch, float drift, bool stereo);
    void render_sub_oscillator(const Mix&, float pitch, float drift, bool stereo);

    SyncedTone tones[UnisonSpread::max_voices], sub_tone;
    SyncStep sync_steps[UnisonSpread::max_voices];
    DriftNoise drift_noise[UnisonSpread::max_voices];
    UnisonSpread unison;
    OnePoleLag<double> saw_level, pulse_level, third_level, width_lag, fm_depth_lag;
    OnePoleLag<double> sync_lag; // semitones; one step for each block
};
