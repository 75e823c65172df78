/*
 * Drives the input into a sine, samples the result with two holds of different rates, rounds each
 * to its own grid and averages them. The fast hold gets the mean of two neighbouring frames, the
 * slow one the plain frame. The last shaped and the last crushed value are carried over, so frames
 * have to come in order.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// Crushes twice: two holds, one 1.618 times as fast as the other, each with a grid of its own
// for what it holds.
class Splenn : public NoFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        gain = applied_gain(s[input_gain]);
        level = applied_gain(s[makeup_gain]);

        const double g = 1. + s[glitter], g2 = g * g;
        // The seventh power of g: without glitter 3 frames at a scale of 1, with all of it 130.
        // From 2 frames on, the fast rate too stays below 1, at most 0.809, which lets Hold
        // subtract a single 1 per round.
        const int frames = std::max(int((g2 * g2 * g2 * g + 2) * s.overall_scale), 2); // 1 would be mute
        slow.rate = 1. / frames;
        fast.rate = 1.61803398875 / frames;
        wet = s[mix];
        last_share = 0.5 * s[mix];
    }

    d2 step(d2 in)
    {
        const d2 full_scale = clamp(in * gain, -1., 1.) * root_of_half_pi;
        const d2 shaped = sine_of_square(full_scale);
        const d2 coarse = crush(slow.step(shaped), 1. / 600);
        const d2 coarser = crush(fast.step((shaped + last_shaped) * 0.5), 1. / 375);
        last_shaped = shaped;

        const d2 crushed = (coarse + coarser) * 0.5;
        const d2 soft = blend(crushed, last_crushed, last_share);
        last_crushed = crushed;
        return blend(in, soft * level, wet);
    }

    enum
    {
        input_gain,
        glitter,
        makeup_gain,
        mix
    };

private:
    // Stronger than the decibels that are shown: they count fourteen to a factor of ten.
    static double applied_gain(double value) { return from_decibels((36 * value - 18) * 20 / 14); }

    struct Hold
    {
        double rate = 1, phase = 0;
        d2 held = 0.;

        d2 step(d2 x)
        {
            phase += rate;
            if (phase <= 1) return held;
            phase -= 1;
            // At a rate of 0.25 the phase passes 1 at 1.25, so 0.75 * x is taken. This frame
            // returns the mean of old and new, which softens the edge; the next ones return the
            // new value.
            const d2 taken = x * (1. - phase), between = (taken + held) * 0.5;
            held = taken;
            return between;
        }
    };

    static d2 crush(d2 x, double grid)
    {
        const d2 crushed = to_grid(x, grid) * (1. - grid);
        // After the scaling, a value of exactly one grid step lies just below grid, so it is
        // silenced as well.
        return crushed & (abs(crushed) >= d2(grid));
    }

    d2 gain = 1., level = 1., wet = 1., last_share = 0.5;
    Hold slow, fast;
    d2 last_shaped = 0., last_crushed = 0.;
};

constinit const DataSheet collection::splenn{
    "Splenn",
    {
        {"Input Gain", 0.5f, range(-18, 18, " dB").bipolar()},
        {"Glitter", 0, percent},
        {"Makeup Gain", 0.5f, range(-18, 18, " dB").bipolar()},
        {"Mix", 1, percent},
    },
    member<Splenn>,
};
