/*
 * Computes an LFO's wave, its envelope and the step sequencer's triggers block by block. attack()
 * places the phase and prepares the noise or step history; process_block() then advances, shapes
 * the wave and multiplies it by envelope and magnitude. pass_block() stands in where no output is
 * needed and counts blocks, which advance() catches up on at once. The position is split into
 * `phase` within the cycle and `cycle_count`; crossing the end of a cycle makes begin_cycle()
 * fetch the next noise value or step. assign() must come first, since the rest reads the settings
 * through its pointers.
 */
#include "engine/modulation/lfo_source.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_size.h"
#include "common/dsp/noise.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace
{
constexpr float two_pi = 6.28318531f;
// A fixed seed, so that the display draws the same random curve each time it is assigned.
constexpr std::uint32_t display_seed = 24301;

// Through y[2] at 0 and y[1] at 1, with y[3] before and y[0] after them.
float cubic(const float (&y)[4], float x)
{
    // The slope is y[1] - y[3] at 0 and y[0] - y[2] at 1. When the history moves on by one, the
    // next cycle therefore begins with the value and slope at which this one ended.
    const float a = y[0] - y[1] - y[3] + y[2];
    return ((a * x + (y[3] - y[2] - a)) * x + (y[1] - y[3])) * x + y[2];
}

// What "deform" does to a wave x of -1 to 1, in three ways.
float deform_wave(float x, float deform, int type)
{
    if (deform == 0.f) return x;
    constexpr float swing = 4.5f / two_pi;
    switch (type) {
    case 1: {
        constexpr float widest = -2.f / 9.f; // beyond, the wave would leave its range
        const float skewed = x + swing * deform * fast_sin_2pi(x);
        // The divisor is 1 at `widest` and grows from there, so nothing jumps: at a deform of -1
        // it is about 1.49.
        return deform < widest ? skewed / (1.f - (deform - widest) / 1.6f) : skewed;
    }
    case 2: {
        const float folded = x + swing * deform * fast_cos_2pi(x) - deform / two_pi;
        return folded / (0.5f * std::fabs(deform) + 1.f) - 0.06f * deform;
    }
    default:
        // A deform of 1 bends by 0.5; the clamp keeps the bend within -1.5 to 1.5.
        return MSEGModel::bend(x, 0.5f * std::clamp(deform, -3.f, 3.f));
    }
}

// The steps that repeat. With its end before its start, the loop is what lies between them.
struct StepLoop
{
    int start, end;

    explicit StepLoop(const StepSequencerStorage& sequence)
        : start(std::clamp(sequence.loop_start, 0, 15)), end(std::clamp(sequence.loop_end, 0, 15))
    {
    }
    int after(int step) const
    {
        ++step;
        // With start 12 and end 3, steps 0 to 3 play once, then 4 to 11 repeat: after 11 comes 12,
        // which is not below start, so it goes back to 4.
        if (end < start) return step >= start ? end + 1 : step;
        return step > end ? start : step;
    }
};
}

void LfoModulationSource::assign(SoundContext& context, const LFOStorage& lfo, const ParameterValue* values,
                                 const StepSequencerStorage& steps, const MSEGStorage& segments, bool display)
{
    local = {&context, values};
    settings = &lfo;
    sequence = &steps;
    mseg = &segments;
    is_display = display;

    // Without an attack(), the first advance() then takes its place from the start phase.
    has_phase = false;
    set_output(0.f);
    env_stage = env_delay;
    env_value = env_phase = 0.f;
    retrigger_amp = retrigger_filter = false;
    random.set_seed(display ? display_seed : context.rand_u32());
}

// ---- Start and end

void LfoModulationSource::attack()
{
    const int shape = settings->shape.value.i;
    const bool is_unipolar = settings->unipolar.value.b;
    mseg_state = {};
    mseg_state.random.set_seed(is_display ? display_seed : local.context->rand_u32());
    passed_blocks = 0;
    start_envelope();

    const StepLoop loop(*sequence);
    next_step = 0;
    // The step sequencer uses the start phase as shuffle, so its position begins at 0.
    double position = start_position(shape == ls_step_sequencer ? 0.f : local(settings->start_phase));
    switch (is_display ? lt_note : trigger_mode()) {
    case lt_free_running: {
        position += cycles_of_song();
        // A loop with its end before its start would give a length of 0 or less, which the
        // remainder below cannot take.
        const int length = std::max(loop.end - loop.start + 1, 1);
        const int past = int(std::fmod(std::floor(position), length));
        // With a loop of 4 to 7 and position 9.3, `past` is 1 and step 5 begins. Before the song's
        // start the remainder is negative and is lifted by one length.
        next_step = loop.start + (past < 0 ? past + length : past);
        break;
    }
    case lt_random_phase:
        position = start_position(local.context->rand_01());
        // The check keeps the remainder from dividing by zero.
        if (loop.end > 0) next_step = local.context->rand_int() % loop.end;
        break;
    }
    // These begin at their lowest value and at 0.
    if (shape == ls_sine && is_unipolar) position += 0.75;
    // At phase 0 the triangle is at -1, at 0.25 it crosses 0. advance() adds the same offset when
    // it places the phase itself.
    if (shape == ls_triangle && !is_unipolar) position += 0.25;
    go_to(position);

    noise_out = noise_first = 0.f;
    switch (shape) {
    case ls_noise:
        // Here the start phase is the strength of the first four values: at 0 the noise rises out
        // of silence, at 0.5 they have half their size. The phase is used up by this and starts at
        // 0.
        for (int i = 3; i >= 0; --i) history[i] = noise_step() * float(phase);
        phase = 0.;
        break;
    case ls_sample_hold:
        held_noise = noise_step();
        break;
    case ls_step_sequencer:
        // No step has this number, so the first frozen step counts as entered.
        frozen_at = -1;
        // Taken from the cycle count, so that long and short steps alternate in time with the song
        // when running freely.
        is_second_step = std::fmod(cycle_count, 2.) != 0.;
        // advance_step() moves these up by one: the step that starts now ends in history[1], the
        // one before it in history[2], and the coming one goes to history[0].
        for (int i = 0; i < 3; ++i) history[i] = sequence->steps[(next_step - i) & 15];
        advance_step();
        break;
    }
}

void LfoModulationSource::release()
{
    // At its longest, the release does not happen and the envelope goes on as before. An MSEG
    // still has to learn that the key is up, hence a stage of its own that leaves env_value alone.
    if (local(settings->release) < settings->release.max_value.f) {
        // The fall starts from here, so a release in the middle of the attack does not jump.
        env_release_start = env_value;
        env_stage = env_release;
        env_phase = 0.f;
    }
    else if (settings->shape.value.i == ls_mseg)
        env_stage = env_mseg_release;
}

int LfoModulationSource::trigger_mode() const
{
    return local.values[settings->trigmode.scene_index].i;
}

// A start phase, in cycles. For an envelope of several cycles it is a place in the whole.
double LfoModulationSource::start_position(float start_phase) const
{
    double position = start_phase;
    // Exactly 1 stays 1, as in go_to() and advance(), instead of wrapping to 0.
    if (position < 0. || position > 1.) position -= std::floor(position);
    // With a total duration of 4, a start phase of 0.5 becomes position 2.
    if (settings->shape.value.i == ls_mseg && mseg->editMode != MSEGModel::edit_lfo)
        position *= std::max(mseg->total_duration, 1.f);
    return position;
}

// As many as would have passed since the song began.
double LfoModulationSource::cycles_of_song() const
{
    if (settings->rate.deactivated) return 0.;
    const double seconds = local.context->songpos * 0.5 * double(local.context->temposyncratio_inv);
    // With tempo sync the ratio cancels its inverse, so only song position and rate count:
    // position 8 at rate 0 is 4 cycles. The cap on the exponent keeps the result finite.
    const double tempo = settings->rate.temposync ? double(local.context->temposyncratio) : 1.;
    return seconds * tempo * std::exp2(std::min(double(local(settings->rate)), 64.));
}

void LfoModulationSource::go_to(double cycles)
{
    // 2.25 becomes cycle 2 and phase 0.25; -0.25 becomes cycle -1 and phase 0.75.
    const double whole = cycles < 0. || cycles > 1. ? std::floor(cycles) : 0.;
    cycle_count = whole;
    phase = cycles - whole;
    has_phase = true;
}

// ---- Every block

void LfoModulationSource::process_block()
{
    ++passed_blocks;
    advance();
    const int shape = settings->shape.value.i;
    float value = wave(shape);
    // Steps below 0 are cut off and the others keep their height, while the other waves are
    // squeezed from -1..1 into 0..1.
    if (settings->unipolar.value.b)
        value = shape == ls_step_sequencer ? std::max(value, 0.f) : 0.5f * value + 0.5f;
    float amplitude = local(settings->magnitude);
    // A stored 0.25 then means -0.5, which turns the wave over.
    if (settings->magnitude.extend_range) amplitude = 2.f * amplitude - 1.f;
    const float out = std::clamp(amplitude, -3.f, 3.f) * env_value * value;
    constexpr float absurd = 1e6f; // what settings far beyond their ranges make, and what is no number
    // A comparison with NaN is false, so NaN ends as 0 too; the test must not be turned round.
    set_output(std::fabs(out) < absurd ? out : 0.f);
}

// Leaves the output as it was. Every eighth block in a row it moves phase and envelope on; a
// process_block() after three skipped blocks moves them by four.
void LfoModulationSource::pass_block()
{
    constexpr int now_and_then = 8;
    if (++passed_blocks == now_and_then) advance();
}

void LfoModulationSource::advance()
{
    const int shape = settings->shape.value.i;
    // A trigger lasts until the next advance, so it has to be read before that.
    retrigger_amp = retrigger_filter = false;

    // An LFO that stands still can be moved by hand.
    if (!has_phase || (settings->rate.deactivated && trigger_mode() == lt_note))
        go_to(start_position(local(settings->start_phase)) +
              (shape == ls_triangle && !settings->unipolar.value.b ? 0.25 : 0.));

    const int blocks = std::exchange(passed_blocks, 0);
    phase += blocks * double(cycles_per_block() * (shape == ls_step_sequencer ? step_speed : 1.f));
    advance_envelope(blocks);
    // The count takes in all whole cycles that went by, but begin_cycle() runs once for them.
    if (phase < 0. || phase > 1.) {
        const double whole = std::floor(phase);
        cycle_count += whole;
        phase -= whole;
        begin_cycle(shape);
    }
}

float LfoModulationSource::cycles_per_block() const
{
    const Parameter& rate = settings->rate;
    if (rate.deactivated) return 0.f;
    // stage_rate() takes a time as a power of two, so the rate is negated: rate 3, eight cycles a
    // second, is a time of 2^-3 seconds.
    if (!rate.temposync) return local.stage_rate(-local(rate), false);
    return fast_exp2(local(rate)) * BLOCK_SIZE * local.context->samplerate_inv *
           local.context->temposyncratio;
}

void LfoModulationSource::begin_cycle(int shape)
{
    switch (shape) {
    case ls_noise:
        // The value just reached at the cycle's end moves from place 1 to 2, where cubic() starts.
        std::copy_backward(history, history + 3, history + 4);
        history[0] = noise_step();
        break;
    case ls_sample_hold:
        held_noise = noise_step();
        break;
    case ls_step_sequencer:
        // Before advance_step(), which replaces next_step by the step after it.
        enter_step(next_step);
        // The remainder was gathered at the old step's speed. At 0.8, 0.04 is 0.05 of a plain
        // step, and becomes about 0.067 when the new speed is 1.33.
        phase /= step_speed; // what is left of the blocks belongs to the new step
        advance_step();
        phase *= step_speed;
        break;
    }
}

float LfoModulationSource::wave(int shape)
{
    const float x = float(phase), deform = local(settings->deform);
    const int deform_type = settings->deform.deform_type;
    switch (shape) {
    case ls_sine:
        return deform_wave(fast_sin_2pi(x), deform, deform_type);
    case ls_triangle:
        return deform_wave(1.f - std::fabs(4.f * x - 2.f), deform, deform_type);
    case ls_square:
        // A deform of 0.5 keeps the wave high for three quarters of the cycle, 0 for half of it.
        return x > 0.5f * deform + 0.5f ? -1.f : 1.f;
    case ls_saw:
        return deform_wave(1.f - 2.f * x, deform, deform_type);
    case ls_noise:
        return cubic(history, x);
    case ls_sample_hold:
        return held_noise;
    case ls_step_sequencer:
        return step_wave(settings->rate.deactivated ? frozen_step() : x, deform);
    case ls_mseg:
        mseg_state.released = env_stage == env_release || env_stage == env_mseg_release;
        return MSEGModel::value_at(*mseg, mseg_state, cycle_count, x, deform, false);
    default:
        return envelope_wave(deform, deform_type);
    }
}

float LfoModulationSource::noise_step()
{
    return noise_step(std::clamp(local(settings->deform), -1.f, 1.f));
}

// Takes the colour separately because envelope_wave() derives its own from the deform.
float LfoModulationSource::noise_step(float colour)
{
    return correlated_noise_step_fn(noise_out, noise_first, colour, [this] { return random.next_pm1(); });
}

// ---- The envelope

void LfoModulationSource::start_envelope()
{
    // A time at its minimum drops its stage. This only goes on up to the first stage that takes
    // time; with delay, attack and hold all at minimum, the note starts at full level.
    const auto skips = [this](const Parameter& time) { return local(time) <= time.min_value.f; };
    env_value = env_phase = 0.f;
    env_stage = env_delay;
    if (!skips(settings->delay)) return;
    env_stage = env_attack;
    if (!skips(settings->attack)) return;
    env_stage = skips(settings->hold) ? env_decay : env_hold;
    env_value = 1.f;
}

void LfoModulationSource::advance_envelope(int blocks)
{
    if (env_stage >= env_mseg_release) return; // it rests
    // The entries follow the order of EnvelopeStage, which indexes them; a new stage needs its
    // place in both.
    static constexpr Parameter LFOStorage::*times[] = {
        nullptr,           &LFOStorage::delay, &LFOStorage::attack,
        &LFOStorage::hold, &LFOStorage::decay, &LFOStorage::release};
    env_phase += float(blocks) * local.stage_rate(settings->*times[env_stage]);
    if (env_phase > 1.f) {
        env_phase = 0.f;
        if (env_stage == env_decay || env_stage == env_release) {
            // The sustain level is read once here and then held: later changes of it are not
            // followed.
            env_value = env_stage == env_decay ? local(settings->sustain) : 0.f;
            env_stage = env_held;
            return;
        }
        env_stage = EnvelopeStage(env_stage + 1);
    }
    switch (env_stage) {
    case env_attack:
        env_value = env_phase;
        break;
    case env_hold:
        env_value = 1.f;
        break;
    case env_decay:
        // Halfway to a sustain of 0.4 this is 0.5 + 0.2 = 0.7.
        env_value = 1.f - env_phase + env_phase * local(settings->sustain);
        break;
    case env_release:
        env_value = (1.f - env_phase) * env_release_start;
        break;
    default:
        env_value = 0.f;
    }
}

// The envelope alone as shape. Its value is applied once more afterwards, so this is the curve divided by it.
float LfoModulationSource::envelope_wave(float deform, int deform_type)
{
    const float e = env_value;
    // Multiplied by e, this blends e with its square; a deform of 1 gives the square alone.
    if (deform_type == 0) return deform * e + (1.f - deform);
    // Below, e is a divisor or goes into a logarithm.
    if (e <= 0.f) return 0.f;
    if (deform_type == 1) {
        // One less than the final exponent, as e is multiplied in later: a deform of 1 gives the
        // tenth power, -1 the power 0.2.
        const float power = deform > 0.f ? 9.f * deform : 1.f / (1.f - 4.f * deform) - 1.f;
        return fast_exp2(fast_log2(e) * power);
    }
    if (deform < 0.f) return (e + 0.2f * noise_step(1.f + deform)) / e;
    // A deform of 0.5 makes 12 steps: 0.3 is rounded to 4/12. With one step or less the envelope
    // stays smooth.
    const float steps = 24.f * deform;
    return steps > 1.f ? std::round(e * steps) / (steps * e) : 1.f;
}

// ---- The step sequencer

void LfoModulationSource::enter_step(int step)
{
    // The mask holds three groups of 16 steps: the lowest triggers both envelopes, the next the
    // filter alone, the third the amplitude alone.
    const std::uint64_t triggers = sequence->trigmask >> (step & 15);
    retrigger_filter = triggers & (1u | 1u << 16);
    retrigger_amp = triggers & (1u | std::uint64_t(1) << 32);
}

void LfoModulationSource::advance_step()
{
    next_step = StepLoop(*sequence).after(next_step);
    std::copy_backward(history, history + 3, history + 4);
    history[0] = sequence->steps[next_step & 15];

    // Shuffle: one step is as much shorter as the next is longer.
    const float shuffle = 0.5f * local(settings->start_phase);
    // A start phase of 0.5 gives a shuffle of 0.25: steps last 0.75 and 1.25 in turn, at speeds
    // 1.33 and 0.8. The lower limit of 0.01 keeps the divisor above 0.
    step_speed = is_second_step ? 1.f / (1.f + shuffle) : 1.f / std::max(1.f - shuffle, 0.01f);
    is_second_step = !is_second_step;
}

// Standing still, the phase chooses the place in the sequence.
float LfoModulationSource::frozen_step()
{
    const StepLoop loop(*sequence);
    const float place = 16.f * float(phase);
    // Phase 1 gives 16, which wraps to step 0. The loop below folds steps past the loop back into
    // it: with 4 to 7, step 9 becomes 5.
    int step = int(place) & 15;
    while (step > std::max(loop.start, loop.end)) step -= std::abs(loop.end - loop.start) + 1;
    // Triggers fire when the step changes, not in each block spent on it.
    if (step != frozen_at) enter_step(step);
    frozen_at = step;
    // The same layout as when running: history[1] is the step itself, history[0] the next. The
    // neighbours wrap at 16, not at the loop.
    for (int i = 0; i < 4; ++i) history[i] = sequence->steps[(step + 1 - i) & 15];
    return std::max(place - std::floor(place), 0.016f); // on its first edge it is no longer the step before
}

// Deform above 0 glides from step to step, below 0 it shortens them.
float LfoModulationSource::step_wave(float x, float deform) const
{
    // Keeps the divisors above 0 where the deform is 0 or -1; the glide or fall is then almost a
    // jump.
    constexpr float edge = 0.00001f;
    const auto part = [](float share) { return std::clamp(share, 0.f, 1.f); };
    const float before = history[2], now = history[1];
    if (deform > 0.5f) {
        const float line = (1.f - x) * before + x * now;
        // At 0.5 this is the straight line alone, at 1 the cubic alone, at 0.75 half of each.
        return (2.f * deform - 1.f) * cubic(history, x) + (2.f - 2.f * deform) * line;
    }
    // A deform of 0.25 glides during the first half of the step and then holds.
    if (deform > -0.0001f) return before + (now - before) * part(x / (2.f * deform + edge));
    // At -0.25 the step holds for its first half and falls to 0 in the second.
    if (deform > -0.5f) return now * part((1.f - x) / (edge - 2.f * deform));
    // Below -0.5 the fall begins at once and ends sooner: at -0.75 it is over by the middle. At
    // -0.5 both formulas give nearly the same straight fall, so the shape does not jump there.
    return now * (1.f - part(x / (std::max(2.f * deform + 2.f, 0.f) + edge)));
}
