#include "platform/threads.h"

#include <pthread.h>
#include <sched.h>

void platform::begin_background_thread(const char* name)
{
    ::pthread_setname_np(::pthread_self(), name);
    const sched_param normal{};
    ::pthread_setschedparam(::pthread_self(), SCHED_OTHER, &normal);
}
