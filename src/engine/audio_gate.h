#pragma once

#include "common/storage/storage.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

// How the audio thread and whoever replaces what it plays keep out of each other's way without the audio
// thread ever waiting: both raise their own flag before they look at the other's.
class AudioGate
{
public:
    explicit AudioGate(OvrinStorage& storage) : storage(storage) {}

    class Running;
    class Exclusive;
    bool is_halted() const { return halted; }

    // ---- Blocks: those that the host has announced may not come
    void set_processing(bool active) { processing = active; }
    bool is_processing() const { return processing; }
    void count_block() // on the audio thread
    {
        blocks.store(blocks + 1, std::memory_order_relaxed); // nobody else writes it
        player.store(std::this_thread::get_id(), std::memory_order_relaxed);
    }
    // Until awaits_one is false. Gives up when no block comes that could change anything.
    void wait_for_blocks(const std::function<bool()>& awaits_one);

private:
    OvrinStorage& storage;
    std::atomic<bool> halted{false};
    std::atomic<int> audio_calls{0}; // under way
    std::atomic<bool> processing{false};
    std::atomic<unsigned> blocks{0};         // up to now
    std::atomic<std::thread::id> player{};   // of the last one
    std::atomic<unsigned> missed_after{~0u}; // the block after which somebody has waited in vain
};

// A call of the audio thread. False when the engine stands still: nothing may be touched then. A call that
// has time waits until it goes on.
class AudioGate::Running
{
public:
    explicit Running(AudioGate& gate, bool has_time = false) : gate(gate)
    {
        while (!enter() && has_time) {
            --gate.audio_calls;
            std::this_thread::yield();
        }
    }
    ~Running() { --gate.audio_calls; }
    Running(const Running&) = delete;
    explicit operator bool() const { return is_free; }

private:
    bool enter()
    {
        ++gate.audio_calls;
        return is_free = !gate.halted;
    }

    AudioGate& gate;
    bool is_free;
};

// The engine stands still while this lives, and nobody else looks at the patch. For every thread but the
// audio thread.
class AudioGate::Exclusive
{
public:
    explicit Exclusive(AudioGate& gate)
        : gate(gate), patch_lock(gate.storage.patch_mutex), was_halted(gate.halted.exchange(true))
    {
        while (gate.audio_calls > 0) std::this_thread::yield();
        gate.storage.engine_mutex.lock();
    }
    ~Exclusive()
    {
        gate.storage.engine_mutex.unlock();
        gate.halted = was_halted;
    }
    Exclusive(const Exclusive&) = delete;

private:
    AudioGate& gate;
    const std::lock_guard<std::recursive_mutex> patch_lock;
    const bool was_halted;
};
