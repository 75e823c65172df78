/*
 * Follows the level of the input with an envelope and uses it to open a lowpass on generated
 * noise. A second lowpass is subtracted to thin the noise out, and the dry signal joins it before
 * the final running box, so distance affects both.
 */
#include "common/effects/collection/random_steps.h"
#include "common/effects/collection/registry.h"

using namespace collection;

// Noise that the signal lets through: the louder it is, the brighter.
class Zimbrel : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        brightness = 3.5 * s[high_cut];
        low_share = 0.005 * brightness;
        // The index ends at 38, the last of the 39 patterns; the setting must not exceed 1.
        divisors[0] = interval_patterns[int(38 * s[low_cut_shape])];
        divisors[1] = int(22 * s[low_cut]) + 1;

        const double rest = 1. - s[decay];
        // At full decay this is 0 and the envelope holds its peak. At no decay it is 0.1, far
        // quicker than the 0.001 that the smallest other settings come close to.
        fall = s[decay] > 0 ? 0.001 * rest * rest * rest : 0.1;
        distance_box.set_length(1. + 9. * s[distance]);
        noise_level = 0.01 * s[mix] * (1 - low_share);
        dry_level = 1. - s[mix];
    }

    d2 step(d2 in)
    {
        // The filter's share is the fifth power of the opening, so quiet input barely opens it:
        // 0.5 gives 0.03125.
        const d2 opening = min(follow(abs(in)) * brightness, 1.), square = opening * opening;
        const d2 noise = opened.step(steps.next(divisors), square * square * opening);
        const d2 thin = noise - low.step(noise, low_share);
        return distance_box.step(thin * noise_level + in * dry_level);
    }

    enum
    {
        high_cut,
        low_cut,
        low_cut_shape,
        decay,
        distance,
        mix
    };

private:
    static constexpr std::int32_t interval_patterns[39] = {
        3,   3,   5,   7,   11,  13,  17,  19,  23,   27,   31,   53,   71,
        113, 131, 173, 191, 233, 293, 311, 373, 419,  431,  479,  541,  593,
        613, 673, 719, 733, 797, 839, 907, 971, 1013, 1031, 1087, 1091, 1151};

    // A lowpass that has a state for even and one for odd frames, and gives their sum.
    struct Pair
    {
        d2 last = 0., before = 0.;

        d2 step(d2 x, d2 share)
        {
            // before is the state of two frames ago, the last one of the same kind. With a share
            // of 0.5 a steady 1 gives 0.5, 1, 1.25 and so on towards 2.
            const d2 now = before + (x - before) * share;
            before = last;
            last = now;
            return now + before;
        }
    };

    d2 follow(d2 size)
    {
        // A random part of the way each frame, which roughens the envelope; the way down is
        // further scaled by fall.
        const d2 share = rand15_of_both() * (1. / 32767);
        const d2 change = (size - envelope) * share;
        return envelope = clamp(envelope + select(size > envelope, change, change * fall), 0., 1.);
    }

    d2 brightness = 0., low_share = 0., fall = 0., noise_level = 0., dry_level = 0.;
    std::int32_t divisors[2] = {3, 1};

    RandomSteps steps;
    d2 envelope = 0.;
    Pair opened, low;
    RunningBox<10> distance_box;
};

constinit const DataSheet collection::zimbrel{
    "Zimbrel",
    {
        {"High Cut", 0.5f, percent.not_typed()},
        {"Low Cut", 0.5f, percent.not_typed()},
        {"Low Cut Shape", 0.5f, percent.not_typed()},
        {"Decay", 1, percent.not_typed()},
        {"Distance", 0, percent.not_typed()},
        {"Mix", 1, percent.not_typed()},
    },
    member<Zimbrel>,
};
