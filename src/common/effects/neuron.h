#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/lanes.h"
#include "common/dsp/ramp.h"
#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/shared/effect_lfo.h"
#include "common/effects/shared/oversampler.h"
#include "common/effects/shared/zeroed_array.h"

namespace tarndsp
{
// A distortion made of one gated recurrent cell for each side. What the cell remembers passes a delay, so
// that it hums like a comb.
class NeuronEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void reset() override;
    void process(float* left, float* right) override;
    void process_controls_only() override { move_lfo(); }

private:
    enum Parameters
    {
        drive,
        squash,
        stab,
        asymmetry,
        bias,
        frequency,
        separation,
        waveform,
        rate,
        depth,
        width,
        gain
    };

    // What the cell multiplies and adds, and the lengths of its delays. Lanes: left, right.
    struct Settings
    {
        f4 input_gate, feedback_gate, gate_bias, input, feedback, delay;

        void advance(const Settings& step);
        Settings step_to(const Settings& end) const; // over one block
    };

    // Read as soon as it is written: delays go down to none.
    class Memory
    {
    public:
        static constexpr int size = 1 << 18;
        static constexpr float longest = size - 2;

        void clear();
        void push(float x)
        {
            position = (position + 1) & (size - 1);
            is_full |= position == 0;
            samples[position] = x;
        }
        float read(float delay) const
        {
            const int whole = int(delay);
            const float newer = samples[(position - whole) & (size - 1)];
            const float older = samples[(position - whole - 1) & (size - 1)];
            return newer + (delay - float(whole)) * (older - newer);
        }

    private:
        ZeroedArray<float> samples{size};
        int position = 0;
        bool is_full = false; // otherwise all behind the position is still zero
    };

    static f4 gated_cell(f4 input, f4 remembered, const Settings&);
    void move_lfo();
    void update_parameters();
    float delay_at(float note) const;
    void process_oversampled();

    Oversampler<2> oversampler;
    Settings now, next; // at the start and at the end of the block
    Memory memory[2];
    f4 remembered;
    EffectLfo lfo;
    BiquadFilter dc_blocker;
    OnePoleLag<float> bias_lag{0.25f};
    BlockLinearInterpolator make_up, side_gain, output_gain;
    bool is_first_block = true;
};
}
