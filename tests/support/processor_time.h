#pragma once

#include <time.h>

// How long this program has computed, in seconds: other programs can't make it more. Some systems count in
// steps of 16 ms, and the standard library's clock goes on there while others compute.
inline double processor_time()
{
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return double(now.tv_sec) + 1e-9 * double(now.tv_nsec);
}
