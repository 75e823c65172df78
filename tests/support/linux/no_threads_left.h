#pragma once

#include <cstddef>

#include <pthread.h>

// While it lives, the system refuses new threads: there is no room for their stacks.
class NoThreadsLeft
{
public:
    NoThreadsLeft()
    {
        pthread_getattr_default_np(&usual);
        pthread_attr_t impossible;
        pthread_attr_init(&impossible);
        pthread_attr_setstacksize(&impossible, std::size_t(1) << 46);
        pthread_setattr_default_np(&impossible);
    }
    ~NoThreadsLeft() { pthread_setattr_default_np(&usual); }
    NoThreadsLeft(const NoThreadsLeft&) = delete;

private:
    pthread_attr_t usual;
};
