/*
 * Makes noise from random steps, smooths it with a lowpass and a running box, and scales it; the
 * input is ignored. The settings fix the smoothing, the level and the divisors that steer the
 * steps, and each frame then runs through the stages in that order. A change of type clears all
 * three stages, so nothing of the former noise runs on.
 */
#include "common/effects/collection/random_steps.h"
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// Noise in place of the signal. Its types differ in how often it turns towards zero: the more seldom, the
// deeper it rumbles.
class Amberlune : public NoFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        const double openness = 0.89 * s[filter] + 0.1;
        // From 0 to 1 the filter setting moves openness from 0.1 to 0.99, and its cube from 0.001
        // to 0.97. Meanwhile the box shrinks from 10 frames, the size it is declared with, to 1.
        share = std::min(openness * openness * openness, 1.);
        box.set_length(1. + 9. * (1. - s[filter]));

        const int chosen = s.choice(algorithm, std::size(types));
        if (chosen != type) start_anew();
        type = chosen;
        const auto& [interval, pattern] = intervals[type];
        // The first divisor stays 1709 for every type.
        divisors[1] = pattern;
        divisors[2] = interval;
        // A wide open filter and a long interval both lower the level: an interval of 4 halves it,
        // 1151 divides it by about 34.
        level = 0.1 * (1 - share) / std::sqrt(interval);
    }

    d2 step(d2)
    {
        // This has to be a reference, or the new lowpass value would be lost after the frame.
        d2& lowpass = both_lowpasses.next();
        lowpass += (steps.next(divisors) - lowpass) * share;
        return box.step(lowpass) * level;
    }

    enum
    {
        filter,
        algorithm
    };
    static constexpr const char* const types[] = {
        "Type 1",  "Type 2",  "Type 3",  "Type 4",  "Type 5",  "Type 6",  "Type 7",  "Type 8", "Type 9",
        "Type 10", "Type 11", "Type 12", "Type 13", "Type 14", "Type 15", "Type 16", "Type 17"};

private:
    struct Interval
    {
        std::int32_t longest, pattern;
    };
    static constexpr Interval intervals[] = {{1, 11},     {2, 23},      {3, 37},   {4, 43},   {5, 59},
                                             {6, 67},     {7, 79},      {11, 113}, {13, 131}, {17, 173},
                                             {19, 191},   {23, 233},    {31, 311}, {53, 541}, {71, 719},
                                             {113, 1151}, {1151, 11517}};
    // The chosen index into the names is used for this table too, so both need the same length.
    static_assert(std::size(intervals) == std::size(types));

    void start_anew()
    {
        steps.clear();
        both_lowpasses = {};
        box.clear();
    }

    double share = 1, level = 0;
    int type = 0;
    std::int32_t divisors[3] = {1709, 11, 1};

    RandomSteps steps;
    EvenOdd<d2> both_lowpasses;
    RunningBox<10> box;
};

constinit const DataSheet collection::amberlune{
    "Amberlune",
    {
        {"Filter", 0.5f, percent.not_typed()},
        {"Algorithm", 0, choice(Amberlune::types).not_typed()},
    },
    member<Amberlune>,
};
