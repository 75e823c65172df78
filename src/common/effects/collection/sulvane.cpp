/*
 * Sends the input through a delay that wavers, a highpass with a sine clip, and a leaky sum that
 * loses a smeared average of the tape before it is clipped again. Two banks take turns with the
 * filter states, while both delay lines and the flutter's phase advance at every frame. set turns
 * the two tape speeds into the coefficients.
 */
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// A tape machine that is set by its speeds for highs and lows, in inches per second: it flutters, saturates,
// smooths as its head does, and hisses a little.
class Sulvane : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        const double scale = s.overall_scale;
        input_gain = from_decibels(s[input] * 36. - 18.);

        const double high_speed = speed(s[tape_high]), low_speed = speed(s[tape_low]);
        low_cut = std::min(low_speed / 430 / scale, 1.);
        keep_integral = 1 / (1 + high_speed / 15 / scale);
        keep_average = 1 / (1 + 2 / (low_speed * low_speed) / scale);
        // Three times the term in keep_integral, so the tape speed cancels out for a steady x:
        // with that term as k, the integral settles at x * (1 + k) / k, and both factors make 3 *
        // x of it.
        head_gain = high_speed / 5 / scale;

        hiss_spread = 0.11 / std::sqrt(high_speed) + 0.04;
        hiss = s[noise] * 0.5;

        flutter_depth = std::min(s[flutter] * s[flutter] * scale, 14.); // twice that fits the line
        phase_stretch = 1 + s[flutter] * s[flutter] * 0.0005;
        phase_step = 0.00581 / scale;
        rate_glide = 0.006 / scale;

        // Below the middle the wet part is subtracted from the full input: mix 0.25 gives a share
        // of -0.5 and dry 1, mix 0.75 gives 0.5 of each, before the output gain.
        const double share = s[mix] * 2. - 1;
        wet = from_decibels(s[output] * 36. - 18.) * share;
        dry = share > 0 ? 1 - share : 1;
    }

    d2 step(d2 in)
    {
        const double chance = rand15() * (1. / 32767);
        flutter_line.push(in);
        d2 x = flutter_line.between((sine(phase) + 1) * flutter_depth);
        turn(chance);

        Bank& bank = banks.next();
        bank.low += (x - bank.low) * low_cut;
        x = sine_clip((x - bank.low) * input_gain);

        tape.push(x);
        bank.integral = bank.integral * keep_integral + x;
        bank.average = bank.average * keep_average + smeared() * (1. / 128);
        x = sine_clip((bank.integral - bank.average * keep_average) * keep_integral * head_gain);

        const double hiss_now = (rand15() * (1. / 32767) * hiss_spread + hiss_spread + 0.55) * hiss;
        // The chance varies how much of the previous input frame is mixed in, so a silent input
        // gets no hiss. By default the share moves between about 0.154 and 0.170.
        x = blend(x, last, hiss_now);
        last = in;
        return x * wet + in * dry;
    }

    enum
    {
        input,
        tape_high,
        tape_low,
        flutter,
        noise,
        output,
        mix
    };

private:
    // Neither speed can reach zero, which the divisions in set rely on: the range is 1.65 to 165.
    // The default's fourth power is 0.1, which makes 17.985.
    static double speed(double value) { return (value * value * value * value * 148.5 + 1.5) * 1.1; }

    // The wheel takes a new speed by chance after each turn, and glides there.
    void turn(double chance)
    {
        rate += (target_rate - rate) * rate_glide;
        phase = (phase + rate * phase_step) * phase_stretch;
        if (phase < 4 * half_pi) return;
        phase = 0;
        // At least 0.02, so the wheel can't come to a halt and wait forever for its next turn.
        target_rate = chance * 0.98 + 0.02;
    }

    // What the tape holds before and after the head's gap, by and by half as strong.
    d2 smeared() const
    {
        static constexpr int farthest[] = {130, 116, 112, 110, 106, 104, 100, 92, 86};
        static constexpr int far[] = {82, 76, 74, 70, 64, 62, 56, 50, 46, 44, 40, 34, 32};
        static constexpr int middle[] = {26, 22, 20, 16, 14}, near[] = {10, 8, 6}, nearest[] = {5, 4};
        const auto sum = [this](const auto& taps) {
            d2 sum = 0.;
            for (int frames_ago : taps) sum += tape[frames_ago];
            return sum;
        };
        // Nested halving weighs the groups 1/16, 1/8, 1/4, 1/2 and 1, from farthest to nearest. A
        // steady tape of 1 sums to 6.9375.
        return (((sum(farthest) * 0.5 + sum(far)) * 0.5 + sum(middle)) * 0.5 + sum(near)) * 0.5 +
               sum(nearest);
    }

    struct Bank
    {
        d2 low = 0., integral = 0., average = 0.;
    };

    d2 input_gain = 1., low_cut = 0., keep_integral = 1., keep_average = 1., head_gain = 1., wet = 1.,
       dry = 0.;
    double hiss_spread = 0, hiss = 0;
    double flutter_depth = 0, phase_stretch = 1, phase_step = 0, rate_glide = 0;

    // The delay reaches 28 frames at most, as the depth is capped at 14 and the sine plus one at
    // 2.
    History<31> flutter_line;
    double phase = 0, rate = 0.5, target_rate = 0.5;
    EvenOdd<Bank> banks;
    // Has to hold the farthest tap in smeared, 130 frames back.
    History<132, 131> tape;
    d2 last = 0.;
};

constinit const DataSheet collection::sulvane{
    "Sulvane",
    {
        {"Input Gain", 0.5f, range(-18, 18, " dB").bipolar()},
        {"Tape High", 0.5623413f, range(1.5f, 150, " ips", 4)},
        {"Tape Low", 0.5623413f, range(1.5f, 150, " ips", 4)},
        {"Flutter", 0.5f, percent},
        {"Noise", 0.5f, percent},
        {"Output Gain", 0.5f, range(-18, 18, " dB").bipolar()},
        {"Mix", 1, range(-100, 100, " %").bipolar()},
    },
    member<Sulvane>,
};
