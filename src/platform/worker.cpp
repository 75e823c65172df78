#include "platform/worker.h"

platform::Worker::Worker(const char* name, std::function<void()> work)
    : work(std::move(work)), thread([this, name] { run(name); })
{
}

void platform::Worker::stop()
{
    if (!thread.joinable()) return;
    stopping = true;
    wake();
    thread.join();
}

void platform::Worker::run(const char* name)
{
    begin_background_thread(name);
    const FlushDenormals flush; // as where its results are played
    while (true) {
        signal.wait();
        if (stopping) return;
        work();
    }
}
