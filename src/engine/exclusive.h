#pragma once

#include "engine/synthesizer.h"

#include <thread>

// How the audio thread and whoever replaces the patch keep out of each other's way without the audio thread
// ever waiting: both raise their own flag before they look at the other's.

// A call of the audio thread. False when the engine stands still: the call is then dropped.
class OvrinSynthesizer::Running
{
public:
    explicit Running(OvrinSynthesizer& synth) : synth(synth), outer(synth.in_audio_call.exchange(true)) {}
    ~Running() { synth.in_audio_call = outer; }
    Running(const Running&) = delete;
    explicit operator bool() const { return !synth.halted; }

private:
    OvrinSynthesizer& synth;
    const bool outer;
};

// The engine stands still while this lives. For every thread but the audio thread.
class OvrinSynthesizer::Exclusive
{
public:
    explicit Exclusive(OvrinSynthesizer& synth) : synth(synth), load(synth.patch_load_mutex)
    {
        synth.halted = true;
        while (synth.in_audio_call) std::this_thread::yield();
    }
    ~Exclusive() { synth.halted = false; }
    Exclusive(const Exclusive&) = delete;

private:
    OvrinSynthesizer& synth;
    std::lock_guard<std::mutex> load;
};
