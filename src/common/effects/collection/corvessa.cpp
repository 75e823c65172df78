#include "common/effects/collection/registry.h"

#include <cstdint>
#include <utility>

using namespace collection;

// Spreads a sound: one side is played back a little higher, the other as much lower. Where a side runs out of
// tape it is spliced to a place where the signal crossed 0.
class Corvessa : public OneState
{
public:
    void set(const Settings& s)
    {
        const double openness = 1. - s[tighten];
        const int new_length = int(65536 - (1 - openness * openness) * 65530);
        if (new_length != length)
            for (Tape& tape : tapes) tape.crossing_count = tape.newest_crossing = 0;
        length = new_length;
        tightness = s[tighten] * s[tighten] * s[tighten];
        drift = (s[spread] * 2. - 1) * most_drift;
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 crisp = in + emphasis.step(in, 1 / 1.0001);
        const d2 sample = clamp(crisp * full_scale, -2147483647., 2147483647.);
        position = position < length ? position + 1 : 0;

        tapes[0].record(int(sample.first()), position, length);
        tapes[1].record(int(sample.second()), position, length);
        const int left = tapes[0].play(-drift, position, length, tightness);
        const int right = tapes[1].play(drift, position, length, tightness);
        const d2 dry = std::exchange(one_ago, in); // as late as the tape begins
        return clamp(blend(dry, d2(left, right) * (1. / full_scale), wet), -4., 4.);
    }

    enum
    {
        spread,
        tighten,
        mix
    };

private:
    static constexpr int longest = 65536, full_scale = 8388352;
    static constexpr double most_drift = 0.041666666666667; // of a frame in each frame

    static std::int32_t held(std::int64_t x)
    {
        return std::int32_t(std::clamp<std::int64_t>(x, -2147483647, 2147483647));
    }

    struct Tape
    {
        std::int32_t samples[2 * longest + 2] = {}; // written twice, so that three in a row never wrap
        double offset = 2;                          // of what is played behind what is recorded
        bool was_spliced = false;

        std::int32_t last = 0, before = 0, long_before = 0; // at the output
        int since_crossing = 0;                             // of the output

        struct Crossing
        {
            int position;
            std::int64_t sum; // of the samples around it
        };
        static constexpr int most_crossings = 256;
        Crossing crossings[most_crossings + 1] = {};
        int newest_crossing = 0, crossing_count = 0;

        void record(std::int32_t sample, int position, int length)
        {
            samples[position] = samples[position + length] = sample;
            const std::int64_t one_ago = samples[position >= 1 ? position - 1 : position - 1 + length];
            const std::int64_t two_ago = samples[position >= 2 ? position - 2 : position - 2 + length];
            if (one_ago * sample >= 0) return;

            newest_crossing = newest_crossing < most_crossings ? newest_crossing + 1 : 0;
            crossing_count = std::min(crossing_count + 1, most_crossings);
            crossings[newest_crossing] = {position, sample + one_ago + two_ago};
        }

        std::int32_t play(double drift, int position, int length, double tightness)
        {
            offset += drift;
            if (offset > length) splice(-length, tightness);
            if (offset < 0) splice(length, tightness);

            std::int64_t next = read(position, length);
            const std::int64_t expected = 2 * std::int64_t(last) - before;
            if (next > full_scale || next < -full_scale)
                next = std::clamp<std::int64_t>(expected, -full_scale, full_scale);
            if (was_spliced) next = (expected + next) / 2;
            was_spliced = false;

            since_crossing = since_crossing < length ? since_crossing + 1 : 0;
            if ((last > 0 && next < 0) || (last < 0 && next > 0)) since_crossing = 0;
            long_before = before;
            before = last;
            return last = held(next);
        }

        // Goes where a crossing looks most like what was played last; the tighter, the rather to late ones.
        void splice(int round, double tightness)
        {
            if (crossing_count < 1) {
                offset += round;
            }
            else {
                const std::int64_t played = 2 * std::int64_t(last) + before + long_before;
                double best_cost = 99999999;
                int best = 0;
                for (int i = crossing_count - 1; i >= 0; --i) {
                    const int slot = newest_crossing + i;
                    const int wrapped = slot <= most_crossings ? slot : slot - most_crossings;
                    const double cost = double(played - crossings[wrapped].sum) - i * tightness;
                    if (cost >= best_cost) continue;
                    best_cost = cost;
                    best = wrapped;
                }
                offset = crossings[best].position - since_crossing;
            }
            was_spliced = true;
            newest_crossing = crossing_count = 0;
        }

        std::int64_t read(int position, int length) const
        {
            int whole = int(offset);
            if (whole > offset) --whole;
            const double part = offset - whole;

            int from = position - whole;
            if (from < 0) from = length - 1 - (-from - 1) % length;
            if (from > length) from = (from - 1) % length + 1;

            const std::int64_t a = samples[from], b = samples[from + 1], c = samples[from + 2];
            const std::int64_t sum =
                std::int64_t((1 - part) * double(c)) + b + std::int64_t(double(a) * part);
            return (sum - (a + c - 2 * b) / 50) / 2;
        }
    };

    double drift = 0, tightness = 0;
    int length = longest;
    d2 wet = 1.;

    d2 one_ago = 0.; // of the input
    SwingSum emphasis;
    int position = 0;
    Tape tapes[2];
};

constinit const DataSheet collection::corvessa{
    "Corvessa",
    {
        {"Spread", 0.5f, range(-100, 100, " %")},
        {"Tighten", 0.5f, percent},
        {"Mix", 0.5f, percent},
    },
    member<Corvessa>,
};
