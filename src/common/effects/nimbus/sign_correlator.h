#pragma once

#include "common/effects/nimbus/recording_buffer.h"

#include <cstdint>

// Finds the place where a recording goes on most like it does from another one. To be quick, it only compares
// which samples lie above zero.
class SignCorrelator
{
public:
    // Looks for what follows `pattern`, with a start from `from` to `from` + length.
    // stride: frames for each compared one, at least length / most_signs.
    void start(const RecordingBuffer&, double pattern, int from, int length, float stride);
    void advance(int share, int whole); // does this share of what is left to do
    // May lie outside the recording; whole frames from the pattern, which then plays on as it is.
    double best_start() const { return from + double(int(float(best) * stride)); }

    static constexpr int most_signs = 1664;

private:
    using Word = std::uint64_t;
    static constexpr int words = most_signs / 64;

    static void extract(const RecordingBuffer&, int from, int count, float stride, Word* to);
    int differences(int start) const;

    alignas(16) Word pattern_signs[words] = {};
    alignas(16) Word signs[2 * words + 1] = {};
    double from = 0.; // the first start
    float stride = 1.f;
    int count = 0; // of signs in the pattern, and of starts to compare
    int next = 0, best = 0, fewest = 0;
};
