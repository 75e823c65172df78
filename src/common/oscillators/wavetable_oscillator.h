#pragma once

#include "common/dsp/smoothing.h"
#include "common/oscillators/blit_oscillator.h"

class DenseSteps;

// Plays the wavetable of its slot as a staircase, one table in each cycle, and morphs between the tables. The
// slices of a sample are played one after the other; then the number of voices is the number of passes.
class WavetableOscillator final : public AbstractBlitOscillator
{
public:
    static const OscillatorDescription description;

    using AbstractBlitOscillator::AbstractBlitOscillator;

protected:
    void start_note(const NoteStart&) override;
    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) override;

private:
    struct Voice
    {
        double osc_state = 0.; // when the next step is due
        float last_level = 0.f;
        int state = 0; // the sample that the next step leads to
        // Of this cycle:
        int mip_level = 0;
        float formant = 1.f; // the share in which the table is played; its last sample is held for the rest
        float skew_h = 0.f;
    };
    struct Course;
    struct Staircase;

    void aim_lags();
    float position() const;
    void follow_table(float samples_per_cycle);
    bool begin_cycle(Voice&, const Course&);
    void render_voices(NoteClock&, StepBuffer&, const Course&);
    bool play_cycle(Voice&, float cycle, const Course&, NoteClock&, DenseSteps&);
    template <class Levels>
    static void play_evenly(Voice&, const Staircase&, NoteClock&, DenseSteps&, Levels levels_at);
    static void play_unevenly(Voice&, const Staircase&, NoteClock&, DenseSteps&);

    Voice voices[max_voices];
    OnePoleLag<float> morph_lag, skew_v_lag, saturate_lag, skew_h_lag; // one step for each block
    float last_position = 0.f;                                         // among the tables
    int table_size = 0;                                                // that the voices are in
    int slice = 0, passes = 0;
};
