#pragma once

#include "engine/synthesizer.h"

#include <thread>

// How the audio thread and whoever replaces the patch keep out of each other's way without the audio thread
// ever waiting: both raise their own flag before they look at the other's.

// A call of the audio thread. False when the engine stands still: nothing may be touched then.
class OvrinSynthesizer::Running
{
public:
    explicit Running(OvrinSynthesizer& synth) : synth(synth) { ++synth.audio_calls; }
    ~Running() { --synth.audio_calls; }
    Running(const Running&) = delete;
    explicit operator bool() const { return !synth.halted; }
    // False also when another patch is on its way, which will play the keys that go down now.
    bool goes_on() const { return !synth.halted && !synth.patch_change.is_under_way(); }

private:
    OvrinSynthesizer& synth;
};

// The engine stands still while this lives, and nobody else looks at the patch. For every thread but the
// audio thread.
class OvrinSynthesizer::Exclusive
{
public:
    explicit Exclusive(OvrinSynthesizer& synth)
        : synth(synth), patch_lock(synth.storage.patch_mutex), was_halted(synth.halted.exchange(true))
    {
        while (synth.audio_calls > 0) std::this_thread::yield();
        synth.storage.engine_mutex.lock();
    }
    ~Exclusive()
    {
        synth.storage.engine_mutex.unlock();
        synth.halted = was_halted;
    }
    Exclusive(const Exclusive&) = delete;

private:
    OvrinSynthesizer& synth;
    const std::lock_guard<std::recursive_mutex> patch_lock;
    const bool was_halted;
};
