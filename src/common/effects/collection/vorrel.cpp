/*
 * Boosts the signal and clips it at a level that moves with each hit. Each frame first stores by
 * how much it exceeds the level; the echoes are read from that history, bent by sines and added
 * before the clipping. Then the level adapts, and the mode decides whether the clipped signal or
 * the removed part is heard.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// A clipper whose level gives way when it is hit and slowly recovers. What it cuts off is remembered: a
// bright echo of it after a few samples and a dark one after many fill up what the clipping took.
class Vorrel : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        gain = from_decibels(s[boost] * 18.);
        softness = s[soften] * 0.3819660112501051;
        hardness = 1. - softness;

        const double high_amount = s[enhance] * 0.307;
        enhances = s[enhance] > 0;
        high_weight = high_amount * high_amount * high_amount * 0.416;
        low_rate = s[enhance] * 0.796 / 53;
        low_decay = 2 * low_rate + 0.81;

        const double first = s.overall_scale * 1.84;
        near[0] = first;
        near[1] = first * 1.9;
        near[2] = first * 2.7;
        // Bounded so that the second echo fits as well: twice 5446 is 10892, and the furthest tap
        // at 127 more reads 11019, just inside the history.
        const double far = std::min(s.overall_scale * 612, (longest_far - 1) / 2.);
        far_first = int(far);
        far_second = int(2 * far);

        const int mode = s.choice(Vorrel::mode, std::size(modes));
        clipped_level = mode == 0 ? 1. : mode == 1 ? 1. / gain : 0.;
        removed_level = mode == 2 ? 1. : 0.;
    }

    d2 step(d2 in)
    {
        d2 x = in * gain;
        const d2 overshoot = max(0., abs(x) - level);
        // Done even when nothing is enhanced, so that the history is up to date once the echoes
        // are wanted again.
        remember(overshoot);

        d2 high = 0.;
        if (enhances) {
            high = sine(bright_echo() * hardness);
            x += (1. - abs(x * hardness)) * high;
            darken(dark_echo());
        }
        // Without enhancement low is no longer renewed and would stand still at its last value.
        // Its share therefore goes to 0 within 256 frames instead of breaking off.
        low_share = std::clamp(low_share + (enhances ? 1. : -1.) / 256, 0., 1.);
        if (low_share > 0) x += (1. - abs(x * softness)) * low * low_share;

        // Before the clipping, so that a hit already lowers the level at which it is clipped
        // itself.
        give_way(x);
        x = clipper.step(x, level, softness);
        x = x * clipped_level + (overshoot + high + low) * removed_level;
        return clamp(x, -level, level);
    }

    enum
    {
        boost,
        soften,
        enhance,
        mode
    };
    static constexpr const char* const modes[] = {"Normal", "Gain Matched", "Clipped Only"};

private:
    void remember(d2 overshoot)
    {
        history.push(overshoot);
        untouched = any(overshoot > d2(0.)) ? 0 : std::min(untouched + 1, round);
    }

    // Reads between frames from three neighbours and gives about twice their mean. For a delay of
    // 3.496 the weights are 0.504, 1 and 0.496, less a fiftieth of the curvature.
    d2 near_tap(double delay) const
    {
        const int whole = int(delay);
        const double part = delay - whole;
        const d2 a = history[whole], b = history[whole + 1], c = history[whole + 2];
        return a * (1. - part) + b + c * part - ((a - b) - (b - c)) / 50.;
    }
    d2 bright_echo() const
    {
        // Multiplied out, the three taps have the weights -h, h * h and -h * h * h, where h is
        // high_weight: each is fainter than the one before and turned over.
        const d2 far = near_tap(near[1]) - near_tap(near[2]) * high_weight;
        return (far * high_weight - near_tap(near[0])) * high_weight;
    }

    // At the primes up to 127, and at 1; in four sums, for each addition waits for the one before.
    d2 far_taps(int delay) const
    {
        static constexpr int taps[][4] = {{127, 113, 109, 107}, {103, 101, 97, 89}, {83, 79, 73, 71},
                                          {67, 61, 59, 53},     {47, 43, 41, 37},   {31, 29, 23, 19},
                                          {17, 13, 11, 7},      {5, 3, 2, 1}};
        // The last overshoot lies untouched frames back. If that is beyond the furthest tap, each
        // tap would read 0, and the sum is spared.
        if (untouched > delay + 128) return 0.;
        d2 sums[4] = {0., 0., 0., 0.};
        const d2* from = &history[delay];
        for (const auto& four : taps)
            for (int i = 0; i < 4; ++i) sums[i] += from[four[i]];
        return (sums[0] + sums[1]) + (sums[2] + sums[3]);
    }
    d2 dark_echo() const
    {
        const d2 first = (low * low_decay - far_taps(far_first)) * low_decay * low_decay;
        return (first + far_taps(far_second)) * low_decay;
    }
    void darken(d2 echo)
    {
        low_stage1 += (sine(echo * softness) - low_stage1) * low_rate;
        low_stage2 += (sine(low_stage1) - low_stage2) * low_rate;
        low = 2. * sine(low_stage2);
    }

    void give_way(d2 x)
    {
        // The masks let each channel move by itself. Nine hits or so bring the level from 0.99 to
        // 0.9; the way back at 0.00001 a frame takes about 9000 frames.
        level -= d2(0.01) & (x > level) & (level > d2(0.9));
        level -= d2(0.01) & (x < -level) & (level > d2(0.9));
        level += d2(0.00001) & (level < d2(0.99));
    }

    double gain = 1, softness = 0, hardness = 1, clipped_level = 1, removed_level = 0;
    bool enhances = false;
    double high_weight = 0, low_rate = 0, low_decay = 0;
    double near[3] = {};               // delays in samples
    int far_first = 0, far_second = 0; // likewise

    static constexpr int round = 11020, longest_far = round - 127;
    History<round + 1, round> history;
    int untouched = round; // frames since it clipped
    d2 level = 0.99;
    RoundedClip clipper;
    d2 low = 0., low_stage1 = 0., low_stage2 = 0.;
    double low_share = 1; // it fades out when nothing is enhanced any more
};

constinit const DataSheet collection::vorrel{
    "Vorrel",
    {
        {"Boost", 0, range(0, 18, " dB")},
        {"Soften", 0.5f, percent},
        {"Enhance", 0.5f, percent},
        {"Mode", 0, choice(Vorrel::modes)},
    },
    member<Vorrel>,
};
