/*
 * Checks that denormals are flushed only while the guard lives, and that shared work runs many
 * items at once and each exactly once.
 */
#include "platform/threads.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <chrono>
#include <latch>
#include <limits>
#include <thread>

TEST(FlushDenormals, HoldsWhileItLives)
{
    // Half of the smallest normal float is a denormal, and volatile leaves the product to run
    // time.
    volatile float smallest = std::numeric_limits<float>::min();
    {
        const FlushDenormals guard;
        EXPECT_EQ(smallest * 0.5f, 0.f);
    }
    EXPECT_NE(smallest * 0.5f, 0.f);
}

// Waits for ever if they come one by one.
TEST(SharedWorkThreads, AskASlowDiskForManyThingsAtOnce)
{
    std::array<std::atomic<int>, 100> asked{};
    // Items 1 to 20 each wait until all twenty have arrived, so at least twenty must be under way
    // together.
    std::latch answer(20);
    platform::share_work(asked.size(), [&](std::size_t i) {
        ++asked[i];
        if (i == 0)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        else if (i <= 20)
            answer.arrive_and_wait();
    });
    for (const auto& times : asked) EXPECT_EQ(times, 1);
}
