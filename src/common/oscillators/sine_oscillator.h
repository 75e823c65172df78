#pragma once

#include "common/dsp/noise.h"
#include "common/dsp/smoothing.h"
#include "common/dsp/unison.h"
#include "common/oscillators/cut_filters.h"
#include "common/oscillators/oscillator.h"

// A sine bent into one of 28 shapes, with feedback, phase modulation and up to 16 detuned voices.
// Sounds made before there was feedback keep their own kind of modulation ("Behavior" 0).
class SineOscillator final : public Oscillator
{
public:
    static const OscillatorDescription description;

    using Oscillator::Oscillator;

protected:
    void start_note(const NoteStart&) override;
    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) override;
    bool has_character() const override;
    bool is_mono() const override { return unison.voices == 1; }

private:
    static constexpr int max_voices = UnisonSpread::max_voices;
    using Block = float[BLOCK_SIZE_OVERSAMPLED];

    void set_steps(float pitch, float drift, bool may_be_absolute);
    void render_legacy(int shape, bool stereo, bool fm, float fm_depth);
    void render(int shape, bool stereo, bool fm, float fm_depth);
    void render_with_feedback(int shape, bool stereo, const Block& phase_offset);
    void advance_phases(std::uint32_t offset = 0);
    void add_voice(int voice, Block& wave, float fade_step, bool stereo);

    // 2^32 is a whole cycle, so phases wrap by themselves.
    alignas(16) std::uint32_t phase[max_voices] = {};
    alignas(16) std::uint32_t step[max_voices] = {};    // for each sample
    alignas(16) float feedback_memory[max_voices] = {}; // phase offset of the next sample, in cycles
    float fade_level[max_voices] = {};
    bool fades_in = true; // voices that start together fade in after the first, or their peaks would add up

    UnisonSpread unison;
    DriftNoise drift_noise[max_voices];
    OnePoleLag<double> fm_depth_lag, feedback_lag; // feedback below 0 is squared
    CutFilters cut_filters;
};
