#pragma once

#include "common/effects/collection/noise.h"

namespace collection
{
// Noise that goes up and down in turn, by random steps. After intervals that look random it turns towards
// zero instead.
class RandomSteps
{
public:
    // The last divisor is the longest interval in frames, the ones before it vary their order.
    template <std::size_t count> d2 next(const std::int32_t (&divisors)[count])
    {
        direction = -direction;
        if (--countdown < 0) {
            countdown = rest_of_square(rest_of_square(std::int32_t(++turns), 170003), 17011);
            for (std::int32_t divisor : divisors) countdown = rest_of_square(countdown, divisor);
            direction = select(noise < d2(0.), 1., -1.);
        }
        return noise += direction * rand15_of_both() * (1. / 32767);
    }
    void clear() { noise = 0.; }

private:
    d2 noise = 0., direction = 1.;
    std::uint32_t turns = 99999999;
    std::int32_t countdown = 0;
};
}
