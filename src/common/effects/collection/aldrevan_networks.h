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
struct Network
{
    std::array<short, allpass_count> newest = {}, oldest = {};
    double share = 0;              // of each in the mean
    std::array<double, 3> outputs; // weights of what the last allpass gives: now, a frame ago, two frames ago

    constexpr Network(int frames, std::array<double, 3> outputs) : share(1. / frames), outputs(outputs)
    {
        for (int i = 0; i < allpass_count; ++i) {
            newest[i] = short(result_of(i, 0));
            oldest[i] = short(frames == 3 ? result_of(i, 2) : no_result);
        }
    }

    // Every allpass whose place is an odd prime hears the first one anew.
    constexpr Network restarted() const
    {
        Network network = *this;
        for (int i = 1; primes[i] < allpass_count; ++i) network.newest[primes[i] - 1] = result_of(0, 0);
        return network;
    }

    // The second half of the chain hears the first half backwards.
    constexpr Network mirrored() const
    {
        Network network = *this;
        for (int i = 26; i < 49; ++i) network.newest[i] = short(result_of(50 - i, 0));
        network.newest[49] = result_of(0, 0);
        network.newest[50] = result_of(1, 0);
        return network;
    }

    // The end of the first half returns to its start, and the second half begins with the third allpass.
    constexpr Network looped() const
    {
        Network network = *this;
        network.oldest[0] = result_of(25, 3);
        network.newest[26] = result_of(2, 0);
        return network;
    }
};
}
