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
    struct Wave;

    // When something is due for four voices, in cycles of the note from the block's start. Doubles: floats
    // would put low notes out of tune.
    class DueTimes
    {
    public:
        DueTimes() = default;
        explicit DueTimes(const double (&times)[4]) : first(times[0], times[1]), last(times[2], times[3]) {}
        f4 in_block() const { return low_lanes(to_float(first), to_float(last)); }
        void move(f4 chosen, f4 to);
        void pass(double block, f4 put_off); // on to the next block
    private:
        d2 first = 0., last = 0.;
    };
    // Each has four steps, with the wave falling in between, in two periods of the note.
    struct FourVoices
    {
        DueTimes next_step, next_start; // the latter in sync
        f4 odd = f4::zero();            // whether the second or fourth step is next
        f4 late = f4::zero();           // whether the third or fourth is
        f4 last_level = f4::zero();     // where the wave will be just before that step
        f4 slope = f4::zero();
        f4 width1 = f4::zero(), width2 = f4::zero(); // of this cycle
    };

    void aim_lags();
    void take_all_steps(NoteClock&, StepBuffer&);
    void take_steps(int first_voice, const Wave&, NoteClock&, CollectedSteps&);
    void change_slopes(f4 samples, f4 changes, GainsOf<f4> gains);
    StepGains all_slopes(bool stereo) const;
    void delay_pitch(StepBuffer&, float steeper);
    void delay_slopes(StepBuffer&, float fall);

    FourVoices voices[max_voices / 4];
    struct // where they happen in this block
    {
        alignas(16) float left[StepBuffer::length] = {}, right[StepBuffer::length] = {};
    } slope_changes;
    int last_slope_change = -1; // its place; below 0: none
    StepGains slopes = {};      // of all voices, at the end of the last block
    float last_fall = 0.f;      // for each sample of the last block, where the slope is 1
    OnePoleLag<float> shape_lag, width1_lag, width2_lag, sub_lag, sync_lag; // one step for each block
};
