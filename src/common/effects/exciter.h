#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/ramp.h"
#include "common/effects/effect.h"
#include "common/effects/shared/oversampler.h"

namespace tarndsp
{
// Adds harmonics of the treble, louder the louder the treble is.
class ExciterEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;

private:
    enum Parameters
    {
        drive,
        tone,
        attack,
        release,
        mix
    };

    // Follows the level of both channels, one sample after the other.
    struct ExciterLevelDetector
    {
        float level = 0.f;
        float attack = 0.f, release = 0.f; // share of the old level that stays

        float process(float x) { return level = x + (level - x) * (x > level ? attack : release); }
    };

    void update_parameters();
    void excite();

    Oversampler<1> oversampler;
    BiquadFilter tone_filter;
    float filtered_tone = no_tone; // of the filter's coefficients
    ExciterLevelDetector detector;
    BlockLinearInterpolator drive_gain, mix_gain;

    static constexpr float no_tone = -1.f;
};
}
