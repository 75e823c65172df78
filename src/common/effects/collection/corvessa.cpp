/*
 * Records each side on a tape of its own and plays it back from an offset that drifts, in opposite
 * directions for the two sides. Both tapes share one loop, which has to move on once per frame
 * before either of them records. While recording, a tape notes where the signal changes its sign.
 * When the offset leaves the loop, play() has splice() choose a new one from these notes, or move
 * it by a whole round if there are none.
 */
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
        // From 65536 at Tighten 0 down to 6 at 1; the middle gives 16388. Crossings are noted as
        // places in the loop, which mean something else at another length, so a change forgets
        // them.
        const int new_length = int(65536 - (1 - openness * openness) * 65530);
        if (new_length != loop.length)
            for (Tape& tape : tapes) tape.crossing_count = tape.newest_crossing = 0;
        loop.length = new_length;
        tightness = s[tighten] * s[tighten] * s[tighten];
        drift = (s[spread] * 2. - 1) * most_drift;
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 crisp = in + emphasis.step(in, 1 / 1.0001);
        // The conversion to int below is undefined for values that don't fit, hence the clamp.
        const d2 sample = clamp(crisp * full_scale, -2147483647., 2147483647.);
        loop.move_on();

        tapes[0].record(int(sample.first()), loop);
        tapes[1].record(int(sample.second()), loop);
        // A shrinking offset plays faster than the tape was recorded, so with Spread above its
        // middle the left side is the higher one.
        const int left = tapes[0].play(-drift, loop, tightness);
        const int right = tapes[1].play(drift, loop, tightness);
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

    // Places of a tape, up to and with `length`, that are written in turn. Behind the last one lie the first
    // ones again. The tape remembers more, so that its length may change while it plays.
    struct Loop
    {
        int length = longest, position = 0;

        void move_on() { position = position < length ? position + 1 : 0; }
        int frames_since(int place) const
        {
            // Needed when position is at length itself: the next line would take that place for 0
            // and call the newest sample a whole length old.
            if (place == position) return 0;
            const int frames = position - (place < length ? place : place - length);
            // With length 100 and position 10, place 95 gives -85 and so 16 frames: five up to
            // place 100, one to place 0 and ten more.
            return frames >= 0 ? frames : frames + length + 1;
        }
    };

    struct Tape
    {
        // A power of two, so that newest may overflow and the remainder still runs on without a
        // jump. It also exceeds the longest loop, so changing the length moves no samples.
        static constexpr std::uint32_t size = 2 * longest;
        std::int32_t samples[size] = {};
        std::uint32_t newest = 0;
        double offset = 2; // of what is played behind what is recorded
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

        std::int64_t at(int place, const Loop& loop) const
        {
            return samples[(newest - std::uint32_t(loop.frames_since(place))) % size];
        }

        void record(std::int32_t sample, const Loop& loop)
        {
            const int position = loop.position;
            samples[++newest % size] = sample;
            const std::int64_t one_ago = at(position >= 1 ? position - 1 : position - 1 + loop.length, loop);
            const std::int64_t two_ago = at(position >= 2 ? position - 2 : position - 2 + loop.length, loop);
            // Only opposite signs count; a sample of exactly 0 is no crossing. The product is made
            // in 64 bits, as two large samples would overflow an int.
            if (one_ago * sample >= 0) return;

            newest_crossing = newest_crossing < most_crossings ? newest_crossing + 1 : 0;
            crossing_count = std::min(crossing_count + 1, most_crossings);
            crossings[newest_crossing] = {position, sample + one_ago + two_ago};
        }

        std::int32_t play(double drift, const Loop& loop, double tightness)
        {
            const int length = loop.length;
            offset += drift;
            // If this splice lands below 0, the next line catches it. By then the crossings are
            // used up, so that one simply adds a length.
            if (offset > length) splice(-length, tightness);
            if (offset < 0) splice(length, tightness);

            std::int64_t next = read(loop);
            // A straight line through the last two outputs: after 80 and 100 it expects 120. It
            // stands in for a sample beyond full scale and softens a splice: if the tape then
            // reads 40, 80 is played.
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
            // Notes serve for one splice only. Until the signal crosses 0 again, another splice
            // moves by a whole round.
            newest_crossing = crossing_count = 0;
        }

        std::int64_t read(const Loop& loop) const
        {
            int whole = int(offset);
            // int() cuts towards 0, so a negative offset needs one less: -0.5 becomes -1 with a
            // part of 0.5, and part stays from 0 to below 1.
            if (whole > offset) --whole;
            const double part = offset - whole;

            int from = loop.position - whole;
            if (from < 0) from = loop.length - 1 - (-from - 1) % loop.length;
            if (from > loop.length) from = (from - 1) % loop.length + 1;

            const std::int64_t a = at(from, loop), b = at(from + 1, loop), c = at(from + 2, loop);
            const std::int64_t sum =
                std::int64_t((1 - part) * double(c)) + b + std::int64_t(double(a) * part);
            // The mean of neighbours dulls the sound; taking off a little of their bend gives some
            // of it back. With b at 100 between two zeros the result is 52 instead of 50.
            return (sum - (a + c - 2 * b) / 50) / 2;
        }
    };

    double drift = 0, tightness = 0;
    d2 wet = 1.;

    d2 one_ago = 0.; // of the input
    SwingSum emphasis;
    Loop loop;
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
