#include "platform/threads.h"

#include <pthread.h>
#include <windows.h>

void platform::begin_background_thread(const char* name)
{
    ::pthread_setname_np(::pthread_self(), name);
    ::SetThreadPriority(::GetCurrentThread(), THREAD_PRIORITY_NORMAL);
}

// Waiting for an atomic would be the same on all systems, but can sleep through its notification in this
// one's runtime.
struct platform::Signal::State
{
    HANDLE event = ::CreateEventW(nullptr, FALSE, FALSE, nullptr);
    ~State() { ::CloseHandle(event); }
};

platform::Signal::Signal() : state(std::make_unique<State>()) {}
platform::Signal::~Signal() = default;

void platform::Signal::raise()
{
    ::SetEvent(state->event);
}

void platform::Signal::wait()
{
    ::WaitForSingleObject(state->event, INFINITE);
}
