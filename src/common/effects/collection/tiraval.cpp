/*
 * Drives the signal into a clipping curve, adds 33 weighted earlier frames of the clipped result
 * and bends the sum with a cosine. set() picks a colour, which brings a kernel, two trims and a
 * window. step() keeps two measures of loudness, one before and one after the clipping, and
 * together they scale the leaning part of each tap.
 */
#include "common/effects/collection/kernels.h"
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// A saturator in eight colours. Each is a pattern of early repeats whose weights lean with how loud it has
// been lately.
class Tiraval : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        const Colour& now = colours[s.choice(colour, std::size(names))];
        // Steeper than usual decibels: here 14 of them, not 20, make a factor of 10.
        const auto gain = [](double decibels) { return std::pow(10., decibels / 14); };
        input_gain.set(gain(now.input_trim + s[input] * 36. - 18.));
        output_gain.set(gain(now.output_trim + s[makeup] * 36. - 18. + 3.3));
        wet = s[mix];

        kernel = &now.kernel;
        const double scale = std::clamp(s.overall_scale, 1., 4.5);
        // The first delay is at least 1, so the current frame is never its own repeat. The longest
        // is int(4.5 * 33) = 148, within the history's 154.
        for (int i = 0; i < 33; ++i) delays[i] = int(scale * (i + 1));
        window = std::max(int(now.window * scale), 3);
        per_window = 1. / window;
    }

    d2 step(d2 in)
    {
        const d2 x = in * input_gain.next();
        const d2 shaped = sine_clip(x);

        envelope = min(envelope * 0.999 + abs(x), 1.5);
        levels.push(abs(shaped));
        // A running mean without a loop: the newest level enters and the one that has just left
        // the window goes. The tiny constant drains what rounding or a changed window leaves
        // behind, and the clamp stops that at 0.
        mean_level = clamp(mean_level + (levels[0] - levels[window]) * per_window - 1e-6, 0., 100.);

        history.push(shaped);
        d2 y = shaped + repeats(mean_level * per_window * (envelope + 2.5));
        // Bends large values back: 1 becomes 1 - (1 - 0.54) = 0.54. The cosine is the same for y
        // and -y, so the sign has to be put back.
        y -= with_sign_of(1. - cosine(y), y);
        return blend(in, y * output_gain.next(), wet);
    }

    enum
    {
        colour,
        input,
        makeup,
        mix
    };
    static constexpr const char* const names[] = {"Dark", "Rock",  "Lush",  "Vibe",
                                                  "Holo", "Punch", "Steel", "Tube"};

private:
    struct Colour
    {
        const Kernel& kernel;
        int window;                     // frames that count for the level, at 44.1 kHz
        double input_trim, output_trim; // decibels, in the measure of the gains
    };
    // In the order of names, for one index picks from both.
    static constexpr Colour colours[] = {
        {dark_kernel, 4, -5.2, -0.3}, {rock_kernel, 3, -6.2, 0.5},  {lush_kernel, 5, -2.9, -0.7},
        {vibe_kernel, 8, -1.1, -0.6}, {holo_kernel, 5, -5.1, -0.2}, {punch_kernel, 7, -3.6, 0.3},
        {steel_kernel, 7, -2.3, 0.1}, {tube_kernel, 6, -2.9, 0.9},
    };

    d2 repeats(d2 level) const
    {
        // Sums apart, for each addition waits for the one before.
        d2 fixed[3] = {0., 0., 0.}, leaning[3] = {0., 0., 0.};
        for (int i = 0; i < 33; i += 3) {
            for (int j = 0; j < 3; ++j) {
                const d2 x = history[delays[i + j]];
                const Tap& tap = (*kernel)[std::size_t(i + j)];
                fixed[j] += x * tap.fixed;
                leaning[j] += x * tap.leaning;
            }
        }
        return fixed[0] + fixed[1] + fixed[2] + (leaning[0] + leaning[1] + leaning[2]) * level;
    }

    GlidingGain input_gain, output_gain;
    d2 wet = 1.;
    const Kernel* kernel = &dark_kernel;
    int delays[33] = {};
    int window = 3;
    double per_window = 1;

    History<154> history;
    History<45, 44> levels;
    d2 envelope = 0., mean_level = 0.;
};

constinit const DataSheet collection::tiraval{
    "Tiraval",
    {
        {"Color", 0, choice(Tiraval::names)},
        {"Input Gain", 0.5f, range(-18, 18, " dB")},
        {"Makeup Gain", 0.5f, range(-18, 18, " dB")},
        {"Mix", 1, percent},
    },
    member<Tiraval>,
};
