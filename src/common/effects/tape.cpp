/*
 * Runs a stereo block through three switched sections in a fixed order: tone and hysteresis, then
 * playback loss, then wear. They work in place on a wet copy, so the dry input is still there when
 * the output stage mixes the two. The drive and speed switches also change the latency, which is
 * why the output stage is told of it in each block.
 */
#include "common/effects/tape.h"

#include "common/dsp/block_ops.h"
#include "common/effects/shared/slot_functions.h"

namespace tarndsp
{
// clang-format off
constinit const EffectDescription TapeEffect::description = {
    .name = "Tape",
    .parameters = {
        {drive, "Drive", ct_percent_deactivatable, {.row = 1, .value = 0.85f, .activity = Activity::on, .is_default = true}},
        {saturation, "Saturation", ct_percent, {.row = 1, .value = 0.5f, .is_default = true}},
        {bias, "Bias", ct_percent, {.row = 1, .value = 0.5f, .is_default = true}},
        {tone, "Tone", ct_percent_bipolar, {.row = 1, .value = 0.f}},
        {speed, "Speed", ct_tape_speed_ips, {.row = 3, .value = 30.f, .activity = Activity::on}},
        {gap, "Gap", ct_tape_micrometres, {.row = 3, .value = 1.f}},
        {spacing, "Spacing", ct_tape_micrometres, {.row = 3, .value = 0.1f, .is_default = true}},
        {thickness, "Thickness", ct_tape_micrometres, {.row = 3, .value = 0.1f, .is_default = true}},
        {depth, "Depth", ct_percent_deactivatable, {.row = 5, .value = 0.f, .activity = Activity::on}},
        {amount, "Amount", ct_percent, {.row = 5, .value = 0.f}},
        {variance, "Variance", ct_percent, {.row = 5, .value = 0.f}},
        {mix, "Mix", ct_percent, {.row = 7, .value = 1.f, .is_default = true}},
    },
    .headings = {{"Hysteresis", 1}, {"Loss", 11}, {"Degrade", 21}, {"Output", 29}},
    .adjust = [](std::span<Parameter> p) {
        // The captured span is a copy, but it views the same parameters, so these writes reach
        // them.
        const auto set_range = [p](int parameter, float low, float high) {
            p[parameter].min_value.f = low;
            p[parameter].max_value.f = high;
        };
        // The lower limits stay above zero because calc_coefs divides by terms that hold the gap
        // and the thickness.
        set_range(gap, 1.f, 50.f);
        set_range(spacing, 0.1f, 20.f);
        set_range(thickness, 0.1f, 50.f);
        p[gap].default_value.f = 10.f;

        // Static, since the parameters keep pointers to these after the function returns.
        static constexpr FollowsSwitchOf follows_drive(drive), follows_speed(speed), follows_depth(depth);
        for (int parameter : {saturation, bias, tone}) p[parameter].dynamic_deactivation = &follows_drive;
        for (int parameter : {gap, spacing, thickness}) p[parameter].dynamic_deactivation = &follows_speed;
        for (int parameter : {amount, variance}) p[parameter].dynamic_deactivation = &follows_depth;
    },
    .latency = [](std::span<const Parameter> p, float samplerate) {
        // With both sections on at 48 kHz this is the resampling delay plus 26 samples. Wear adds
        // nothing to the count.
        return (p[drive].deactivated ? 0 : LateMix::resampling) +
               (p[speed].deactivated ? 0 : TapeLossFilter::latency(samplerate));
    },
};
// clang-format on

void TapeEffect::init()
{
    // The same begin functions are handed to the sections in process, so a part added to a section
    // needs its preparation there, not here.
    begin_magnetising();
    begin_playback();
    begin_wear();
    for (SwitchedSection* section : {&magnetise, &play_back, &wear}) section->restart();
    output.restart();
}

void TapeEffect::begin_magnetising()
{
    tone_control.prepare(storage->dsamplerate);
    hysteresis.prepare(storage->dsamplerate);
}

void TapeEffect::begin_playback()
{
    loss.prepare(storage->dsamplerate);
}

void TapeEffect::begin_wear()
{
    chew.prepare(storage->dsamplerate);
    degrade.prepare(storage->dsamplerate);
}

void TapeEffect::process(float* left, float* right)
{
    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    copy_block(left, wet_left, BLOCK_QUADS);
    copy_block(right, wet_right, BLOCK_QUADS);

    magnetise.process(
        wet_left, wet_right, is_on(drive), [this] { begin_magnetising(); },
        [this](float* l, float* r) {
            // The tone comes before the hysteresis because that is not linear: what is boosted
            // here also drives the tape harder.
            tone_control.process(l, r, limited_value(tone));
            hysteresis.set_params(limited_value(drive), limited_value(saturation), limited_value(bias));
            hysteresis.process(l, r);
        });
    play_back.process(
        wet_left, wet_right, is_on(speed), [this] { begin_playback(); },
        [this](float* l, float* r) {
            // Speed is in inches per second, not 0 to 1, so it has limits of its own. The lower
            // one also keeps calc_coefs from dividing by zero.
            loss.set_params({.speed = limit_range(value(speed), 1.f, 30.f),
                             .spacing = limited_value(spacing),
                             .gap = limited_value(gap),
                             .thickness = limited_value(thickness)});
            loss.process(l, r);
        });
    wear.process(
        wet_left, wet_right, is_on(depth), [this] { begin_wear(); },
        [this](float* l, float* r) {
            const float worn = limited_value(depth), age = limited_value(amount),
                        spread = limited_value(variance);
            // More age means a lower frequency and so longer stretches: 0.9 at amount 0, 0.1 at
            // amount 1. The depth of the crinkles stays at or below 0.15.
            chew.process(l, r, 0.9f - 0.8f * age, 0.15f * worn, spread);
            degrade.process(l, r, worn, age, spread);
        });

    // Has to come before the mix below, with the latency that the switches give now, so that dry
    // and wet line up.
    output.set(limited_value(mix), latency());
    output.process(wet_left, wet_right, left, right);
}
}
