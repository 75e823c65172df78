#pragma once

#include "platform/threads.h"

#include <atomic>
#include <functional>
#include <thread>

namespace platform
{
// A thread of its own for work that takes time, above all what the audio thread can't do itself.
class Worker
{
public:
    Worker(const char* name, std::function<void()> work); // name: at most 15 characters, for debuggers
    ~Worker() { stop(); }

    void wake() { signal.raise(); } // never waits. The work is done once more after it

    void stop();                                  // for good; waits for work that is under way
    bool is_stopping() const { return stopping; } // for work that can end early

private:
    void run(const char* name);

    std::function<void()> work;
    Signal signal;
    std::atomic<bool> stopping{false};
    std::thread thread;
};
}
