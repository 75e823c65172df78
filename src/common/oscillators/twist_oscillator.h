#pragma once

#include "common/dsp/noise.h"
#include "common/dsp/smoothing.h"
#include "common/oscillators/engines/rate_resampler.h"
#include "common/oscillators/engines/voice.h"
#include "common/oscillators/oscillator.h"

// Sixteen engines behind one set of controls: tones, speech, noise, strings and drums. Each makes two sounds
// at once, which are mixed or panned. A low-pass gate can shape them, as if each note struck them.
class TwistOscillator final : public Oscillator
{
public:
    static const OscillatorDescription description;

    TwistOscillator(SoundContext*, OscillatorStorage*, const ParameterValue*);

private:
    using Block = float[BLOCK_SIZE_OVERSAMPLED];

    void start_note(const NoteStart&) override;
    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) override;
    bool has_character() const override { return true; }

    float engine_note(float pitch) const;
    void follow_controls();
    void follow_gate();
    void play(int samples);
    void play_bent(float note, float fm_depth);

    SharedRandom display_random; // else a wave with noise in it would never look the same
    quenna::EngineVoice voice;
    quenna::VoicePatch patch;
    quenna::EngineRateResampler resampler;
    // One step for each call of the voice
    OnePoleLag<float> harmonics, timbre, morph, lpg_response, lpg_decay;
    // One for each sample: the second sound's share on either side
    OnePoleLag<float> left_mix, right_mix;
    DriftNoise drift_noise;
    bool is_new = false; // nothing of the note was heard yet
    float last_fm = 0.f; // of the block before
};
