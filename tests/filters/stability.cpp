/*
 * Puts filters through rough modulation, noise and invalid numbers and checks that their output
 * stays bounded. loudest does the driving: it draws new settings per lane and block, feeds noise
 * and reports the peak. The tests run it over the whole list of filters, and also check that a
 * filter falls silent and recovers from NaN and infinity.
 */
#include "filter_under_test.h"

#include "common/base/random.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

// What modulation and signals may do to a filter without breaking it.

namespace
{
// Equal ends give a fixed setting.
struct Range
{
    float low, high;
};

// The largest output while cutoff and resonance jump every block and the input is noise. Invalid numbers
// count as infinite.
float loudest(FilterUnderTest& filter, Range cutoff, Range resonance, int blocks, float input)
{
    MinimalStandard random;
    const auto anywhere = [&](Range r) { return r.low + (r.high - r.low) * random.next_01(); };
    float peak = 0.f;
    for (int block = 0; block < blocks; ++block) {
        for (int lane = 0; lane < 4; ++lane) filter.begin_block(lane, anywhere(cutoff), anywhere(resonance));
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
            const f4 out = filter(
                input * f4(random.next_pm1(), random.next_pm1(), random.next_pm1(), random.next_pm1()));
            for (int lane = 0; lane < 4; ++lane) {
                const float level = std::abs(lane_of(out, lane));
                // std::max(peak, NaN) would return peak and hide the NaN, so the level is tested
                // first. Infinity then fails every upper limit in the tests.
                peak = std::isfinite(level) ? std::max(peak, level) : std::numeric_limits<float>::infinity();
                if (std::isinf(peak)) return peak;
            }
        }
    }
    return peak;
}
}

TEST(Stability, EveryFilterStaysBoundedWhateverModulatesIt)
{
    for (const float rate : {44100.f, 192000.f}) {
        TuningState tuning;
        tuning.set_samplerate(rate);
        for (const auto& [type, subtype] : all_filters()) {
            FilterUnderTest filter(tuning, type, subtype);
            SCOPED_TRACE(filter.name() + " at " + std::to_string(int(rate)));
            const float modulated = loudest(filter, {-90.f, 110.f}, {-0.5f, 1.5f}, 150, 1.f);
            EXPECT_LT(modulated, 90.f);
            // A silent filter would meet the upper limits too, so a lower one is needed.
            EXPECT_GT(modulated, 0.01f) << "nothing passes";
            EXPECT_LT(loudest(filter, {70.f, 75.f}, {1.f, 1.f}, 100, 1.f), 90.f) << "wide open";
            EXPECT_LT(loudest(filter, {-60.f, -55.f}, {1.f, 1.f}, 100, 1.f), 90.f) << "closed";

            // and it comes to rest
            filter.settle(0.f, 0.f);
            for (int i = 0; i < 20000; ++i) filter(f4::zero());
            EXPECT_LT(std::abs(filter(f4::zero()).first()), 1e-3f);
        }
    }
}

TEST(Stability, OneInvalidSampleOrSettingIsForgotten)
{
    const TuningState tuning;
    constexpr float invalid = std::numeric_limits<float>::quiet_NaN();
    for (const auto& [type, subtype] : all_filters()) {
        FilterUnderTest filter(tuning, type, subtype);
        SCOPED_TRACE(filter.name());
        filter.begin_block(0.f, 0.5f);
        filter(0.5f);
        filter(invalid);
        filter(std::numeric_limits<float>::infinity());
        // Infinity and NaN may sit in the registers by now and would feed themselves back, so they
        // are dropped before the next block. The invalid settings come after this, and begin_block
        // hands the state's coefficients back to the makers, so a NaN kept there would last from
        // block to block.
        drop_invalid_state(filter.state);
        filter.begin_block(invalid, invalid);
        EXPECT_LT(loudest(filter, {0.f, 0.f}, {0.5f, 0.5f}, 4, 1.f), 90.f);
    }
}
