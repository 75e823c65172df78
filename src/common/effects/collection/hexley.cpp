/*
 * The gain for a frame comes from what the frames before it lost to clipping, so this is a
 * feedback loop: read the windows, clip, then add the new loss to them. Left and right share the
 * position and the longest length, but each has its own sum and its own current length. The sum is
 * kept up to date by adding what enters and subtracting what leaves.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// Drives into a sine and remembers how much that took away. The sum of it over a window, whose length
// wanders, turns the drive down: what clips for long is compressed.
class Hexley : public AddingFill, public SignedDither
{
public:
    void set(const Settings& s)
    {
        drive = from_decibels(24. * s[Hexley::input] - 12.);
        longest = std::max(int(s[expand] * s[expand] * s[expand] * longest_window), 50);
        // Longer windows weigh more: a longest of 3000 doubles it.
        weight = 2. * s[clamping] * (1 + longest / 3000.);
        level = s[output];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        position = position > 1 ? position - 1 : longest_window;

        const d2 mean = d2(left.sum, right.sum) / d2(left.length, right.length);
        // The weight counts twice, here and in what was stored. With an empty sum the gain is the
        // full drive.
        const d2 gain = drive / max(1., mean * weight + 1.);
        const d2 x = in * gain, size = abs(x);
        const d2 clipped = sine_clip(size);
        // While the gain is 1 or more the loss is measured against the input, so it is negative
        // where the drive makes a sample louder.
        const d2 taken = (select(gain < d2(1.), size, abs(in)) - clipped) * weight;

        left.add(position, float(taken.first()), size.first(), longest);
        right.add(position, float(taken.second()), size.second(), longest);
        return blend(in, with_sign_of(clipped, x) * level, wet);
    }

    enum
    {
        input,
        clamping,
        expand,
        output,
        mix
    };

private:
    static constexpr int longest_window = 5000;

    struct Window
    {
        float taken[2 * longest_window + 1] = {}; // each written twice, so that no reader has to wrap around
        int length = 500;
        double sum = 0;

        void add(int position, float amount, double loudness, int longest)
        {
            // Near silence the sum drains by itself, so the gain recovers even before the old
            // losses leave the window.
            if (loudness < 0.01) sum *= 0.9999;
            // A sample driven past the top of the sine pulls the window towards 8 frames, one
            // frame at a time.
            const int limit = loudness > half_pi ? 8 : longest;

            taken[position] = taken[position + longest_window] = amount;
            sum += amount;
            // Grows by chance, the less often the closer it is to the limit: a length of 500 with
            // a limit of 1000 grows in about half of the frames. Nothing leaves the window then.
            if (rand15() * limit > length * 32767) {
                ++length;
            }
            else {
                sum -= taken[position + length];
                if (limit < length) {
                    length = std::max(length - 1, 2);
                    // The window got one frame shorter, so a second value has to leave the sum
                    // along with the oldest.
                    sum -= taken[position + length];
                }
            }
            // Negative losses and the draining above can push the sum below 0, which would
            // otherwise lower the divisor of the gain.
            sum = std::max(0., sum);
        }
    };

    d2 drive = 1., weight = 0., level = 1., wet = 1.;
    int longest = 50;
    int position = 1; // 1 to longest_window, counting down
    Window left, right;
};

constinit const DataSheet collection::hexley{
    "Hexley",
    {
        {"Drive", 0.5f, range(-12, 12, " dB").bipolar()},
        {"Clamp", 0.5f, percent},
        {"Expand", 0.5f, range(0, 5000, " samples", 3).whole()},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Hexley>,
};
