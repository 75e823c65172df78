/*
 * Distorts each channel with a small gated recurrent cell at a raised sample rate. Every block
 * first works out the settings for its end, and the cell glides to them sample by sample. Its
 * output goes into a delay memory, and what is read from there is the cell's state for the next
 * sample, which makes the comb. Back at the normal rate follow the DC blocker, make-up gain, width
 * and output gain. The memories, the last state and the settings reached carry over from block to
 * block.
 */
#include "common/effects/neuron.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/effects/shared/output_stage.h"

#include <numbers>

namespace tarndsp
{
// clang-format off
constinit const EffectDescription NeuronEffect::description = {
    .name = "Neuron",
    .parameters = {
        {drive, "Drive", ct_decibel_narrow, {.row = 1, .value = 0.f}},
        {squash, "Squash", ct_percent, {.row = 1, .value = 0.5f, .is_default = true}},
        {stab, "Stab", ct_percent, {.row = 1, .value = 0.5f, .is_default = true}},
        {asymmetry, "Asymmetry", ct_percent, {.row = 1, .value = 1.f, .is_default = true}},
        {bias, "Bias", ct_percent, {.row = 1, .value = 0.f}},
        {frequency, "Frequency", ct_frequency_audible, {.row = 3, .value = 70.f, .is_default = true}},
        {separation, "Separation", ct_frequency_modulation, {.row = 3, .value = 0.5f}},
        {waveform, "Waveform", ct_modulator_waveform, {.row = 5, .value = 0.f}},
        {rate, "Rate", ct_lfo_rate_deactivatable, {.row = 5, .value = -2.f, .activity = Activity::on}},
        {depth, "Depth", ct_percent, {.row = 5, .value = 0.f}},
        {width, "Width", ct_decibel_narrow, {.row = 7, .value = 0.f}},
        {gain, "Gain", ct_decibel_narrow, {.row = 7, .value = 0.f}},
    },
    .headings = {{"Distortion", 1}, {"Comb", 13}, {"Modulation", 19}, {"Output", 27}},
};
// clang-format on

void NeuronEffect::Settings::advance(const Settings& step)
{
    input_gate += step.input_gate;
    feedback_gate += step.feedback_gate;
    gate_bias += step.gate_bias;
    input += step.input;
    feedback += step.feedback;
    delay += step.delay;
}

NeuronEffect::Settings NeuronEffect::Settings::step_to(const Settings& end) const
{
    // The steps are per sample of the higher rate, as that is where advance() is called.
    constexpr float share = 1.f / Oversampler<2>::block_size;
    return {(end.input_gate - input_gate) * share, (end.feedback_gate - feedback_gate) * share,
            (end.gate_bias - gate_bias) * share,   (end.input - input) * share,
            (end.feedback - feedback) * share,     (end.delay - delay) * share};
}

void NeuronEffect::Memory::clear()
{
    // push() moves on before it writes, so after three pushes the samples used end at index 3.
    // Until the ring has wrapped, clearing up to the position is enough and spares a pass over the
    // whole memory.
    std::fill_n(samples.data(), is_full ? size : position + 1, 0.f);
    position = 0;
    is_full = false;
}

void NeuronEffect::init()
{
    // Only init() sets the oscillator back; a plain reset() lets it keep its place.
    lfo = {};
    reset();
}

void NeuronEffect::reset()
{
    oversampler.reset();
    for (Memory& side : memory) side.clear();
    remembered = f4::zero();
    dc_blocker.reset();
    // This filter runs after the way back down, hence the normal sample rate.
    dc_blocker.coeff_highpass(35. * storage->dsamplerate_inv, 0.707);
    bias_lag.restart();
    make_up.restart();
    side_gain.restart();
    // The output starts from zero and fades in, unlike the other gains.
    output_gain.restart_at(0.f);
    is_first_block = true;
}

// The time of half a radian of the note, in samples of the higher rate.
float NeuronEffect::delay_at(float note) const
{
    constexpr float omega = 440.f * 2.f * std::numbers::pi_v<float>;
    // Where the pitch ratio is 1, that is 440 Hz, this comes to 0.5 / 2765 seconds, about 0.18 ms.
    // A ratio of 2 halves it.
    return 0.5f * oversampler.factor * storage->samplerate *
           RateTables::note_to_pitch_inverse_ignoring_tuning(note) / omega;
}

void NeuronEffect::move_lfo()
{
    const Parameter& lfo_rate = slot->p[rate];
    // How far along its range the rate control stands, from 0 to 1. With the rate switched off the
    // oscillator gets this in place of a speed, so the control then sets a fixed point: 0.5 in the
    // middle.
    const float place = (value(rate) - lfo_rate.min_value.f) / (lfo_rate.max_value.f - lfo_rate.min_value.f);
    const float swing = limit_range(value(depth), 0.f, 2.f);
    if (is_on(rate))
        lfo.process_block(int_value(waveform), cycles_per_block(rate), swing, 0.f);
    else
        lfo.process_block(int_value(waveform), 0.f, swing, limit_range(place, 0.f, 1.f));
}

void NeuronEffect::update_parameters()
{
    move_lfo();
    // This needs the targets that move_lfo() has just set. A product of 1 makes the delays half as
    // long again, -1 halves them.
    const float stretch = 1.f + 0.5f * lfo.output.target * lfo.depth.target;

    // The rest of the control's way changes nothing, and patches count on that.
    const float decibels = limit_range(value(drive), 0.f, 1.f);
    next.input_gate = 20.f * limited_value(squash);
    next.feedback_gate = 5.f * limited_value(stab);
    const float opening = bias_lag.next(limited_value(bias)); // the make-up gain below goes with it
    // From -1 to 5. With no signal the gate is then about 0.27 at the lower end and 0.99 at the
    // upper, where the cell holds on to its memory and lets little input in.
    next.gate_bias = 6.f * opening - 1.f;
    next.input = db_to_linear(decibels);
    next.feedback = 0.9f * limited_value(asymmetry);
    // The cap leaves room for the older neighbour that Memory::read() takes one sample further
    // back. The last two lanes are unused.
    next.delay = min(
        f4(delay_at(value(frequency)), delay_at(value(frequency) + value(separation)), 0.f, 0.f) * stretch,
        Memory::longest);
    // There is nothing to glide from yet, so the first block starts at its own end.
    if (is_first_block) now = next;
    is_first_block = false;

    // This is the opening to the power of 7.5: 0.5 gives about 0.006, 1 gives 1. The make-up gain
    // thus rises mainly near full bias, at 0 dB of drive from 1.8 to 13.8.
    const float bias_loss = fast_exp2(7.5f * fast_log2(opening));
    make_up.set_target((6.f * bias_loss + 0.9f) * (fast_exp(-0.11898f * decibels) + 1.f));
    side_gain.set_target_smoothed(db_to_linear(limit_range(value(width), -48.f, 48.f)));
    output_gain.set_target_smoothed(db_to_linear(limit_range(value(gain), -48.f, 48.f)));
}

// For a loop that waits for its result: shorter than fast_tanh, and 1e-4 away from it at most.
static inline f4 quick_tanh(f4 x)
{
    // The fraction follows tanh only near zero and leaves it further out, while tanh(5) is already
    // within 1e-4 of 1.
    return tanh_pade(clamp(x, -5.f, 5.f));
}

// The gate shares the output out: so much of what the cell remembers,
// the rest from the input and that together.
inline f4 NeuronEffect::gated_cell(f4 input, f4 remembered, const Settings& s)
{
    const f4 opening = s.feedback_gate * remembered + (s.input_gate * input + s.gate_bias);
    const f4 half = 0.5f * quick_tanh(0.5f * opening); // the gate is 0.5 + half, that is 1 / (1 + e^-opening)
    const f4 kept = (0.5f + half) * remembered;
    // The two shares add up to 1 and the tanh stays within 1, so a state that starts within 1
    // remains there however strong the feedback is.
    return kept + (0.5f - half) * quick_tanh(s.feedback * kept + s.input * input);
}

void NeuronEffect::process_oversampled()
{
    const Settings step = now.step_to(next);
    f4 last = remembered;
    for (int i = 0; i < oversampler.block_size; ++i) {
        // Stepping before use makes the last sample of the block land on the target.
        now.advance(step);
        alignas(16) float output[4], delay[4];
        gated_cell(f4(oversampler.left[i], oversampler.right[i], 0.f, 0.f), last, now).store(output);
        now.delay.store(delay);
        memory[0].push(oversampler.left[i] = output[0]);
        memory[1].push(oversampler.right[i] = output[1]);
        // Reading follows the push, so a delay of 0 returns the sample just made, and the shortest
        // loop is one sample long.
        last = f4(memory[0].read(delay[0]), memory[1].read(delay[1]), 0.f, 0.f);
    }
    remembered = last;
    // Drops the rounding error that the added steps have gathered.
    now = next;
}

void NeuronEffect::process(float* left, float* right)
{
    update_parameters();
    oversampler.up(left, right);
    process_oversampled();
    oversampler.down(left, right);
    // The gate opens further for positive input than for negative, which leaves an offset in the
    // output.
    dc_blocker.process_block(left, right);
    make_up.multiply_2_blocks(left, right, BLOCK_QUADS);
    scale_side(left, right, side_gain);
    output_gain.multiply_2_blocks(left, right, BLOCK_QUADS);
}
}
