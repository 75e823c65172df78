#pragma once

#include "common/dsp/macro/rate_converter.h"
#include "common/effects/effect.h"
#include "common/effects/nimbus/processor.h"
#include "common/effects/shared/gliding_gain.h"

// Grains, stretches, loops and spectra of what was just played. This class brings the sound to the rate of
// its processor and back.
class NimbusEffect final : public Effect
{
public:
    NimbusEffect(OvrinStorage*, FxStorage*, const ParameterValue*);

    const char* type_name() const override { return "Nimbus"; }
    void init() override;
    void process(float* left, float* right) override;

protected:
    std::span<const ParameterDeclaration> parameters() const override;
    std::span<const Heading> headings() const override;
    void attach_functions() override;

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

    // Only where there is something to play.
    struct Machine
    {
        RateConverter to_processor{RateConverter::band_limited, 2},
            from_processor{RateConverter::band_limited, 2};
        NimbusProcessor processor;
        Queue incoming, outgoing;
    };

    NimbusParameters current_parameters() const;
    void play(const float* left, const float* right);

    std::unique_ptr<Machine> machine;
    bool has_started = false; // enough has come back to play on without a gap
    GlidingGain mix_gain;
};
