#include "engine/patch_loader_thread.h"

#include "platform/threads.h"

PatchLoaderThread::PatchLoaderThread(std::function<void()> load)
    : load(std::move(load)), thread([this] { run(); })
{
}

PatchLoaderThread::~PatchLoaderThread()
{
    stopping = true;
    wake();
    thread.join();
}

void PatchLoaderThread::run()
{
    const FlushDenormals flush; // effects compute their first coefficients here
    unsigned seen = 0;
    while (true) {
        signal.wait(seen);
        seen = signal;
        if (stopping) return;
        load();
    }
}
