#include "engine/modulation/adsr_envelope.h"

#include "common/dsp/approximations.h"

#include <algorithm>
#include <cmath>

namespace
{
// A curve is the power 1 + shape of a line.
float to_curve(float x, int shape)
{
    if (shape == 2) return x * x * x;
    return shape == 1 ? x * x : x;
}
float to_line(float x, int shape)
{
    if (shape == 2) return fast_exp2(fast_log2(x) * (1.f / 3.f));
    return shape == 1 ? std::sqrt(x) : x;
}
}

void AdsrEnvelope::assign(SoundContext& context, const ADSRStorage& adsr, const ParameterValue* values)
{
    local = {&context, values};
    settings = &adsr;
}

void AdsrEnvelope::attack()
{
    rest = get_output();
    stage = attacking;
    ended = false;
    phase = 0.f;
    release_level = 1.f;
    charge = last_charge = 0.f;
    discharges = false;
    if (local(settings->attack) - settings->attack.min_value.f < 0.01f) {
        stage = decay;
        phase = 1.f;
        set_output(1.f);
    }
}

void AdsrEnvelope::release()
{
    start_release(releasing);
}

void AdsrEnvelope::fast_release()
{
    start_release(releasing_fast);
}

void AdsrEnvelope::start_release(Stage kind)
{
    release_level = get_output();
    phase = 1.f;
    stage = kind;
}

void AdsrEnvelope::process_block()
{
    // Each mode leaves the other one the level, so that a held note goes on when the mode is switched.
    // A fast release is the same in both.
    if (settings->mode.value.i != 0 && stage != releasing_fast) {
        set_output(analog_level());
        if (discharges) {
            stage = decay;
            phase = charge;
        }
        else if (stage == releasing)
            start_release(releasing);
    }
    else {
        set_output(std::clamp(digital_level(), 0.f, 1.f));
        charge = last_charge = get_output();
        discharges = stage == decay;
    }
    if (rest > 0.f) {
        rest -= 0.125f; // within eight blocks from full to silent
        set_output(std::max(get_output(), rest));
    }
}

float AdsrEnvelope::digital_level()
{
    switch (stage) {
    case attacking: {
        phase += local.stage_rate(settings->attack);
        if (phase >= 1.f) {
            phase = 1.f;
            stage = decay;
        }
        const int shape = settings->attack_shape.value.i;
        return shape == 0 ? std::sqrt(phase) : to_curve(phase, shape - 1);
    }
    case decay:
        return decay_toward_sustain();
    case releasing:
        return fall(local.stage_rate(settings->release));
    case releasing_fast:
        return fall(local.stage_rate(-6.5f, false));
    case idle:
        ended = true;
    }
    return 0.f;
}

// At most one step of the curve for each block, down or up, so that it also follows the sustain level.
float AdsrEnvelope::decay_toward_sustain()
{
    const float sustain = local(settings->sustain);
    if (phase == sustain) return sustain; // most of the time
    const int shape = settings->decay_shape.value.i;
    const float rate = local.stage_rate(settings->decay), place = to_line(phase, shape);
    const float lowest = to_curve(std::max(place - rate, 0.f), shape),
                highest = to_curve(place + rate, shape);
    return phase = std::clamp(sustain, lowest, highest);
}

float AdsrEnvelope::fall(float rate)
{
    phase -= rate;
    if (phase < 0.f) {
        stage = idle;
        return 0.f;
    }
    return to_curve(phase, settings->release_shape.value.i) * release_level;
}

float AdsrEnvelope::analog_level()
{
    // The part of the remaining way that the capacitor goes in this block.
    const auto share = [this](const Parameter& time) { return std::min(4.f * local.stage_rate(time), 1.f); };
    constexpr float supply = 1.5f, full = 1.f, silent = 0.000001f;
    const float before = charge;
    if (is_gated()) {
        discharges = discharges || last_charge > full;
        const float sustain = std::clamp(local(settings->sustain), 0.f, 1.f);
        charge += discharges ? share(settings->decay) * (sustain * sustain - before)
                             : share(settings->attack) * (supply - before);
    }
    else {
        charge -= share(settings->release) * before;
        discharges = false;
        if (charge < silent) {
            charge = 0.f;
            stage = idle;
            ended = true;
        }
    }
    last_charge = before;
    return charge;
}
