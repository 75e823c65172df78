/*
 * Limits peaks in two stages whose gains act back on the frames that follow. step scales the input
 * by the ceiling that the first stage left in the frame before, sends it through limit twice, and
 * averages the stages' gains into makeup. That multiplies the output and also sets the speed of
 * the next frame.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// A limiter of two stages in a row. Each pulls what exceeds its ceiling towards a threshold; how much they do
// is made up for at the output.
class Ravik : public AddingFill, public SignedDither
{
public:
    void set(const Settings& s)
    {
        const double rest = 1 - 0.5 * s[pound];
        threshold = 1.01 - (1 - rest * rest * rest * rest);
        hold = std::min(0.6180339887498949 / s.overall_scale, 1.);
        speed_scale = 32768 / s.overall_scale;
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 inverse = 1. / first_ceiling, root = sqrt(inverse);
        // Kept because makeup is overwritten below, while both smoothed values still need the one
        // from the frame before.
        const d2 makeup_before = makeup;
        const d2 speed = makeup * speed_scale;
        d2 x = in * (root + inverse) * 0.5;

        // Three computers take turns in the first stage and two in the second, so the same pair
        // meets again after six frames.
        turn_of_three = turn_of_three < 2 ? turn_of_three + 1 : 0;
        GainComputer& first = firsts[turn_of_three];
        x = limit(x, first, first_ceiling, speed);
        makeup = square(first.gain) + smooth1;
        smooth1 = (1. - makeup_before) * square(first.gain) + first.gain * makeup_before;

        turn_of_two = !turn_of_two;
        GainComputer& second = seconds[turn_of_two];
        x = limit(x, second, second_ceiling, speed);
        const d2 even = square(seconds[0].gain); // on odd samples too
        makeup += smooth2 + even;
        smooth2 = (1. - makeup_before) * even + second.gain * makeup_before;

        makeup *= 0.25;
        return clamp(blend(in, x * makeup * root, wet), -0.999, 0.999);
    }

    enum
    {
        pound,
        mix
    };

private:
    static d2 square(d2 x) { return x * x; }

    d2 limit(d2 x, GainComputer& computer, d2& ceiling, d2 speed) const
    {
        const d2 exceeds = abs(x) > ceiling;
        const d2 pulled = with_sign_of(abs(x) * hold + (1. - hold) * threshold, x);
        const d2 size = abs(pulled);
        const d2 share = threshold / size;
        const d2 target = select(share < size, threshold, share);

        // With threshold 0.0725 and hold 0.618, a sample of 1 is pulled to 0.646, which becomes
        // the ceiling. A 0.5 in the next frame passes below it unchanged and sets the ceiling back
        // to 0.0725.
        ceiling = select(exceeds, size, threshold);
        x = select(exceeds, pulled, x);
        computer.follow(exceeds, target, abs(x * speed) + sqrt(max(speed, 0.)));
        return x;
    }

    d2 threshold = 1.01, hold = 0., speed_scale = 0., wet = 1.;
    GainComputer firsts[3], seconds[2];
    int turn_of_three = 2;
    bool turn_of_two = false;
    d2 first_ceiling = 1., second_ceiling = 1.;
    d2 makeup = 1., smooth1 = 1., smooth2 = 1.;
};

constinit const DataSheet collection::ravik{
    "Ravik",
    {
        {"Pound", 0, percent},
        {"Mix", 1, percent},
    },
    member<Ravik>,
};
