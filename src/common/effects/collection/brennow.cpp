/*
 * Mixes the input with its echo, measures that with peaks removed, and derives a gain from it. The
 * gain shapes the output and also sets how much echo the next frame hears, so direct_share links
 * one frame to the next and starts at 1, without echo.
 */
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// A compressor that looks past single peaks. The more it holds down, the more its output bends like a sine,
// and the more of an echo it mixes in.
class Brennow : public AddingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        threshold = 0.001 + std::pow(1. - s[amount], 5);
        // An amount of 0.3 gives a threshold of 0.169 and a makeup of 2.43; at 1 they are 0.001
        // and 31.6.
        makeup = std::sqrt(1 / threshold);
        least_gain = 0.023 * s[amount] * s[amount];
        pace = (300000. + 100000. * s[amount]) / s.overall_scale;
        pace_of_silence = std::sqrt(pace);
        echo_delay = std::min(int(s.overall_scale * 1450), longest_delay);
        level = s[output];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        const d2 heard = blend(echo(in), in, direct_share);
        const d2 size = abs(without_peaks(heard));
        const d2 control = both_computers.next().compress(size, threshold, size * pace + pace_of_silence);
        const d2 gain = control * control + least_gain;

        const d2 x = heard * makeup;
        direct_share = blend(1., gain * 0.2 + max(0.65, 0.95 - 0.08 * abs(x)), wet);

        const d2 held = x * gain;
        // Within these limits the square is at most half pi, where the sine peaks, so louder input
        // cannot fold back down.
        const d2 bent = sine_of_square(clamp(held, -root_of_half_pi, root_of_half_pi));
        return blend(in, (held * gain + bent * (1. - gain)) * level, wet);
    }

    enum
    {
        amount,
        output,
        mix
    };

private:
    d2 echo(d2 x)
    {
        line[position] = x;
        // The line is a ring of echo_delay + 1 cells, walked downwards. The cell read here is the
        // next to be overwritten and so echo_delay frames old. A position beyond a delay that has
        // become shorter goes back to its top.
        position = position > 0 && position <= echo_delay ? position - 1 : echo_delay;
        return line[position];
    }

    // Whatever is louder than the samples before it is drawn towards them.
    d2 without_peaks(d2 x)
    {
        // A lone 1 after silence gives 0, as the sample before it was 0. If a second 1 follows,
        // the older zeros still pull it down, to 0.5025 in the first round.
        d2 calm = select(abs(x) > abs(last), last, x);
        constexpr double weights[] = {1 / 1.99, 1 / 1.98, 1 / 1.97, 1 / 1.96};
        for (int i = 0; i < 4; ++i)
            calm = select(abs(calm) > abs(older[i]), (older[i] + calm) * weights[i], calm);

        // Unaltered samples are kept, moved from the oldest end so that none is overwritten before
        // it was copied.
        for (int i = 3; i > 0; --i) older[i] = older[i - 1];
        older[0] = last;
        last = x;
        return calm;
    }

    double threshold = 1, makeup = 1, least_gain = 0, pace = 1, pace_of_silence = 1;
    d2 level = 1., wet = 1.;

    static constexpr int longest_delay = 9999;
    d2 line[longest_delay + 1] = {};
    int position = 0, echo_delay = 0;

    d2 direct_share = 1.;
    d2 last = 0., older[4] = {};
    EvenOdd<GainComputer> both_computers;
};

constinit const DataSheet collection::brennow{
    "Brennow",
    {
        {"Amount", 0.3f, percent},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Brennow>,
};
