/*
 * Sends both channels, as the two lanes of one vector, through a row of allpass stages and feeds
 * the end of the row back into its start. Once in blocks_per_update blocks, process has
 * update_controls move the oscillators, set the number of stages and tune them. In the blocks
 * between, the stages go on gliding towards those targets in begin_block, which has to run before
 * a stage filters. The output stage then gets the wet sound beside the input, which is still as it
 * came.
 */
#include "common/effects/phaser.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/effects/shared/slot_functions.h"

#include <cmath>
#include <numbers>

// clang-format off
constinit const EffectDescription PhaserEffect::description = {
    .name = "phaser",
    .parameters = {
        {center, "Center", ct_percent_bipolar, {.row = 15}},
        {feedback, "Feedback", ct_percent_bipolar, {.row = 17}},
        {sharpness, "Sharpness", ct_percent_bipolar, {.row = 13}},
        {rate, "Rate", ct_lfo_rate_deactivatable, {.row = -3, .value = -2.f, .activity = Activity::on}},
        {depth, "Depth", ct_percent, {.row = -3, .value = 0.7f}},
        {stereo, "Stereo", ct_percent, {.row = -3, .value = 0.5f}},
        {mix, "Mix", ct_percent, {.row = 13, .value = 0.5f}},
        {width, "Width", ct_decibel_narrow, {.row = 9, .value = 0.f}},
        {count, "Count", ct_stage_count, {.row = -5, .value = 4.f}},
        {spread, "Spread", ct_percent, {.row = -5, .value = 0.f}},
        {waveform, "Waveform", ct_modulator_waveform, {.row = -19, .value = 1.f}},
    },
    .upgrades = {
        {13, count, ParameterUpgrade::set_value, 4.f},
        {13, width, ParameterUpgrade::set_value, 0.f},
        {15, waveform, ParameterUpgrade::set_value, 1.f},
        {15, rate, ParameterUpgrade::set_active, 1.f},
    },
    .headings = {{"Modulation", 1}, {"Stages", 11}, {"Output", 23}},
    .adjust = [](std::span<Parameter> p) {
        // A single stage has nothing to be spread from.
        static constexpr struct final : ParameterDynamicDeactivationFunction
        {
            bool value(const Parameter& parameter) const override
            {
                const Parameter* stages = parameter_beside(parameter, count);
                return stages && stages->value.i == 1;
            }
        } single_stage{};
        p[spread].dynamic_deactivation = &single_stage;
    },
};
// clang-format on

int PhaserEffect::ringout_blocks() const
{
    // The sign of the feedback plays no part in how long it rings: -0.7 and 0.7 both give 3000
    // blocks at 48 kHz.
    const float amount = std::fabs(value(feedback));
    if (amount >= 1.f) return never;
    return blocks_at_48_khz(amount > 0.9f ? 5000 : amount > 0.5f ? 3000 : 1000);
}

// Only here do the oscillators start anew; reset leaves them where they are in their cycle.
void PhaserEffect::init()
{
    lfo_left = lfo_right = {};
    reset();
}

void PhaserEffect::reset()
{
    for (Stage& stage : stages) stage = {};
    // No stages yet: set_stage_count then takes the wanted number at once instead of fading from
    // an old one, and the zero in blocks_to_update makes the next block do so.
    stage_count = 0;
    returned = 0.;
    feedback_gain.restart();
    blocks_to_update = 0;
    output.restart();
}

// Sets only the targets, the sines of the two rotations for each channel; begin_block works out
// the cosines. At a quarter of the sample rate, omega is pi / 2, and with q = 1 alpha is 0.5, so
// the inner sine becomes 0 and the outer one 1/3.
void PhaserEffect::Stage::tune(double omega_left, double omega_right, double q)
{
    const auto channel = [q](double omega, double& in, double& out) {
        // Below pi the sine stays positive, and with it alpha, which keeps the outer sine below 1.
        const double limited = std::min(omega, 0.98 * std::numbers::pi);
        const double alpha = std::sin(limited) / (2. * q);
        in = -std::cos(limited);
        out = (1. - alpha) / (1. + alpha);
    };
    double left[2], right[2];
    channel(omega_left, left[0], left[1]);
    channel(omega_right, right[0], right[1]);
    inner.target = {left[0], right[0]};
    outer.target = {left[1], right[1]};
}

// On the straight way from one rotation to the next a little energy is lost, and never any won.
void PhaserEffect::Rotation::begin_block(bool is_new)
{
    constexpr double pace = 0.12; // 0.4 % a sample, as all filters glide
    // Each block goes 12 % of the way that is left, so after the eight blocks of one update
    // 0.88^8, or about 36 %, still remains. The max keeps rounding from putting a negative number
    // under the root.
    const d2 next = is_new ? target : sine + pace * (target - sine),
             next_cosine = sqrt(max(1. - next * next, 0.));
    // A new stage has no earlier place to glide from: it starts at its target, and both steps come
    // out as zero.
    if (is_new) {
        sine = next;
        cosine = next_cosine;
    }
    // Sine and cosine each go straight, along a chord of the unit circle, so their squares never
    // add up to more than 1. From sine 0 towards target 1 the block ends at 0.12, and halfway the
    // sum is about 0.996.
    sine_step = (next - sine) * (1. / BLOCK_SIZE);
    cosine_step = (next_cosine - cosine) * (1. / BLOCK_SIZE);
}

void PhaserEffect::Stage::begin_block()
{
    // Both rotations must see the flag before it is cleared.
    inner.begin_block(is_new);
    outer.begin_block(is_new);
    is_new = false;
}

// The first rotation turns the input and the first state into the output and an inner signal, the
// second turns that signal and the second state into the new states. Output and states together
// thus hold as much energy as input and states did. The inner signal must be worked out before the
// first state is overwritten.
inline d2 PhaserEffect::Stage::filter(d2 x)
{
    inner.glide();
    outer.glide();
    const d2 out = outer.sine * x + outer.cosine * first;
    const d2 in = outer.cosine * x - outer.sine * first;
    first = inner.sine * in + inner.cosine * second;
    second = inner.cosine * in - inner.sine * second;
    return out;
}

void PhaserEffect::move_lfos()
{
    const int shape = int_value(waveform);
    const float amount = limit_range(value(depth), 0.f, 2.f), apart = 0.5f * value(stereo);
    // One call stands for a whole update, so the speed is that of eight blocks. Full stereo sets
    // the right channel half a cycle apart.
    float speed = float(blocks_per_update) * cycles_per_block(rate), place = 0.f;
    if (!is_on(rate)) { // the control sets the place where the sweep stands
        const Parameter& p = slot->p[rate];
        place = limit_range((value(rate) - p.min_value.f) / (p.max_value.f - p.min_value.f), 0.f, 1.f);
        speed = 0.f;
    }
    lfo_left.process_block(shape, speed, amount, place);
    lfo_right.process_block(shape, speed, amount, place + apart);
}

// Stages that come or go fade until the next update.
void PhaserEffect::set_stage_count(int wanted)
{
    // Going from 4 to 6 stages, the two new ones rise from 0 to 1 while six run. Going from 6 to
    // 4, all six still run while the last two fall to 0, and the next update clears them, so that
    // they start as new when they return.
    if (stage_count == 0) stage_count = wanted;
    stages_change = wanted != stage_count;
    active_stages = std::max(wanted, stage_count);
    for (int i = 0; i < max_stages; ++i) {
        if (i >= active_stages) stages[i] = {};
        const double now = i < stage_count ? 1. : 0., next = i < wanted ? 1. : 0.;
        stages[i].amount = now;
        stages[i].amount_step = (next - now) / double(blocks_per_update * BLOCK_SIZE);
    }
    stage_count = wanted;
}

void PhaserEffect::update_controls()
{
    move_lfos();
    const float sweep_left = lfo_left.output.current * lfo_left.depth.current;
    const float sweep_right = lfo_right.output.current * lfo_right.depth.current;
    // Sharpness from -1 to 1 gives a q from 0.2 to 1.8; the floor holds when modulation goes
    // lower, as q is a divisor in tune.
    const double q = std::max(1. + 0.8 * double(value(sharpness)), 0.2);
    const auto omega = [this](float octave) {
        return omega_of_note(12.f * octave, storage->dsamplerate_inv);
    };

    set_stage_count(limit_range(int_value(count), 1, max_stages));
    // Stages that are fading out are not tuned again and keep their last targets.
    for (int i = 0; i < stage_count; ++i) {
        float octave = 2.f * value(center), sweep = 2.f;
        if (stage_count == 1)
            octave += 0.125f;
        else {
            // With four stages and full spread, they lie about 1.41, 2, 2.83 and 4 octaves above
            // the centre, and the sweep shrinks from 2 octaves to 1, 0.67 and 0.5.
            octave += value(spread) * fast_exp2(2.f * float(i + 1) / float(stage_count));
            sweep /= float(i + 1);
        }
        stages[i].tune(omega(octave + sweep * sweep_left), omega(octave + sweep * sweep_right), q);
    }
}

template <bool stages_change>
void PhaserEffect::run_stages(const float* left, const float* right, float* wet_left, float* wet_right)
{
    for (int n = 0; n < active_stages; ++n) stages[n].begin_block();
    alignas(16) float gain[BLOCK_SIZE];
    feedback_gain.store_block(gain, BLOCK_QUADS);
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        // The feedback is one sample old, for the row has to be run through before its end is
        // known. The limit of 32 bounds what can build up in the loop.
        d2 x = d2(left[i], right[i]) + double(gain[i]) * returned;
        x = max(min(x, 32.), -32.);
        for (int n = 0; n < active_stages; ++n) {
            Stage& s = stages[n];
            const d2 y = s.filter(x);
            // The amount moves before it is used, so the last sample of the update has arrived at
            // exactly 0 or 1, up to rounding.
            if constexpr (stages_change)
                x += (s.amount += s.amount_step) * (y - x);
            else
                x = y;
        }
        returned = x;
        wet_left[i] = float(x.first());
        wet_right[i] = float(x.second());
    }
}

void PhaserEffect::process(float* left, float* right)
{
    if (blocks_to_update == 0) {
        update_controls();
        blocks_to_update = blocks_per_update;
    }
    --blocks_to_update;
    feedback_gain.set_target_smoothed(0.95f * limited_value(feedback)); // with more, it howls

    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    if (stages_change)
        run_stages<true>(left, right, wet_left, wet_right);
    else
        run_stages<false>(left, right, wet_left, wet_right);
    output.set(db_to_linear(value(width)), limited_value(mix));
    output.process(wet_left, wet_right, left, right);
}
