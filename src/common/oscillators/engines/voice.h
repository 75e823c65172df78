#pragma once

#include "common/dsp/macro/filters.h"
#include "common/oscillators/engines/registry.h"

#include <cstdint>

namespace quenna
{
// What a voice plays with until the next call.
struct VoicePatch
{
    int engine = 0;
    float note = 60.f;                                   // semitones, 60 = middle C
    float harmonics = 0.5f, timbre = 0.5f, morph = 0.5f; // 0 to 1

    // Notes strike the engine, and a low-pass gate shapes those that don't fade by themselves.
    bool trigger_connected = false;
    bool trigger = false;     // the key is held
    float lpg_decay = 0.f;    // 0 to 1: some milliseconds to seconds
    float lpg_response = 0.f; // colour, 0 to 1: a low-pass filter to a plain fade
};

// Jumps up when it is struck and falls by itself, like the lamp in an optical gate.
class GateEnvelope
{
public:
    float gain = 1.f;
    float cutoff = 0.5f; // share of the sample rate
    float bleed = 0.f;   // how much passes beside the filter

    void strike() { rises = true; }
    void advance(const VoicePatch&); // once for each call, however many samples that has

private:
    float state = 0.f;
    bool rises = false;
};

// Makes samples of 16 bits from what an engine plays, upside down.
class OutputStage
{
public:
    // gate: null lets everything pass. Works in place on whole quads.
    void process(float gain, const GateEnvelope* gate, float* samples, int size);
    void restart_limiter() { limiter_peak = 0.5f; }

private:
    void limit(float gain, float* samples, int size);
    void pass_gate(float gain, const GateEnvelope&, float* samples, int size);

    float limiter_peak = 0.5f;
    float previous_gain = 0.f;
    Svf gate_filter;
};

// Where a sound breaks off, its last sample fades into what comes instead, so that nothing clicks. A StepFade
// needs more samples at a time than modulated engines make.
class Seam
{
public:
    void process(float* samples, int size, bool breaks_off);

private:
    float last = 0.f; // sample
    float held = 0.f, share = 0.f;
};

// Plays one note at 48 kHz on any of the engines. Another engine may take over while it
// sounds: it begins anew.
class EngineVoice
{
public:
    explicit EngineVoice(SharedRandom& random) : random(&random) {}
    EngineVoice(const EngineVoice&) = delete; // the engine lives in here

    void draw_from(SharedRandom& other) { random = &other; } // before the first sound

    // Up to Engine::longest_call samples of both sounds, within full scale.
    // out and aux have room for whole quads.
    void render(const VoicePatch&, float* out, float* aux, int size);

private:
    Trigger follow_trigger(const VoicePatch&);

    SharedRandom* random;
    // What can't change without a break in the sound
    struct Manner
    {
        const EngineType* type = nullptr;
        bool takes_strikes = false, is_gated = false;
        bool operator==(const Manner&) const = default;
    };
    Manner manner;
    Engine* engine = nullptr;  // of that type
    std::uint8_t triggers = 0; // of the last calls, the present one in the lowest bit
    GateEnvelope gate;
    OutputStage out_stage, aux_stage;
    Seam out_seam, aux_seam;
    alignas(16) std::byte engine_memory[engine_size];
};
}
