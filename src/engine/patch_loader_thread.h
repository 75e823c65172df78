#pragma once

#include "platform/threads.h"

#include <atomic>
#include <functional>
#include <thread>

// One long-lived thread that reads patches while the engine stands still. Waking it never blocks the caller.
class PatchLoaderThread
{
public:
    explicit PatchLoaderThread(std::function<void()> load);
    ~PatchLoaderThread() { stop(); }
    void stop(); // waits for a load that runs

    void wake() { signal.raise(); }

private:
    void run();

    std::function<void()> load;
    platform::Signal signal;
    std::atomic<bool> stopping{false};
    std::thread thread;
};
