#pragma once

#include "common/base/random.h"
#include "common/dsp/smoothing.h"
#include "common/oscillators/blit_oscillator.h"
#include "common/oscillators/cut_filters.h"

// Noise with a pitch: twice in each cycle of the note the level jumps to a random one,
// which may resemble the last.
class SampleAndHoldOscillator final : public AbstractBlitOscillator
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
        double osc_state = 0., sync_state = 0.; // when the next step is due, and the next start in sync
        float last_value = 0.f;                 // that it holds now
        float pulse_width = 0.f;                // of this cycle
        int state = 0;                          // the half of the cycle that the next step starts
    };

    void aim_lags();
    void take_steps(int voice, NoteClock&, StepBuffer&);
    float next_value(float last_value, float correlation);

    Voice voices[max_voices];
    MinimalStandard noise;
    OnePoleLag<float> correlation_lag, width_lag, sync_lag; // one step for each block
    CutFilters cut_filters;
};
