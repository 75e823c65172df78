#pragma once

#include "common/dsp/macro/rate_converter.h"
#include "common/dsp/ramp.h"
#include "common/effects/effect.h"
#include "common/effects/nimbus/processor.h"

// Grains, stretches, loops and spectra of what was just played. This class brings the sound to the rate of
// its processor and back.
class NimbusEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;
    bool sounds_by_itself() const override { return value(freeze) > 0.5f; }

private:
    enum Parameters
    {
        mode,
        quality,
        position,
        size,
        pitch,
        density,
        texture,
        spread,
        freeze,
        feedback,
        reverb,
        mix
    };

    // Frames that wait for their turn, left and right in turn.
    struct Queue
    {
        static constexpr int room = 2048;
        float samples[2 * room];
        int count = 0;

        float* end() { return samples + 2 * count; }
        void take_block(float* left, float* right);
    };

    NimbusParameters current_parameters() const;
    void play(const float* left, const float* right);

    RateConverter to_processor{RateConverter::band_limited, 2};
    RateConverter from_processor{RateConverter::band_limited, 2};
    NimbusProcessor processor;
    Queue incoming, outgoing;
    bool has_started = false; // enough has come back to play on without a gap
    BlockLinearInterpolator mix_gain;
};
