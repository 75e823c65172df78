#include "platform/threads.h"

#include <gtest/gtest.h>

#include <limits>

TEST(FlushDenormals, HoldsWhileItLives)
{
    volatile float smallest = std::numeric_limits<float>::min();
    {
        const FlushDenormals guard;
        EXPECT_EQ(smallest * 0.5f, 0.f);
    }
    EXPECT_NE(smallest * 0.5f, 0.f);
}
