/*
 * Keeps the past of each side in a ring of samples and sums many echoes out of it, four frames at
 * a time. set() only hands over a new choice of echoes; begin_four() takes it up, and steps()
 * fades from the old sums to the new ones. The result, with its sides swapped, is smoothed and
 * goes back into the rings with the next input.
 */
#include "common/effects/collection/delay_lines.h"
#include "common/effects/collection/echo_times.h"
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// An ambience of up to 481 echoes on each side. What they add up to comes back on the other side, through a
// sine that keeps it from growing.
class Elvastra : public OneState
{
public:
    void set(const Settings& s)
    {
        const int count = 1 + int(s[length] * s[length] * 480);
        // The start gives way to the count, so that first + count never passes the end of the
        // table. By default 20 echoes begin at number 19.
        crowd.set({.first = std::min(int(s[start] * s[start] * 480), int(std::size(left_echoes)) - count),
                   .count = count,
                   .level = 1 / std::sqrt(double(count)),
                   .feedback_level = 1 / std::sqrt(count + 1.)});
        const double rest = 1. - s[feedback];
        share = 1 - rest * rest;
        wet = s[mix];
    }

    void begin_four() { crowd.begin_four(); }

    void steps(d2 (&frames)[4])
    {
        d2 echoes[4], old_echoes[4] = {0., 0., 0., 0.};
        // The echoes are read before these four frames are written. An echo of fewer than four
        // frames would therefore find samples from a whole round ago.
        add_echoes(crowd.now, echoes);
        if (crowd.is_fading()) add_echoes(crowd.before, old_echoes);
        for (int i = 0; i < 4; ++i) {
            const double old = crowd.next_share_of_before();
            const d2 reverb = blend(echoes[i], old_echoes[i], old);
            const double feedback_level =
                share * std::lerp(crowd.now.feedback_level, crowd.before.feedback_level, old);

            // frames[i] must be read here, since the mix overwrites it below. The sine keeps what
            // returns within 1, whatever the echoes add up to.
            const d2 x = sine(returned) * feedback_level + frames[i];
            left.write(position + i, x.first());
            right.write(position + i, x.second());
            // share is both the level of the feedback and the pace of this smoothing. At Feedback
            // 0 returned stands still and isn't heard.
            returned += (swapped(reverb) - returned) * share;
            frames[i] = blend(frames[i], reverb, wet);
        }
        // The length is a multiple of four, so position comes back to exactly 0 and position + i
        // stays inside the ring.
        position = (position + 4) % line_length;
    }

    enum
    {
        start,
        length,
        feedback,
        mix
    };

private:
    static constexpr int line_length = 32768;

    struct Line
    {
        float samples[line_length + 4] = {}; // the first four once more, so that four in a row never wrap

        void write(int position, double x)
        {
            samples[position] = float(x);
            if (position < 4) samples[line_length + position] = float(x);
        }
        f4 four_from(int position) const
        {
            // The mask also wraps places before the start: -100 becomes 32668.
            return f4::load_unaligned(samples + (position & (line_length - 1)));
        }
    };

    struct Crowd
    {
        int first = 0, count = 1;
        double level = 1, feedback_level = 1;
    };

    void add_echoes(const Crowd& crowd, d2 (&sums)[4]) const
    {
        d2 left_early = 0., left_late = 0., right_early = 0., right_late = 0.;
        for (int i = crowd.first; i < crowd.first + crowd.count; ++i) {
            const f4 l = left.four_from(position - left_echoes[i]);
            const f4 r = right.four_from(position - right_echoes[i]);
            // Each read holds four frames of one side. They are summed as pairs in double, and
            // below the pairs are regrouped so that each sum holds left and right of one frame.
            left_early += to_double(l);
            left_late += to_double(high_lanes(l, l));
            right_early += to_double(r);
            right_late += to_double(high_lanes(r, r));
        }
        sums[0] = d2(left_early.first(), right_early.first());
        sums[1] = d2(left_early.second(), right_early.second());
        sums[2] = d2(left_late.first(), right_late.first());
        sums[3] = d2(left_late.second(), right_late.second());
        for (int i = 0; i < 4; ++i) sums[i] *= crowd.level;
    }

    FadingChange<Crowd> crowd;
    double share = 0;
    d2 wet = 1.;

    int position = 0;
    Line left, right;
    d2 returned = 0.;
};

constinit const DataSheet collection::elvastra{
    "Elvastra",
    {
        {"Start", 0.2f, percent},
        {"Length", 0.2f, percent},
        {"Feedback", 0, percent},
        {"Mix", 0.5f, percent},
    },
    member<Elvastra>,
};
