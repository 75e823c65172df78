/*
 * Keeps sound in a ring of interleaved frames, rounded to sixteen or eight bits on the way in. The
 * first frames are repeated behind the end, so a reader of neighbouring frames needn't wrap
 * between them. While frozen the ring isn't touched; up to 256 frames of input are set aside
 * instead, and the first input after the thaw is blended out of them.
 */
#include "common/effects/nimbus/recording_buffer.h"

#include "common/dsp/macro/frames.h"

#include <algorithm>

namespace
{
f4 to_16_bits(f4 x)
{
    return to_float(to_int_truncated(clamp(x * 32768.f, -32768.f, 32767.f))) * (1.f / 32768.f);
}

// To one of the 256 levels of the mu-law and back: four bits behind the leading one, then half a step.
f4 to_8_bits(f4 x)
{
    // 0.5 becomes 4129, falls to 4096 in steps of 256, gains half a step and comes back as (4224 -
    // 33) / 8192, about 0.512. Zero becomes 33 and returns as zero.
    const i4 magnitude = bits_of(min(abs(x) * 8192.f + 33.f, 8191.f));
    const f4 level = from_bits((magnitude & i4(-0x80000)) + i4(0x40000));
    return (level - 33.f) * (1.f / 8192.f) | (x & f4(-0.f));
}
}

void RecordingBuffer::restart(bool is_mono, bool eight_bits)
{
    // This has to come before the length changes, as the old one tells where the repeated frames
    // lie.
    std::fill_n(memory.data(), 2 * written, 0.f);
    std::fill_n(memory.data() + 2 * length, 2 * overlap, 0.f);
    mono = is_mono;
    companded = eight_bits;
    length = mono ? (companded ? longest : 59360) : companded ? 65376 : 32672; // whole blocks
    next = written = 0;
    continued = joined = 0;
    was_frozen = false;
}

// Fades from what would have followed the frozen end to what comes in now.
void RecordingBuffer::continue_frozen(float* frames, int count)
{
    for (int i = 0; i < count && joined < continued; ++i, ++joined) {
        // With 32 frames set aside it falls from 32/33 to 1/33.
        const float weight = float(continued - joined) / float(continued + 1);
        for (int side = 0; side < 2; ++side)
            frames[2 * i + side] += weight * (continuation[2 * joined + side] - frames[2 * i + side]);
    }
}

void RecordingBuffer::write(const float* left, const float* right, int count, bool is_frozen)
{
    alignas(16) float frames[2 * BLOCK_SIZE];
    interleave(left, right, frames, count);
    if (is_frozen) {
        if (!was_frozen) continued = joined = 0;
        const int more = std::min(count, seam - continued);
        std::copy_n(frames, 2 * more, continuation + 2 * continued);
        continued += more;
    }
    else {
        continue_frozen(frames, count);
        float* to = memory.data() + 2 * next;
        for (int i = 0; i < 2 * count; i += 4) {
            const f4 x = f4::load(frames + i);
            (companded ? to_8_bits(x) : to_16_bits(x)).store_unaligned(to + i);
        }
        if (next == 0) std::copy_n(to, 2 * overlap, to + 2 * length);
        // The comparison is exact, so the length must be a multiple of count, or the head would
        // run past the end.
        next = next + count == length ? 0 : next + count;
        written = std::max(written, next == 0 ? length : next);
    }
    was_frozen = is_frozen;
}
