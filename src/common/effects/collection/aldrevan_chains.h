#pragma once

#include "common/effects/collection/delay_lines.h"

namespace collection
{
// Where the results of Aldrevan's 52 allpasses are kept, in groups of five frames: three that have been, then
// the two that are worked on.
constexpr int allpass_count = 52, frames_kept = 5;
constexpr int result_of(int allpass, int frames_ago)
{
    return allpass * frames_kept + 3 - frames_ago;
}
constexpr int no_result = result_of(allpass_count, 0);

// A chain of allpasses. Between two of them stands a mean of results: the one that the first gave a frame ago
// and two others, mostly its newest and the one before.
struct Chain
{
    std::array<short, allpass_count> newest = {}, oldest = {};
    double share = 0;              // of each in the mean
    std::array<double, 3> outputs; // weights of what the last allpass gives: now, a frame ago, two frames ago

    constexpr Chain(int frames, std::array<double, 3> outputs) : share(1. / frames), outputs(outputs)
    {
        for (int i = 0; i < allpass_count; ++i) {
            newest[i] = short(result_of(i, 0));
            oldest[i] = short(frames == 3 ? result_of(i, 2) : no_result);
        }
    }

    // Every allpass whose place is an odd prime hears the first one anew.
    constexpr Chain restarted() const
    {
        Chain chain = *this;
        for (int i = 1; primes[i] < allpass_count; ++i) chain.newest[primes[i] - 1] = result_of(0, 0);
        return chain;
    }

    // The second half of the chain hears the first half backwards.
    constexpr Chain mirrored() const
    {
        Chain chain = *this;
        for (int i = 26; i < 49; ++i) chain.newest[i] = short(result_of(50 - i, 0));
        chain.newest[49] = result_of(0, 0);
        chain.newest[50] = result_of(1, 0);
        return chain;
    }

    // The end of the first half returns to its start, and the second half begins with the third allpass.
    constexpr Chain looped() const
    {
        Chain chain = *this;
        chain.oldest[0] = result_of(25, 3);
        chain.newest[26] = result_of(2, 0);
        return chain;
    }
};
}
