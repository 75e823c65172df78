#pragma once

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

    void wake()
    {
        signal.fetch_add(1);
        signal.notify_one();
    }

private:
    void run();

    std::function<void()> load;
    std::atomic<unsigned> signal{0};
    std::atomic<bool> stopping{false};
    std::thread thread;
};
