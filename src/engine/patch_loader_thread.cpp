/*
 * Each return from signal.wait runs load on the one thread, until stop sets its flag before
 * waking, so that run returns instead of loading.
 */
#include "engine/patch_loader_thread.h"

PatchLoaderThread::PatchLoaderThread(std::function<void()> load)
    : load(std::move(load)), thread([this] { run(); })
{
}

void PatchLoaderThread::stop()
{
    if (!thread.joinable()) return;
    stopping = true;
    wake();
    thread.join();
}

void PatchLoaderThread::run()
{
    platform::begin_background_thread("ovrin patches");
    const FlushDenormals flush; // effects are made ready here
    while (true) {
        signal.wait();
        if (stopping) return;
        load();
    }
}
