/*
 * An oscillator that takes its sound from audio inputs. It answers the base class's calls at the
 * start of a note and for each block, and holds a gain for each source and the pair of cuts.
 */
#pragma once

#include "common/dsp/ramp.h"
#include "common/oscillators/cut_filters.h"
#include "common/oscillators/oscillator.h"

// Plays the side chain. In scene B it can mix in the voices of scene A.
class AudioInputOscillator final : public Oscillator
{
public:
    static const OscillatorDescription description;

    AudioInputOscillator(SoundContext*, OscillatorStorage*, const ParameterValue* values);
    ~AudioInputOscillator() override;

    bool has_waveform_display() const override { return false; }

protected:
    void start_note(const NoteStart&) override;
    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) override;

private:
    enum Source
    {
        input_left,
        input_right,
        scene_a_left,
        scene_a_right,
        // Also the size of gains, so a new source belongs above it.
        n_sources
    };

    void aim_gains();

    const bool in_scene_b;
    BlockLinearInterpolator gains[n_sources];
    CutFilters cut_filters;
};
