#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/moving_cut.h"
#include "common/dsp/noise.h"
#include "common/dsp/ramp.h"
#include "common/dsp/smoothing.h"
#include "common/oscillators/oscillator.h"
#include "common/oscillators/string_delay_line.h"
#include "common/oscillators/string_exciter.h"

// Two strings: what runs through their delay lines comes back a little softer and duller with each turn. They
// are struck once at the start of the note, or kept moving by a signal or by the audio input.
class StringOscillator final : public Oscillator
{
public:
    static const OscillatorDescription description;

    using Oscillator::Oscillator;

protected:
    void start_note(const NoteStart&) override;
    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) override;
    bool has_character() const override { return true; }
    bool is_mono() const override { return true; }

private:
    using Block = float[BLOCK_SIZE_OVERSAMPLED];

    bool follow_exciter(int chosen);
    void tune(float pitch, float drift);
    void set_stiffness();
    void stiffen(Block (&strings)[2], int from, int count);
    void strike(StringExciter::Signal, float level, bool fm);
    void bend(Block (&delay)[2], float fm_depth);
    template <class Excite> void vibrate(const Block (&delay)[2], bool fm, Block (&sound)[2], Excite);
    void mix(const Block (&sound)[2]);

    StringExciter exciter;
    StringDelayLine line[2];
    BiquadFilter treble_filter; // in both loops, one of them at a time
    MovingCut bass_filter;
    BlockLinearInterpolator bass_loss; // from the first to the second
    bool is_struck = false;
    int mode = 0; // the exciter that sounds

    OnePoleLag<float> delay_lag[2]; // samples
    OnePoleLag<float> decay_lag[2]; // gain of each turn
    OnePoleLag<float> exciter_level_lag, balance_lag, fm_depth_lag;
    OnePoleLag<float> stiffness_lag; // one step for each block
    DriftNoise drift_noise;          // of the first string
};
