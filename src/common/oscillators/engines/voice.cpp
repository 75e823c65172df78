/*
 * Plays a note on the engine that the patch names and finishes both of its sounds. A call follows
 * the trigger, renders into local blocks, applies limiter, gate and rounding, and lastly lets the
 * seams cover a break. One gate envelope serves both sounds, so it advances once, before either
 * output stage runs. A call needs at least one sample.
 */
#include "common/oscillators/engines/voice.h"

#include "common/dsp/lanes.h"
#include "common/oscillators/engines/building_blocks.h"

#include <cmath>

namespace quenna
{
void GateEnvelope::advance(const VoicePatch& patch)
{
    float target = 0.f;
    if (rises) {
        // Moves per call, not per sample: at middle C each adds 0.13, so a strike from 0 peaks in
        // the eighth call. A new strike climbs from wherever the state is.
        state = std::min(state + 24.f * note_to_frequency(patch.note), 1.f);
        rises = state < 1.f;
        if (rises) target = state;
    }
    const float short_decay = 0.05f * semitones_to_ratio(-96.f * patch.lpg_decay);
    const float colour = patch.lpg_response;
    const float tail = 0.005f * semitones_to_ratio(12.f * colour - 72.f * patch.lpg_decay) - short_decay;
    const float squared = state * state, open = squared * squared, closed = (1.f - state) * (1.f - state);
    // The fall starts at short_decay and turns into the tail as the state drops: with decay and
    // colour at 0, from 0.05 to 0.005 per call. While it still rises, target equals state and
    // nothing falls.
    state += (short_decay + (1.f - open) * tail) * (target - state);

    gain = state;
    cutoff = 0.3f * open + 0.003f + 0.04f * colour;
    bleed = ((1.f - closed) * colour + closed) * colour * colour;
}

void OutputStage::limit(float gain, float* samples, int size)
{
    float peak = limiter_peak;
    for (int i = 0; i < size; ++i) {
        const float x = gain * samples[i], excess = std::fabs(x) - peak;
        // Quick up and slow down, over about a second at 48 kHz. Quiet sounds aren't raised: a
        // steady 2 settles at 0.8, a steady 0.5 gives 0.4.
        peak += excess * (excess > 0.f ? 0.05f : 0.00002f);
        samples[i] = 0.8f * x / std::max(peak, 1.f);
    }
    limiter_peak = peak;
}

void OutputStage::pass_gate(float gain, const GateEnvelope& gate, float* samples, int size)
{
    const float step = (gain * gate.gain - previous_gain) / float(size);
    Svf filter = gate_filter;
    filter.set_damping(tan_dirty(gate.cutoff), 2.5f);
    for (int i = 0; i < size; ++i) {
        previous_gain += step;
        const float x = previous_gain * samples[i], low = filter.process(x).low;
        samples[i] = low + (x - low) * gate.bleed;
    }
    gate_filter = filter;
}

void OutputStage::process(float gain, const GateEnvelope* gate, float* samples, int size)
{
    // A negative gain asks for the limiter. Whichever step applies the gain sets it to 1 for those
    // that follow, so it counts once.
    if (gain < 0.f) {
        limit(-gain, samples, size);
        gain = 1.f;
    }
    if (gate) {
        pass_gate(gain, *gate, samples, size);
        gain = 1.f;
    }
    // Silence is one step above 0.
    for (int i = 0; i < size; i += 4) {
        const f4 x = clamp(f4::load_unaligned(samples + i) * (-32767.f * gain), -32769.f, 32766.f);
        ((to_float(to_int_truncated(x)) + 1.f) * (1.f / 32768.f)).store_unaligned(samples + i);
    }
}

void Seam::process(float* samples, int size, bool breaks_off)
{
    if (breaks_off) {
        held = last;
        share = 1.f;
    }
    if (share > 0.f) {
        for (int i = 0; i < size; ++i) {
            samples[i] += share * (held - samples[i]);
            share *= 0.995f; // over in 40 ms
        }
        if (share < 1e-4f) share = 0.f;
    }
    // Taken after the fade, so that another break during it starts from what was last put out.
    last = samples[size - 1];
}

// A strike comes four calls after the key: what decides on the sound may arrive a little late.
Trigger EngineVoice::follow_trigger(const VoicePatch& patch)
{
    triggers = std::uint8_t(triggers << 1 | (patch.trigger ? 1 : 0));
    // True for one call per press: bit 4 is the key four calls ago, bit 5 the call before that.
    // 00011111 strikes, 00111111 no longer does.
    const bool struck = (triggers >> 4 & 3) == 1;
    if (struck) gate.strike();
    return !patch.trigger_connected ? Trigger::unconnected : struck ? Trigger::struck : Trigger::low;
}

// NaN counts as the lowest, so that none gets into an engine.
static float within(float low, float x, float high)
{
    // std::max returns its first argument when the comparison with NaN fails, so low has to stand
    // first.
    return std::min(std::max(low, x), high);
}

void EngineVoice::render(const VoicePatch& patch, float* out, float* aux, int size)
{
    const EngineType& type = engine_type(patch.engine);
    if (&type != manner.type) {
        engine = type.create(engine_memory, *random);
        engine->enveloped = type.enveloped;
        out_stage.restart_limiter();
    }

    const EngineParameters parameters = {.trigger = follow_trigger(patch),
                                         .note = within(-119.f, patch.note, 120.f),
                                         .harmonics = within(0.f, patch.harmonics, 1.f),
                                         .timbre = within(0.f, patch.timbre, 1.f),
                                         .morph = within(0.f, patch.morph, 1.f)};

    alignas(16) float main[Engine::longest_call] = {}, second[Engine::longest_call] = {};
    engine->render(parameters, main, second, size);

    const bool is_gated = patch.trigger_connected && !engine->enveloped;
    if (is_gated) gate.advance(patch);
    out_stage.process(type.out_gain, is_gated ? &gate : nullptr, main, size);
    aux_stage.process(type.aux_gain, is_gated ? &gate : nullptr, second, size);

    const Manner now = {&type, patch.trigger_connected, is_gated};
    // Compared before manner is replaced. The first call has no earlier sound to fade from, so it
    // is no break.
    const bool breaks_off = manner.type && now != manner;
    manner = now;
    out_seam.process(main, size, breaks_off);
    aux_seam.process(second, size, breaks_off);
    for (int i = 0; i < size; i += 4) {
        f4::load(main + i).store_unaligned(out + i);
        f4::load(second + i).store_unaligned(aux + i);
    }
}
}
