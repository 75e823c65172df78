#pragma once

#include "common/base/random.h"
#include "common/patch/mseg_model.h"
#include "engine/modulation/local_values.h"
#include "engine/modulation/modulation_source.h"

// An LFO with an envelope of its own: waveforms, noise, a step sequencer or a multi-segment envelope.
// Each voice has six, each scene has six, and the editor runs one to draw it.
class LfoModulationSource final : public ModulationSource
{
public:
    enum EnvelopeStage
    {
        env_delay = 1,
        env_attack,
        env_hold,
        env_decay,
        env_release,
        env_mseg_release, // the multi-segment envelope fades by itself
        env_held          // at the sustain level, or at 0 after the release
    };

    // values: of the voice or the scene, by scene index. All must live as long as the LFO is used.
    // An LFO for display starts at its start phase and draws the same noise each time.
    void assign(SoundContext&, const LFOStorage&, const ParameterValue* values, const StepSequencerStorage&,
                const MSEGStorage&, bool display = false);

    void attack() override;
    void release() override;
    void process_block() override;
    void pass_block(); // instead, while nobody listens: it goes on in less time, without a new output
    bool is_bipolar() const override { return true; }

    float envelope_value() const { return env_value; }
    EnvelopeStage envelope_stage() const { return env_stage; }

    // A step of the sequencer asks for it in this block.
    bool retriggers_amp_envelope() const { return retrigger_amp; }
    bool retriggers_filter_envelope() const { return retrigger_filter; }

private:
    int trigger_mode() const;
    double start_position(float start_phase) const;
    double cycles_of_song() const;
    void go_to(double cycles);

    void advance();
    float cycles_per_block() const;
    void begin_cycle(int shape);
    float wave(int shape);
    float noise_step();
    float noise_step(float colour);

    void start_envelope();
    void advance_envelope(int blocks);
    float envelope_wave(float deform, int deform_type);

    void enter_step(int step);
    void advance_step();
    float frozen_step();
    float step_wave(float x, float deform) const;

    LocalValues local;
    const LFOStorage* settings = nullptr;
    const StepSequencerStorage* sequence = nullptr;
    const MSEGStorage* mseg = nullptr;
    bool is_display = false;

    // The cycle
    bool has_phase = false;  // false until the first block or attack
    int passed_blocks = 0;   // since it was last brought up to date
    double phase = 0.;       // 0 to 1; as a float it would lag behind the song
    double cycle_count = 0.; // a whole number: what modulation makes of a rate knows no end
    float history[4] = {};   // of noise or steps, newest first
    MSEGEvaluatorState mseg_state;

    // The envelope
    EnvelopeStage env_stage = env_delay;
    float env_value = 0.f, env_phase = 0.f, env_release_start = 0.f;

    // Noise
    MinimalStandard random;
    float noise_out = 0.f, noise_first = 0.f;
    float held_noise = 0.f;

    // Steps
    int next_step = 0;
    int frozen_at = -1; // the step that a still-standing sequencer played last
    bool is_second_step = false;
    float step_speed = 1.f; // shuffle
    bool retrigger_amp = false, retrigger_filter = false;
};
