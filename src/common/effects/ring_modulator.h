#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/ramp.h"
#include "common/dsp/resampler.h"
#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/shared/cut_pair.h"
#include "common/effects/shared/fades.h"

#include <cstdint>

// A ring of four diodes that up to sixteen detuned carriers drive, at twice the sample rate.
class RingModulatorEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;

private:
    enum Parameters
    {
        shape,
        frequency,
        unison_detune,
        unison_voices,
        forward_bias,
        linear_region,
        low_cut,
        high_cut,
        mix
    };
    static constexpr int max_voices = 16, quads = BLOCK_QUADS_OVERSAMPLED;

    // Spread over pitch and stereo image. 2^32 is a whole cycle, so phases wrap by themselves.
    struct Carrier
    {
        std::uint32_t phase;
        float detune; // -1 to 1
        float left, right;
    };

    void set_carriers(int count, int new_wave);
    std::uint32_t step_of(const Carrier&, float detune) const;
    void modulate(float* left, float* right); // at twice the rate

    Carrier carriers[max_voices];
    int voices = 0, wave = 0;
    SilentChange carrier_change;
    OnePoleLag<float> detune_lag{lag_per_block}, bias_lag{lag_per_block}, limit_lag{lag_per_block};
    HalfbandResampler upsampler{6, true}, downsampler{6, true};
    CutPair cuts;
    BlockLinearInterpolator mix_ramp;
};
