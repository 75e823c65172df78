#pragma once

#include "common/dsp/lanes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <utility>

// What the reverbs of the collection are built from.

namespace collection
{
// Those below 1000. Delays that share no divisor seldom echo at the same time.
inline constexpr std::array<int, 168> primes = [] {
    std::array<int, 168> found = {};
    int count = 0;
    for (int n = 2; n < 1000; ++n)
        if (std::none_of(found.begin(), found.begin() + count, [n](int prime) { return n % prime == 0; }))
            found[std::size_t(count++)] = n;
    return found;
}();

// Delay lines for both channels that grow together: units[i] is the length of line i at size 1, in frames.
template <const auto& units, int largest_size> class DelayLines
{
public:
    // The first one holds at once. Others may come every four frames: that's how long a small change takes.
    void set_size(double new_size)
    {
        wanted_size = new_size;
        stride = std::clamp(std::abs(wanted_size - size) / 4, pace / 1000, pace);
        if (size > 0) return;
        size = new_size;
        for (int i = 0; i < count; ++i) lengths[i] = whole_length(i);
    }
    // Call it before each frame: while sound plays, lengths change as if a tape ran faster or slower. In the
    // end they settle at whole frames.
    void approach_size()
    {
        if (size != wanted_size) {
            const double before = size;
            approach(size, wanted_size, stride);
            for (int i = 0; i < count; ++i) lengths[i] += (size - before) * units[i];
            is_settled = false;
        }
        else if (!is_settled) {
            is_settled = true;
            for (int i = 0; i < count; ++i) is_settled &= approach(lengths[i], whole_length(i), 1. / 256);
        }
    }

    void write(int line, d2 x)
    {
        int& position = positions[line];
        cells[starts[line] + position] = x;
        position = position + 1 < room(line) ? position + 1 : 0;
    }
    // What was written a length ago, or some frames after that.
    d2 read(int line, int later = 0) const { return written(line, int(lengths[line]) + 1 - later); }

    d2 delay(int line, d2 x)
    {
        write(line, x);
        return read(line);
    }
    d2 allpass(int line, d2 x)
    {
        const d2 old = written(line, int(lengths[line])), fresh = x - 0.5 * old;
        write(line, fresh);
        return 0.5 * fresh + old;
    }

private:
    static constexpr int count = int(std::size(units));
    // Each has two cells more than its length: for what is written, and for the frame before the oldest.
    static constexpr auto starts = [] {
        std::array<int, count + 1> starts = {};
        for (int i = 0; i < count; ++i) starts[i + 1] = starts[i] + units[i] * largest_size + 2;
        return starts;
    }();
    static constexpr int room(int line) { return starts[line + 1] - starts[line]; }

    d2 written(int line, int writes_ago) const
    {
        const int cell = positions[line] - writes_ago;
        const d2 x = cells[starts[line] + (cell >= 0 ? cell : cell + room(line))];
        if (is_settled) return x;
        const d2 earlier = cells[starts[line] + (cell >= 1 ? cell : cell + room(line)) - 1];
        return x + (earlier - x) * (lengths[line] - int(lengths[line]));
    }

    int whole_length(int line) const { return int(size * units[line]); }

    static bool approach(double& value, double target, double step) // whether it is there
    {
        const bool arrives = std::abs(target - value) <= step;
        value = arrives ? target : value + std::copysign(step, target - value);
        return arrives;
    }

    static constexpr double pace = 0.25 / *std::max_element(std::begin(units), std::end(units));
    double size = 0, wanted_size = 0, stride = 0;
    double lengths[count] = {};
    bool is_settled = true;
    int positions[count] = {};
    d2 cells[starts[count]] = {};
};

// What can't glide, like a set of echoes: the next one fades in over the last.
// One that is set meanwhile waits.
template <class Setting> class FadingChange
{
public:
    Setting now = {}, before = {};

    void set(const Setting& setting)
    {
        next = setting;
        waits = true;
    }
    void begin_four()
    {
        if (!waits || share > 0) return;
        before = std::exchange(now, next);
        share = std::exchange(is_first, false) ? 0 : 1;
        waits = false;
    }

    bool is_fading() const { return share > 0; }
    double next_share_of_before() // once per frame
    {
        return share = std::max(0., share - 1. / 256);
    }

private:
    Setting next = {};
    bool waits = false, is_first = true;
    double share = 0;
};

// Each of four less the other three. With a gain of 0.5 their energy stays the same.
inline void reflect(d2* four)
{
    const d2 sum = (four[0] + four[1]) + (four[2] + four[3]);
    for (int i = 0; i < 4; ++i) four[i] = four[i] + four[i] - sum;
}
}
