/*
 * Finds where a recording resembles another part of itself by comparing signs, 64 at a time. start
 * copies them into bits, twice as many for the searched part, since a late start still needs a
 * full pattern behind it. advance then spreads the comparisons over several calls and keeps the
 * best start so far. As the bits are copies, what is recorded meanwhile doesn't disturb the
 * search.
 */
#include "common/effects/nimbus/sign_correlator.h"

#include <algorithm>
#include <cmath>

// In full words: the first sample is the highest bit.
void SignCorrelator::extract(const RecordingBuffer& recording, int from, int count, float stride, Word* to)
{
    const int length = recording.size();
    const auto step = std::int64_t(stride * 65536.f);
    // Sixteen bits lie behind the point, so a place in a long recording needs more than 32. The
    // second remainder brings a negative start into the ring.
    std::int64_t place = std::int64_t((from % length + length) % length) << 16;
    for (int word = 0; word * 64 < count; ++word) {
        Word bits = 0;
        for (int i = 0; i < 64; ++i, place += step) {
            int frame = int(place >> 16);
            if (frame >= length) frame -= length;
            const float t = float(int(place & 0xffff)) * (1.f / 65536.f);
            const float a = recording.sum_of_channels(frame), b = recording.sum_of_channels(frame + 1);
            bits = bits << 1 | Word(a + t * (b - a) > 0.f);
        }
        to[word] = bits;
    }
}

void SignCorrelator::start(const RecordingBuffer& recording, double pattern, int first, int length,
                           float frames_apart)
{
    const double whole = std::floor(pattern);
    // A pattern at 1000.25 and a first start of 400 give 400.25, so the result lies whole frames
    // from the pattern.
    from = first + (pattern - whole);
    stride = frames_apart;
    count = std::clamp(int(float(length) / stride), 1, most_signs);
    extract(recording, int(whole), count, stride, pattern_signs);
    extract(recording, first, 2 * count, stride, signs);
    next = best = 0;
    fewest = count + 1;
}

int SignCorrelator::differences(int start) const
{
    // Counts bits for each byte: with at most words * 8 = 208 they don't overflow.
    const Word* here = signs + start / 64;
    const int shift = start % 64;
    const auto count_bytes = [&](int i, Word mask) {
        // Two shifts, as a single one by 64 isn't defined: with a shift of 0 they leave nothing of
        // the next word.
        Word x = ((here[i] << shift | here[i + 1] >> 1 >> (63 - shift)) ^ pattern_signs[i]) & mask;
        x -= x >> 1 & 0x5555555555555555;
        x = (x & 0x3333333333333333) + (x >> 2 & 0x3333333333333333);
        return (x + (x >> 4)) & 0x0f0f0f0f0f0f0f0f;
    };
    Word bytes = 0;
    const int whole = count / 64;
    for (int i = 0; i < whole; ++i) bytes += count_bytes(i, ~Word(0));
    if (count % 64) bytes += count_bytes(whole, ~Word(0) << (64 - count % 64));
    const Word pairs = (bytes & 0x00ff00ff00ff00ff) + (bytes >> 8 & 0x00ff00ff00ff00ff);
    return int(pairs * 0x0001000100010001 >> 48);
}

void SignCorrelator::advance(int share, int whole)
{
    // With 1000 starts left, 1 of 4 does 250, and 1 of 3 then does 250 of the other 750. Of equal
    // matches the earliest stays.
    const int until = next + (count - next) * share / whole;
    for (; next < until; ++next) {
        const int found = differences(next);
        if (found < fewest) {
            fewest = found;
            best = next;
        }
    }
}
