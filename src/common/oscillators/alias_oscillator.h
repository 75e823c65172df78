#pragma once

#include "common/dsp/noise.h"
#include "common/dsp/smoothing.h"
#include "common/dsp/unison.h"
#include "common/oscillators/alias_waves.h"
#include "common/oscillators/oscillator.h"

// The sound of early digital machines: the top eight bits of a phase pick one of the 256 steps of a wave, and
// nothing holds back the aliases. Mask, Wrap and Threshold bend the way through the wave bit by bit.
class AliasOscillator final : public Oscillator
{
public:
    static const OscillatorDescription description;

    using Oscillator::Oscillator;

    // Eight bits that feed back on themselves, and take their steps where the phase crosses certain places.
    struct NoiseGenerator
    {
        std::uint8_t x = 21, y = 229, z = 181;
        std::uint8_t value = 73;
        std::uint8_t place = 0; // of the phase so far

        void step();
    };

protected:
    void start_note(const NoteStart&) override;
    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) override;
    bool has_character() const override { return true; }
    bool is_mono() const override { return unison.voices == 1; }

private:
    static constexpr int max_voices = UnisonSpread::max_voices;

    void set_steps(float pitch, float drift);
    std::uint32_t follow_modulation(float fm_depth);
    const AliasWave& current_wave(int type);
    template <class Levels> void render_wave(int type, Levels, bool stereo);
    template <class Wave, class Levels> void render_voices(const Wave&, Levels, bool stereo);
    template <class Way, class Levels> void render_own_memory(const Way&, Levels, bool stereo);

    // 2^32 is a whole cycle, so phases wrap by themselves.
    alignas(16) std::uint32_t phase[max_voices] = {};
    alignas(16) std::uint32_t step[max_voices] = {};                    // for each sample
    alignas(16) std::int32_t phase_offset[BLOCK_SIZE_OVERSAMPLED] = {}; // by modulation, of all voices
    NoiseGenerator noise[max_voices];
    AliasWave moving_wave = {};    // of the input, of harmonics or of memory
    int blocks_with_harmonics = 0; // that moving_wave still has to serve

    UnisonSpread unison;
    DriftNoise drift_noise[max_voices];
    OnePoleLag<float> fm_depth_lag;
};
