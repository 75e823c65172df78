/*
 * Gives background threads a name and normal scheduling, and builds a signal on one atomic flag.
 */
#include "platform/threads.h"

#include <atomic>

#include <pthread.h>
#include <sched.h>

void platform::begin_background_thread(const char* name)
{
    ::pthread_setname_np(::pthread_self(), name);
    const sched_param normal{};
    ::pthread_setschedparam(::pthread_self(), SCHED_OTHER, &normal);
}

struct platform::Signal::State
{
    std::atomic<int> raised{0};
};

platform::Signal::Signal() : state(std::make_unique<State>()) {}
platform::Signal::~Signal() = default;

void platform::Signal::raise()
{
    // Raises before a wait merge into one, and only the first has to wake anybody. The flag stays
    // up, so a raise before the wait isn't lost.
    if (!state->raised.exchange(1)) state->raised.notify_one();
}

void platform::Signal::wait()
{
    while (!state->raised.exchange(0)) state->raised.wait(0);
}
