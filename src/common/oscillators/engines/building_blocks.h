#pragma once

#include "common/base/random.h"
#include "common/dsp/approximations.h"
#include "common/dsp/macro/filters.h"
#include "common/dsp/macro/maths.h"

#include <algorithm>

// What the engines are made of, beside the headers above. Frequencies are in cycles per sample, phases in
// cycles: fast_sin_2pi (phase) is a sine.

namespace quenna
{
inline constexpr float sample_rate = 48000.f; // of all engines, whatever the host's is

// The engines play 4.6 cents sharp: an A is at 441.17 Hz.
inline float note_to_frequency(float note)
{
    return 0.00028722224f * semitones_to_ratio(std::min(std::max(-128.f, note - 9.f), 127.f));
}

// Each from 0 up to, never, 1.
inline f4 four_random(SharedRandom& random)
{
    alignas(16) float lanes[4];
    random.next_floats(lanes, 4);
    return f4::load(lanes);
}

// Takes a value from where the last call left it to a new target, one step for each sample. T: float or f4.
template <class T> class Ramp
{
public:
    Ramp(T& stored, T target, int size)
        : stored(stored), now(stored), step((target - stored) * (1.f / float(size)))
    {
    }
    ~Ramp() { stored = now; }
    Ramp(const Ramp&) = delete;

    T next() { return now += step; }
    T value() const { return now; }
    T subsample(float share) const { return now + step * share; } // on the way to the next sample

private:
    T& stored;
    T now, step;
};
using ParameterRamp = Ramp<float>;

// The nearest whole number from 0 to maximum, but a value has to go a quarter further before it changes:
// controls that tremble don't make it chatter. Use the result as the next call's previous.
inline int quantize_with_hysteresis(float value, int previous, int maximum)
{
    const float hysteresis = value > float(previous) ? -0.25f : 0.25f;
    return std::clamp(int(value + hysteresis + 0.5f), 0, maximum);
}

// An edge between two samples, with no more aliases than it needs. t tells how long before the present sample
// the wave stepped up by 1, or its slope by 1 per sample. The first function corrects the present sample, the
// second one the next: so oscillators play one sample late.
template <class T> T blep_current(T t)
{
    return 0.5f * t * t;
}
template <class T> T blep_following(T t)
{
    return -0.5f * (1.f - t) * (1.f - t);
}
template <class T> T blamp_following(T t)
{
    const T u = 0.5f * t, u2 = u * u;
    return 0.1875f - u + 1.5f * u2 - u2 * u2;
}
template <class T> T blamp_current(T t)
{
    return blamp_following(1.f - t);
}

// The present sample of such an oscillator, and what is known of the next.
template <class T> struct BandLimited
{
    T now = 0.f, next = 0.f;

    void advance()
    {
        now = next;
        next = 0.f;
    }
    void step(T height, T t)
    {
        now += height * blep_current(t);
        next += height * blep_following(t);
    }
    void bend(T slope, T t)
    {
        now += slope * blamp_current(t);
        next += slope * blamp_following(t);
    }
};
using SampleWithEdges = BandLimited<float>;

// Four sawtooths from -1 up to 1.
struct Sawtooths
{
    f4 phases = 0.f, next_samples = 0.f;

    f4 next(f4 step)
    {
        BandLimited<f4> sample{0.f, next_samples};
        sample.advance();
        phases += step;
        const f4 end = (phases >= 1.f) & f4(1.f);
        phases -= end;
        sample.step(-end, phases / step);
        next_samples = sample.next + phases;
        return 2.f * sample.now - 1.f;
    }
};
}
