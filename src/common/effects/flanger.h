#pragma once

#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/shared/fades.h"
#include "common/effects/shared/howl_limit.h"
#include "common/effects/shared/output_stage.h"
#include "common/effects/shared/zeroed_array.h"

// Four combs for each channel, tuned to notes and swept by an oscillator each. They sound together, or one
// after the other.
class FlangerEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void reset() override;
    void process(float* left, float* right) override;
    int ringout_blocks() const override { return ringout; }

private:
    enum Parameters
    {
        mode,
        waveform,
        rate,
        depth,
        count,
        base_pitch,
        spacing,
        feedback,
        low_damping,
        width,
        mix
    };
    enum Mode
    {
        dry_and_combs,
        combs_only,
        dry_and_arpeggio,
        arpeggio_only
    };

    // The four combs of one channel, a lane each.
    struct Channel
    {
        ZeroedArray<float> line{line_size + 1};
        alignas(16) float wave[4] = {}; // of the oscillators
        float held_random[4] = {};
        f4 delay = 0.f, delay_target = 0.f, delay_step = 0.f; // in samples
        f4 gain = 0.f, gain_target = 0.f, gain_step = 0.f;

        f4 read(int position); // each comb at its gain; moves on by a sample
    };
    static constexpr int line_size = 1 << 15;

    bool is_arpeggio() const { return present_mode >= dry_and_arpeggio; }
    void update_controls();
    void move_waves(Channel&, int side, double cycles);
    f4 comb_gains(double cycles) const;
    float feedback_scale(float average_delay, float cycles) const;
    void run_combs(const float* left, const float* right, float (&wet)[2][BLOCK_SIZE]);

    Channel channels[2];
    int position = 0;
    int written = 0;   // samples of the lines since they were cleared
    double phase = 0.; // 0 to 4 cycles: one for each comb of an arpeggio
    OnePoleLag<float> note;
    BlockLinearInterpolator feedback_gain, damping, wet_gain, dry_gain, loudness, width_gain;
    HowlLimit howl_limit;         // combs that stand still or meet may howl
    float feedback_ceiling = 1.f; // the loudest that comes back from the combs
    f4 lows = 0.f;                // of what is fed back on the left and the right
    int present_mode = 0, shape = 0;
    SilentChange choice_change;
    bool is_first_block = true;
    int ringout = 1024;
};
