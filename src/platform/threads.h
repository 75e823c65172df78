#pragma once

#include <cstddef>
#include <functional>
#include <memory>

// Denormal numbers become zero while this object lives: they would slow every filter down. Results are
// rounded to the nearest and nothing traps, whatever the host has set. New threads set this for themselves.
class FlushDenormals
{
public:
    FlushDenormals();
    ~FlushDenormals();
    FlushDenormals(const FlushDenormals&) = delete;

private:
    unsigned long long previous;
};

namespace platform
{
// Called first by a thread that reads files or builds tables: it must never compete with the audio thread,
// whose priority it inherits when that thread started it. The name (at most 15 characters) is for debuggers.
void begin_background_thread(const char* name);

// Does work(0) to work(count - 1), in any order, for what mostly waits for the disk. While that is fast, the
// caller does it alone; a slow one answers many at a time, so other threads help.
void share_work(std::size_t count, const std::function<void(std::size_t)>& work);

// Wakes a thread that has something to do. Whoever raises it never waits: not the audio thread either.
class Signal
{
public:
    Signal();
    ~Signal();

    void raise();
    void wait(); // until it is raised, or not at all when it was since the last time

private:
    struct State;
    std::unique_ptr<State> state;
};
}
