#pragma once

#include "common/dsp/ramp.h"
#include "common/effects/effect.h"
#include "common/effects/shared/cut_pair.h"
#include "common/effects/shared/output_stage.h"

// A ring modulator whose carrier follows the pitch of the input, for each channel on its own.
class TreemonsterEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;

private:
    enum Parameters
    {
        threshold,
        speed,
        low_cut,
        high_cut,
        pitch,
        ring_modulation,
        width,
        mix
    };

    // Counts the samples from one upward zero crossing to the next.
    class PeriodMeter
    {
    public:
        void listen(const float* block, float threshold);
        void approach(float keep) { smoothed = latest + (smoothed - latest) * keep; }
        float period() const { return smoothed; } // in samples

    private:
        float previous = 0.f, count = 0.f;
        float latest = 100.f, smoothed = 100.f;
        bool has_crossed = false, has_measured = false;
    };

    struct Channel
    {
        PeriodMeter meter;
        float envelope = 0.f;
        float phase = 0.f; // of the carrier, in cycles
    };

    void follow_level(Channel&, const float* input, float* envelope) const;
    static void multiply_by_carrier(Channel&, float ratio, float* block);

    Channel channels[2];
    float attack = 0.f, release = 0.f; // share of the envelope that each sample keeps
    CutPair detection_cuts;
    BlockLinearInterpolator ring_ramp;
    OutputStage output;
};
