#pragma once

#include "common/dsp/lanes.h"

// What members share, in double precision and for both channels at once.
// Nothing here calls a library function.

namespace collection
{
constexpr double half_pi = 1.5707963267948966;

// Of |x| up to half_pi; error 1e-15.
inline d2 sine_of_quarter(d2 x)
{
    const d2 x2 = x * x, x4 = x2 * x2;
    const d2 low = (-0.16666666666666072 + x2 * 0.008333333333282726) +
                   x4 * (-0.00019841269824853736 + x2 * 2.7557316608034622e-06);
    const d2 high = (-2.5051881879351066e-08 + x2 * 1.6048166167666455e-10) - x4 * 7.374360691567561e-13;
    return x + x * x2 * (low + x4 * x4 * high);
}

// Of |x| up to 6 million radians.
inline d2 sine(d2 x)
{
    const d2 rounder = 0x1.8p52; // leaves the number of half turns in the last bits
    const d2 shifted = x * 0.3183098861837907 + rounder;
    const d2 half_turns = shifted - rounder;
    const d2 rest = (x - half_turns * 3.1415926534682512) - half_turns * 1.2154201013012384e-10;
    const d2 odd = _mm_castsi128_pd(_mm_slli_epi64(_mm_castpd_si128(shifted.v), 63));
    return sine_of_quarter(rest) ^ odd;
}
inline d2 cosine(d2 x)
{
    return sine(x + half_pi);
}

// The usual saturation: a sine up to its crest, and flat from there on.
inline d2 sine_clip(d2 x)
{
    return sine_of_quarter(clamp(x, -half_pi, half_pi));
}

// Of -1 to 1; error 2e-12.
inline d2 arcsine(d2 x)
{
    const d2 size = abs(x);
    const d2 is_large = size > d2(0.5);
    const d2 square = select(is_large, 0.5 - 0.5 * size, size * size);
    const d2 root = select(is_large, sqrt(max(square, 0.)), size);

    const d2 s = square, s2 = s * s, s4 = s2 * s2;
    const d2 low = (1.0000000000008284 + s * 0.16666666613082337) +
                   s2 * (0.07500005674339077 + s * 0.044640558118576874);
    const d2 high = (0.030428232514130776 + s * 0.021854687048293683) +
                    s2 * (0.02068672880133356 + s * 0.001901301191648757);
    const d2 angle = root * (low + s4 * (high + s4 * 0.0329729188477044));
    return select(is_large, half_pi - 2. * angle, angle) | (x & d2(-0.));
}

// sin(x^2) / x: steeper than the sine, with a softer crest. For |x| up to the root of half_pi.
constexpr double root_of_half_pi = 1.2533141373155001;
inline d2 sine_of_square(d2 x)
{
    return sine_of_quarter(x * x) / select(x == d2(0.), 1., x);
}

inline double sine(double x)
{
    return sine(d2(x)).first();
}
inline double sine_clip(double x)
{
    return sine_clip(d2(x)).first();
}

inline d2 blend(d2 dry, d2 wet, d2 share)
{
    return dry * (1. - share) + wet * share;
}

double from_decibels(double decibels); // to a gain; for set(), not for each sample

// Controls move every four frames. Where a gain would leap audibly then, it gets there frame by frame.
class GlidingGain
{
public:
    void set(double new_target) // the first one holds at once
    {
        gain = is_new ? new_target : target;
        frames_left = is_new || gain == new_target ? 0 : 4;
        target = new_target;
        is_new = false;
    }
    d2 next()
    {
        if (frames_left > 0) gain += (target - gain) / frames_left--;
        return gain;
    }

private:
    double gain = 1, target = 1;
    int frames_left = 0;
    bool is_new = true;
};

inline d2 with_sign_of(d2 size, d2 sign)
{
    return abs(size) | (sign & d2(-0.));
}

// Towards zero to a whole number, within 32 bits.
inline d2 truncated(d2 x)
{
    return _mm_cvtepi32_pd(_mm_cvttpd_epi32(x.v));
}

// Away from zero to the next multiple of step.
inline d2 to_grid(d2 x, double step)
{
    const d2 rounder = 0x1p52;
    const d2 steps = abs(x) / step, nearest = steps + rounder - rounder;
    return with_sign_of((nearest + (d2(1.) & (nearest < steps))) * step, x);
}

// The gain of a compressor. It goes to a target in steps that shrink with the root of `speed`, and back to 1
// in steps that shrink with its square; `speed` itself moves towards the pace.
struct GainComputer
{
    d2 speed = 10000., gain = 1.;

    d2 follow(d2 exceeds, d2 target, d2 pace)
    {
        const d2 slowness = select(exceeds, sqrt(speed), speed * speed);
        gain += (select(exceeds, target, 1.) - gain) / slowness;
        speed = max(pace / speed + speed - 1., 0.7072); // lower ones overshoot more and more
        return gain;
    }
    d2 compress(d2 level, d2 threshold, d2 pace)
    {
        return follow(level > threshold, max(threshold / level, threshold), pace);
    }
};

// Two copies of a stage that take turns from frame to frame.
template <class Stage> class EvenOdd
{
public:
    EvenOdd() = default;
    explicit EvenOdd(const Stage& both) : stages{both, both} {}
    Stage& next() { return stages[turn = !turn]; }

private:
    Stage stages[2] = {};
    bool turn = false;
};

// The last frames: [0] is the newest. They are written twice, so that no reader has to wrap around. Where the
// copy isn't a whole round away, what lies beyond the seam is a frame older than asked for.
template <int length, int round = length, class Frame = d2> class History
{
public:
    void push(Frame x)
    {
        position = position > 0 ? position - 1 : length - 1;
        frames[position] = frames[position + round] = x;
    }
    const Frame& operator[](int frames_ago) const { return frames[position + frames_ago]; }
    d2 between(double frames_ago) const
    {
        const int whole = int(frames_ago);
        const d2* near = frames + position + whole;
        return near[0] + (near[1] - near[0]) * (frames_ago - whole);
    }

private:
    Frame frames[length + round] = {};
    int position = 1; // the first frame goes to the start
};

// Adds up how the signal changes, every other change upside down: only what swings from frame to frame builds
// up, and each frame only keep (0 to 1) stays of it.
class SwingSum
{
public:
    d2 step(d2 x, double keep)
    {
        const d2 change = last - x;
        last = x;
        const d2 sum = sums[turn] += change;
        sums[!turn] -= change;
        sums[0] = (sums[0] - (sums[0] - sums[1]) * (1. / 256)) * keep;
        sums[1] = (sums[1] - (sums[1] - sums[0]) * (1. / 256)) * keep;
        turn = !turn;
        return sum;
    }

private:
    d2 last = 0., sums[2] = {0., 0.};
    bool turn = false;
};

// Cuts at a level. The first and the last sample beyond it lie between it and their neighbour, the nearer to
// that one the more softness.
class RoundedClip
{
public:
    d2 step(d2 x, d2 level, double softness)
    {
        const d2 edge = level * (1 - softness);
        last = select(last >= level, select(x < level, edge + x * softness, level), last);
        last = select(last <= -level, select(x > -level, x * softness - edge, -level), last);
        x = select(x > level, select(last < level, last * softness + edge, level), x);
        x = select(x < -level, select(last > -level, last * softness - edge, -level), x);
        return last = x;
    }

private:
    d2 last = 0.;
};

// Two one-pole lowpasses in a row. share: of the way that each goes in a frame, 0 to 1.
struct TwoPoles
{
    d2 first = 0., second = 0.;

    d2 step(d2 x, d2 share)
    {
        first += (x - first) * share;
        return second += (first - second) * share;
    }
};

// The mean of the last frames, as many as `length` says; it needn't be a whole number.
template <int longest> class RunningBox
{
public:
    void set_length(double length)
    {
        const double limited = length < longest ? length : longest;
        whole = int(limited);
        part = limited - whole;
        weight = 1 / (limited > 1 ? limited : 1);
    }
    void clear() { frames = {}; }
    d2 step(d2 x)
    {
        frames.push(x);
        const d2* from = &frames[0];
        d2 even = from[whole] * part, odd = 0.; // apart, for each addition waits for the one before
        int i = 0;
        for (; i + 1 < whole; i += 2) {
            even += from[i];
            odd += from[i + 1];
        }
        if (i < whole) odd += from[i];
        return (even + odd) * weight;
    }

private:
    History<longest + 1> frames;
    int whole = 1;
    double part = 0, weight = 1;
};

// Second-order filter for both channels. frequency is a share of the sample rate, kept below 0.49.
class Biquad
{
public:
    void set_lowpass(double frequency, double q); // wherever it was, its sound goes on
    void set_bandpass(double frequency, double q)
    {
        set_poles(frequency, q);
        a0 = slope / q * norm;
        a1 = 0;
        a2 = -a0;
    }
    d2 step(d2 x)
    {
        const d2 y = x * a0 + s1;
        s1 = x * a1 - y * b1 + s2;
        s2 = x * a2 - y * b2;
        return y;
    }

private:
    void set_poles(double frequency, double q);

    double slope = 0, norm = 0, a0 = 0, a1 = 0, a2 = 0, b1 = 0, b2 = 0;
    d2 s1 = 0., s2 = 0.;
};
}
