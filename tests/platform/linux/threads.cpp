/*
 * Checks on Linux that the denormal guard sets aside a host's floating-point mode for its
 * lifetime, and that shared work is finished even when no thread can be started.
 */
#include "platform/threads.h"

#include "../../support/linux/no_threads_left.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cfenv>
#include <chrono>
#include <limits>
#include <thread>

// Hosts may compute with traps and other roundings of their own.
TEST(FlushDenormals, ReplacesTheHostsModeAndBringsItBack)
{
    // Volatile, so that the divisions run under the mode then in force and aren't computed
    // beforehand.
    volatile float one = 1.f, three = 3.f, zero = 0.f;
    const float third = one / three;
    std::fesetround(FE_DOWNWARD);
    feenableexcept(FE_DIVBYZERO);
    {
        const FlushDenormals guard;
        EXPECT_EQ(one / three, third);
        // Without the guard, this division would raise the trap enabled above and end the program.
        EXPECT_EQ(one / zero, std::numeric_limits<float>::infinity());
    }
    EXPECT_EQ(std::fegetround(), FE_DOWNWARD);
    // The nearest float to 1/3 lies above it, so rounding down gives a smaller one.
    EXPECT_LT(one / three, third);
    EXPECT_EQ(fegetexcept(), FE_DIVBYZERO);
    std::fesetenv(FE_DFL_ENV);
}

TEST(SharedWorkThreads, AreDoneWithoutWhenTheSystemHasNoneLeft)
{
    const NoThreadsLeft trouble;
    std::atomic<int> done{0};
    platform::share_work(3, [&](std::size_t) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        ++done;
    });
    EXPECT_EQ(done, 3);
}
