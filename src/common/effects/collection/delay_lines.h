#pragma once

#include "common/dsp/lanes.h"

#include <algorithm>
#include <array>
#include <iterator>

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
// One of length n has n + 1 cells. What they hold stays when their lengths change.
template <const auto& units, int largest_size> class DelayLines
{
public:
    void set_size(double size)
    {
        for (int i = 0; i < count; ++i) lengths[i] = int(size * units[i]);
    }
    void set_length(int line, int frames) { lengths[line] = frames; }

    void write(int line, d2 x)
    {
        cells[starts[line] + positions[line]] = x;
        positions[line] = following(line);
    }
    // What was written a length ago, or some frames after that.
    d2 read(int line, int later = 0) const
    {
        const int cell = positions[line] + later;
        return cells[starts[line] + (cell <= lengths[line] ? cell : cell - lengths[line] - 1)];
    }
    d2 delay(int line, d2 x)
    {
        write(line, x);
        return read(line);
    }
    d2 allpass(int line, d2 x)
    {
        const d2 old = cells[starts[line] + following(line)], fresh = x - 0.5 * old;
        write(line, fresh);
        return 0.5 * fresh + old;
    }

private:
    static constexpr int count = int(std::size(units));
    static constexpr auto starts = [] {
        std::array<int, count + 1> starts = {};
        for (int i = 0; i < count; ++i) starts[i + 1] = starts[i] + units[i] * largest_size + 1;
        return starts;
    }();

    int following(int line) const { return positions[line] < lengths[line] ? positions[line] + 1 : 0; }

    int lengths[count] = {}, positions[count] = {};
    d2 cells[starts[count]] = {};
};

// Each of four less the other three. With a gain of 0.5 their energy stays the same.
inline void reflect(d2* four)
{
    const d2 sum = (four[0] + four[1]) + (four[2] + four[3]);
    for (int i = 0; i < 4; ++i) four[i] = four[i] + four[i] - sum;
}
}
