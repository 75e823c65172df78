#pragma once

#include "common/base/random.h"

// To add an engine:
//
// 1. Write its class in a file of its own here: the data sheet, render(), and its state, buffers included, as
//    members that begin as a new note does. fm_engine.h is an example; building_blocks.h has what most of
//    them need. It may not own memory: a voice builds it in place while it plays.
// 2. Enter it in the table of registry.cpp, at the number that patches store.
// 3. Name what it makes of the controls in the table of twist_controls.cpp.
// 4. Show in tests/engines what a musician would notice of it. EnginePlayer of tests/support plays one engine
//    alone.

namespace quenna
{
enum class Trigger
{
    low,        // nothing struck the engine since the last call
    struck,     // now
    unconnected // nobody ever will: engines that need it sound by themselves
};

// Strikes always have the same strength.
inline constexpr float accent = 0.8f;

struct EngineParameters
{
    Trigger trigger = Trigger::unconnected;
    float note = 60.f;                                   // semitones, -119 to 120; 60 = middle C
    float harmonics = 0.5f, timbre = 0.5f, morph = 0.5f; // 0 to 1
};

// One of the ways in which the Twist oscillator makes its sound, at 48 kHz.
class Engine
{
public:
    static constexpr int longest_call = 24; // samples

    explicit Engine(SharedRandom& random) : random(random) {}

    // Writes the next samples of the main and of the second sound (both aligned for four lanes). Mostly four
    // are asked for; one at a time when another oscillator modulates the pitch.
    virtual void render(const EngineParameters&, float* out, float* aux, int size) = 0;

    // The engine shapes its loudness by itself, so the low-pass gate stays out of it. The registry sets this
    // first; an engine may change it with each call.
    bool enveloped = false;

protected:
    ~Engine() = default;

    SharedRandom& random;
};
}
