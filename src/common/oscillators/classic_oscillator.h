#pragma once

#include "common/dsp/smoothing.h"
#include "common/oscillators/blit_oscillator.h"

// From a pulse through a sawtooth to one an octave higher, with two pulse widths, a square an octave below,
// hard sync to the note and up to 16 detuned voices.
class ClassicOscillator final : public AbstractBlitOscillator
{
public:
    static const OscillatorDescription description;

    using AbstractBlitOscillator::AbstractBlitOscillator;

protected:
    void start_note(const NoteStart&) override;
    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) override;
    bool has_character() const override { return true; }

private:
    struct Widths
    {
        float first = 0.f, second = 0.f;
    };
    // Four steps, with the wave falling in between, last two periods of the note.
    struct Voice
    {
        double osc_state = 0., sync_state = 0.; // when the next step is due, and the next start in sync
        float last_level = 0.f;                 // where the wave will be just before that step
        float slope = 0.f;
        Widths widths; // of this cycle
        int state = 0; // the next step
    };
    struct Slopes;
    struct Wave;

    void aim_lags();
    void take_all_steps(NoteClock&, StepBuffer&, Slopes&);
    void take_steps(Voice&, const Wave&, float cycle, float reference_cycle, StepGains, NoteClock&,
                    StepBuffer&, Slopes&) const;

    Voice voices[max_voices];
    double slope_sum = 0.; // of all voices; it must not drift, however long a note is
    float unfinished_slopes[Impulse::length] = {};
    float pitch = 0.f;
    OnePoleLag<float> shape_lag, width1_lag, width2_lag, sub_lag, sync_lag; // one step for each block
};
