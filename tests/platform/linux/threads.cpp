#include "platform/threads.h"

#include <gtest/gtest.h>

#include <cfenv>
#include <limits>

// Hosts may compute with traps and other roundings of their own.
TEST(FlushDenormals, ReplacesTheHostsModeAndBringsItBack)
{
    volatile float one = 1.f, three = 3.f, zero = 0.f;
    const float third = one / three;
    std::fesetround(FE_DOWNWARD);
    feenableexcept(FE_DIVBYZERO);
    {
        const FlushDenormals guard;
        EXPECT_EQ(one / three, third);
        EXPECT_EQ(one / zero, std::numeric_limits<float>::infinity());
    }
    EXPECT_EQ(std::fegetround(), FE_DOWNWARD);
    EXPECT_LT(one / three, third);
    EXPECT_EQ(fegetexcept(), FE_DIVBYZERO);
    std::fesetenv(FE_DFL_ENV);
}
