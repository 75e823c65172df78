/*
 * Splits the amplified input by a one-pole lowpass, saturates both parts in a stage each, and
 * sends their sum through a third. What the lowpass passes and x - low add up to the amplified
 * input again, so the split itself loses nothing. Every stage carries its own lean from frame to
 * frame, while the tubes are constants that pace fits to overall_scale.
 */
#include "common/effects/collection/registry.h"

using namespace collection;

// Saturates lows and highs apart, and then their sum. Each stage slowly leans to the side where it was driven
// too hard, and its gain falls as it leans.
class Ruvanth : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        gain.set(from_decibels(s[louder] * 24.));
        level = s[output];
        pace = 1 / s.overall_scale;
    }

    d2 step(d2 in)
    {
        const d2 x = in * gain.next();
        d2& low = lows.next();
        low = low * 0.9 + x * 0.1;

        const d2 low_part = low_stage.step(low, low_tube, pace);
        const d2 high_part = high_stage.step(x - low, high_tube, pace);
        const d2 sum = output_stage.step(low_part + high_part, output_tube, pace);
        return clamp(sum * level, -0.95, 0.95);
    }

    enum
    {
        louder,
        output
    };

private:
    struct Tube
    {
        double recovery, push; // per frame at 44.1 kHz
        double most_pushed;
        double damping;
    };
    static constexpr Tube low_tube = {0.0002364, 0.000243, 0.972, 0.39};
    static constexpr Tube high_tube = {0.0005484, 0.000407, 0.972, 0.6};
    static constexpr Tube output_tube = {0.0004716, 0.000326, 0.975, 0.36};

    struct Stage
    {
        d2 lean = 0.;

        d2 step(d2 x, const Tube& tube, double pace)
        {
            // Taken before lean changes, so it rests on the frame before. The square lets the bias
            // vanish in silence: at x = 0.5 it is half of lean, at 0 nothing.
            const d2 bias = 2. * min(1., x * x) * lean;

            const d2 recovery = tube.recovery * pace, push = tube.push * pace;
            lean -= recovery & (lean > d2(0.));
            // Tests lean as the line above left it. In the low tube at pace 1, a lean of 0.0001
            // falls to -0.0001364 there and gets the same step back here, so it stays at 0.0001.
            lean += recovery & (lean < d2(0.));

            const d2 bent = sine_clip(x);
            const d2 above = clamp(x - bent, -tube.most_pushed, tube.most_pushed);
            const d2 below = clamp(x + bent, -tube.most_pushed, tube.most_pushed);
            lean += above * push & (x > bent);
            lean -= below * push & (x < -bent);
            lean = clamp(lean, -1., 1.);
            // The divisor is at least 1, so leaning can lower the gain but not raise it. The bias
            // is added undamped.
            return bent / (abs(lean) * tube.damping + 1.) + bias;
        }
    };

    GlidingGain gain;
    d2 level = 1.;
    double pace = 1;

    EvenOdd<d2> lows{d2(0.)};
    Stage low_stage, high_stage, output_stage;
};

constinit const DataSheet collection::ruvanth{
    "Ruvanth",
    {
        {"Louder", 0, range(0, 24, " dB")},
        {"Output", 1, gain()},
    },
    member<Ruvanth>,
};
