/*
 * Keeps a string's past in a ring and reads it at fractional delays by weighting twelve
 * neighbouring samples. For each run, reach_back() first clears what was never written, then a
 * read delivers the samples, and write() appends the new ones and moves the position on. Reads
 * count from that position, so it must not move between reads of one run.
 */
#include "common/oscillators/string_delay_line.h"

#include "common/dsp/lanes.h"
#include "common/dsp/tables.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr int n_taps = 12;

// The weights of twelve samples for a point that lies so far, up to one sample, behind the seventh of them.
class Taps
{
public:
    explicit Taps(float fraction)
    {
        // A fraction of 0.25 gives 192, so row 192; a fraction of 0 gives row 256 with no rest.
        const float place = (1.f - fraction) * 256.f;
        const int row = int(place);
        weights = sinc_table[row];
        // In 65536ths of a row, the unit in which the table's slopes are stored, as in
        // StepBuffer::add().
        rest = (place - float(row)) * 65536.f;
    }
    f4 four(int first) const
    {
        return f4::load_unaligned(weights + first) + rest * f4::load_unaligned(weights + n_taps + first);
    }

private:
    const float* weights; // and how they change up to the next row
    f4 rest;
};

// The lanes add up to the sample.
inline f4 products(const float* samples, float fraction)
{
    const Taps taps(fraction);
    return taps.four(0) * f4::load_unaligned(samples) + taps.four(4) * f4::load_unaligned(samples + 4) +
           taps.four(8) * f4::load_unaligned(samples + 8);
}
}

void StringDelayLine::reach_back(float delay)
{
    const int needed = std::min(int(delay) + n_taps, size);
    // Goes backwards from the oldest readable sample, so silence never overwrites written ones. A
    // delay of 100.7 needs 112 samples; once they are filled, further calls do nothing.
    for (; filled < needed; ++filled) {
        const int slot = (position - filled - 1) & (size - 1);
        ring[slot] = 0.f;
        if (slot < tail) ring[slot + size] = 0.f;
    }
}

void StringDelayLine::write(const float* samples, int count)
{
    std::copy_n(samples, count, ring + position);
    // The copy behind the end lets reads run past it without wrapping. As no write crosses a
    // multiple of 64, it lies wholly inside the tail or wholly outside.
    if (position < tail) std::copy_n(samples, count, ring + position + size);
    position = (position + count) & (size - 1);
    filled = std::min(filled + count, size);
}

inline const float* StringDelayLine::taps_begin(int sample, int whole_delay) const
{
    // The seventh tap is the sample exactly whole_delay back. Five newer ones follow it, which is
    // why run_length() takes 5 off the delay.
    return ring + ((position + sample - whole_delay - 6) & (size - 1));
}

void StringDelayLine::read(const float* delays, float* out, int count) const
{
    auto read_one = [&](int i) {
        const int whole = int(delays[i]);
        return products(taps_begin(i, whole), delays[i] - float(whole));
    };
    int i = 0;
    for (; i + 4 <= count; i += 4)
        sums(read_one(i), read_one(i + 1), read_one(i + 2), read_one(i + 3)).store(out + i);
    for (; i < count; ++i) out[i] = sum(read_one(i));
}

// All samples share the taps of both ends and fade from one to the other.
void StringDelayLine::read_gliding(const float* delays, float* out, int count) const
{
    const float from = delays[0], to = delays[count - 1];
    const int whole = int(from);
    // One row of samples serves the whole run only if the whole delay stays the same. At least 4
    // samples also keep count - 1 above zero below.
    if (count < 4 || int(to) != whole || std::fabs(to - from) > 0.1f) return read(delays, out, count);

    const float* samples = taps_begin(0, whole);
    alignas(16) float taps[n_taps], change[n_taps];
    const Taps at_start(from - float(whole)), at_end(to - float(whole));
    for (int i = 0; i < n_taps; i += 4) {
        at_start.four(i).store(taps + i);
        ((at_end.four(i) - at_start.four(i)) * (1.f / float(count - 1))).store(change + i);
    }
    f4 sample = f4(0.f, 1.f, 2.f, 3.f);
    // Stores whole quads, so count must be a multiple of 4 here. With 8 samples, the last adds 7
    // times a seventh of the change and so arrives at the end's taps.
    for (int i = 0; i < count; i += 4) {
        f4 sum = f4::zero(), change_of_sum = f4::zero();
        for (int tap = 0; tap < n_taps; ++tap) {
            const f4 x = f4::load_unaligned(samples + i + tap);
            sum += x * taps[tap];
            if (from != to) change_of_sum += x * change[tap];
        }
        (sum + change_of_sum * sample).store(out + i);
        sample += 4.f;
    }
}
