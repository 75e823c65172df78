#pragma once

#include "common/effects/effect.h"
#include "common/effects/shared/cut_pair.h"
#include "common/effects/shared/fades.h"
#include "common/effects/shared/output_stage.h"
#include "common/effects/shared/peak_band.h"
#include "common/effects/shared/pre_delay.h"

// Sixteen delay lines, each fed from all, as long as the walls of one of four rooms are apart.
class Reverb1Effect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;
    int ringout_blocks() const override { return ringout; }

private:
    enum Parameters
    {
        pre_delay,
        room_shape,
        room_size,
        decay_time,
        damping,
        low_cut,
        peak_frequency,
        peak_gain,
        high_cut,
        mix,
        width
    };

    static constexpr int lines = 16, groups = lines / 4;

    void clear_lines();
    void clear_what_is_read();
    void update_room();
    void set_decay();
    void run_lines(const float* input, float* left, float* right);
    void run_point(const float* input, float* left, float* right);

    ZeroedArray<float> memory;
    float* line[lines] = {};
    int line_size = 0; // a power of two
    int position = 0;
    int written = 0;        // samples since the last clear
    int stale = 0;          // samples at the start that an earlier sound may have left
    int length[lines] = {}; // in samples, at least four

    // A smaller room is a point: its lines hear themselves a sample later.
    static constexpr float smallest_room = 0.0005f;
    float point_input = 0.f, point_damped = 0.f;

    f4 gain[groups] = {}, next_gain[groups] = {}; // of what goes back into the lines: now, after this block
    BlockLinearInterpolator damping_share;
    f4 damped[groups] = {};
    PreDelay pre_delay_line;

    // What the lines are set to
    int shape = -1;
    float size = 0.f;

    SilentChange room_change;
    PeakBand peak;
    CutPair cuts{0.5};
    OutputStage output;
    int ringout = 0;
};
