#pragma once

#include "common/dsp/switched_section.h"
#include "common/effects/effect.h"
#include "common/effects/shared/late_mix.h"
#include "common/effects/tape/degrade.h"
#include "common/effects/tape/hysteresis.h"
#include "common/effects/tape/loss_filter.h"
#include "common/effects/tape/tone.h"

namespace tarndsp
{
// A tape machine: what the tape does to the wave, what the head loses of it, and what years do to both.
class TapeEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;
    // Worn tape hisses, but not for ever after a song.
    int ringout_blocks() const override { return 3 * fading_blocks(); }
    int fading_blocks() const override { return int(storage->samplerate) / BLOCK_SIZE; }

private:
    enum Parameters
    {
        drive, // the first parameter of each section switches it
        saturation,
        bias,
        tone,
        speed,
        gap,
        spacing,
        thickness,
        depth,
        amount,
        variance,
        mix
    };

    void begin_magnetising();
    void begin_playback();
    void begin_wear();

    TapeToneControl tone_control;
    TapeHysteresisProcessor hysteresis;
    TapeLossFilter loss;
    TapeChew chew;
    TapeDegrade degrade;
    SwitchedSection magnetise, play_back, wear;
    LateMix output;
};
}
