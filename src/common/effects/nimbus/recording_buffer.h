#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/macro/maths.h"
#include "common/effects/shared/zeroed_array.h"

// The last seconds of a stereo signal, to be read from any place at any speed. While it is frozen, it stays
// as it is; after that it goes on without a seam.
class RecordingBuffer
{
public:
    // Frames since the start of the memory, with 32 bits behind the point.
    using Place = std::int64_t;
    static Place to_place(double frames) { return Place(frames * 4294967296.); }

    // Empty. The same memory holds longer recordings of one channel, and still longer ones of eight bits.
    void restart(bool is_mono, bool eight_bits);

    // A full block, or half of one where the rate is halved: always the same since the start.
    void write(const float* left, const float* right, int frames, bool is_frozen);

    int size() const { return length; } // in frames
    int head() const { return next; }   // where the next frame goes: the oldest one lies there
    bool is_mono() const { return mono; }
    float sum_of_channels(int frame) const { return memory[2 * frame] + memory[2 * frame + 1]; }

    // Left and right at a place, then at another one. The curve runs through the four frames from there on,
    // of which the second is the one that is heard. Places may lie up to one length behind the end.
    f4 read(Place a, Place b) const
    {
        const float *from_a = frame_at(a), *from_b = frame_at(b);
        const f4 a01 = f4::load_unaligned(from_a), a23 = f4::load_unaligned(from_a + 4);
        const f4 b01 = f4::load_unaligned(from_b), b23 = f4::load_unaligned(from_b + 4);
        const float t_a = fraction(a), t_b = fraction(b);
        return hermite4(low_lanes(a01, b01), high_lanes(a01, b01), low_lanes(a23, b23), high_lanes(a23, b23),
                        f4(t_a, t_a, t_b, t_b));
    }

private:
    static constexpr int longest = 118752;
    static constexpr int overlap = 8; // frames that follow the last one once more
    static constexpr int seam = 256;  // frames

    const float* frame_at(Place place) const
    {
        const int frame = int(place >> 32);
        return memory.data() + 2 * (frame < length ? frame : frame - length);
    }
    static float fraction(Place place) { return float(int(place >> 8 & 0xffffff)) / 16777216.f; }

    void continue_frozen(float* frames, int count);

    ZeroedArray<float> memory{2 * (longest + overlap)}; // left and right in turn
    int length = BLOCK_SIZE;
    int next = 0;
    int written = 0; // frames since the restart
    bool mono = false, companded = false;

    // What would have followed the frozen end
    float continuation[2 * seam];
    int continued = 0, joined = 0; // frames
    bool was_frozen = false;
};
