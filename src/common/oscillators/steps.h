#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/lanes.h"
#include "common/dsp/tables.h"

// Waves that are made of steps. Each step is written as an impulse of twelve samples, placed exactly between
// two of them; the sum of all samples then has edges with hardly any aliases.

// The course of time in one block, in cycles of the played note. Frequency modulation bends
// it for all voices.
class NoteClock
{
public:
    NoteClock(float samples_per_cycle, const float* fm_source, float fm_depth); // the source may be null

    bool is_modulated() const { return modulated; }
    float cycles() const { return length; } // that the block lasts
    float sample_at(float time) { return modulated ? modulated_sample_at(time) : time * samples_per_cycle; }
    f4 samples_at(f4 times) { return modulated ? modulated_samples_at(times) : times * samples_per_cycle; }

private:
    float modulated_sample_at(float time);
    f4 modulated_samples_at(f4 times);

    bool modulated;
    float samples_per_cycle, length;
    int latest = 0;                          // the sample that was found last: the next is seldom far
    float start[BLOCK_SIZE_OVERSAMPLED + 1]; // of each sample
};

struct Impulse
{
    static constexpr int length = 12;

    f4 quads[3];

    // From a row of the table, which has one for each 256th of a sample,
    // on the straight line to the next one.
    Impulse(const float (&row)[2 * length], float rest)
    {
        for (int i = 0; i < 3; ++i) quads[i] = f4::load(row + 4 * i) + rest * f4::load(row + 4 * i + length);
    }

    void add_to(float* sum, float height) const
    {
        const f4 a = f4::load_unaligned(sum) + height * quads[0],
                 b = f4::load_unaligned(sum + 4) + height * quads[1],
                 c = f4::load_unaligned(sum + 8) + height * quads[2];
        a.store_unaligned(sum);
        b.store_unaligned(sum + 4);
        c.store_unaligned(sum + 8);
    }
};

// What a step changes in each channel, for 1 of its height.
template <class T> struct GainsOf
{
    T left, right;
};
using StepGains = GainsOf<float>;

// The steps of one block.
struct StepBuffer
{
    static constexpr int length = BLOCK_SIZE_OVERSAMPLED + Impulse::length;

    alignas(16) float left[length];
    alignas(16) float right[length]; // stereo only
    const bool stereo;

    explicit StepBuffer(bool stereo) : stereo(stereo) {}

    void add(float sample, float height, StepGains gains)
    {
        add(int(sample * 16777216.f), height * gains.left, height * gains.right);
    }
    void add(int place, float height_left, float height_right) // in 2^-24 samples
    {
        const int first = place >> 24;
        const Impulse impulse(sinc_table[place >> 16 & 255], float(place & 65535));
        impulse.add_to(left + first, height_left);
        if (stereo) impulse.add_to(right + first, height_right);
    }
};

// Steps of several voices, four at a time. They are written together, as the processor can't foresee which
// voices have one.
class CollectedSteps
{
public:
    explicit CollectedSteps(StepBuffer& out) : out(out) {}
    bool stereo() const { return out.stereo; }

    void add(f4 samples, f4 heights, GainsOf<f4> gains, f4 due)
    {
        if (quads == capacity) write();
        to_int_truncated(samples * 16777216.f).store_unaligned(places + 4 * quads);
        (heights * gains.left).store(left + 4 * quads);
        (heights * gains.right).store(right + 4 * quads);
        const unsigned written = lane_bits(due & (abs(heights) > f4::zero()));
        for (int lane = 0; lane < 4; ++lane) {
            chosen[count] = 4 * quads + lane;
            count += written >> lane & 1;
        }
        ++quads;
    }
    void write()
    {
        for (int k = 0; k < count; ++k) {
            const int i = chosen[k];
            out.add(places[i], left[i], right[i]);
        }
        count = quads = 0;
    }

private:
    static constexpr int capacity = 16;

    StepBuffer& out;
    int quads = 0, count = 0;
    int chosen[4 * capacity + 1];
    std::int32_t places[4 * capacity];
    alignas(16) float left[4 * capacity], right[4 * capacity];
};
