#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// Up to three compressors in a row; the ratio says how many, and blends the last in. Each first bends its
// input by a sine as its level asks, then weighs both halves of the wave. The channels hold each other down.
class Quistor : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        drive = from_decibels(20. - 40. * s[threshold]);
        makeup.set(from_decibels(40. * s[Quistor::gain] - 20.));
        wet = s[mix];

        const double stages = std::sqrt(15. * s[ratio] * s[ratio] + 1) - 1;
        last_stage = int(std::min(stages, 2.99999));
        last_share = std::min(stages, 2.99999) - last_stage;

        const double quickness = 10 / std::sqrt(99. * s[attack] * s[attack] + 1);
        const double rates[] = {0.000782 / s.overall_scale, 0.000819 / s.overall_scale,
                                0.000857 / s.overall_scale};
        for (int i = 0; i < 3; ++i) {
            compressors[i].speed = quickness * rates[i];
            compressors[i].keep = 1 - compressors[i].speed;
        }
        compressors[2].keep = 1 - rates[2]; // whatever the attack
        window = std::clamp(int(s.overall_scale * 2.42), 1, Compressor::length - 2);
    }

    d2 step(d2 in)
    {
        position = position > 0 ? position - 1 : Compressor::length - 1;
        odd = !odd;

        d2 before = in, after = in;
        d2 x = compressors[0].bend(in, position, window) * drive;
        for (int i = 0;; ++i) {
            x = compressors[i].compress(x, odd);
            before = after;
            after = x / drive;
            if (i == last_stage) break;
            x = compressors[i + 1].bend(x, position, window);
        }
        return blend(in, blend(before, after, last_share) * makeup.next(), wet);
    }

    enum
    {
        threshold,
        ratio,
        attack,
        gain,
        mix
    };

private:
    struct Compressor
    {
        static constexpr int length = 500;

        double speed = 0, keep = 1;

        // Controls of the upper and of the lower half-wave, for even and odd frames: left, right.
        double up[2][2] = {{1, 1}, {1, 1}}, down[2][2] = {{1, 1}, {1, 1}};
        d2 up_level = 1., down_level = 1.;
        d2 last = 0.;

        d2 levels[2 * length - 1] = {}; // each written twice, the copy one place short of a whole round
        d2 mean_level = 0.;

        d2 bend(d2 x, int position, int window)
        {
            const d2 size = abs(x);
            const d2 controls = load(up[0]) + load(up[1]) + load(down[0]) + load(down[1]);
            levels[position] = levels[position + length - 1] =
                (0.0445556 - controls * 0.0033002236853241027) * size;

            mean_level += (levels[position] - levels[position + window]) / double(window) - 0.000001;
            mean_level = max(0., mean_level);
            const d2 restraint = max(0.5, min(1., 2. - mean_level));
            mean_level = min(1., mean_level);

            // From a sine, which fattens what is quiet, by way of the plain signal to one minus a cosine.
            const d2 lean = 1. - 2. * mean_level, share = abs(lean);
            const d2 is_fat = lean > d2(0.), angle = min(half_pi, size);
            const d2 wave = sine_of_quarter(select(is_fat, angle, half_pi - angle));
            const d2 shape = select(is_fat, wave, 1. - wave);
            return (x * (1. - share) + with_sign_of(shape * share, x)) * restraint;
        }

        d2 compress(d2 x, bool odd)
        {
            const d2 smooth = last * 0.3819660112501051 + x * 0.6180339887498949;
            last = x;
            const d2 rise = max(0.001, 1. + smooth), fall = max(0.001, 1. - smooth);
            follow(up_level, rise);
            follow(down_level, fall);

            alignas(16) double up_target[2], down_target[2], up_weight[2], down_weight[2], sample[2], out[2];
            (1. / (up_level * up_level)).store(up_target);
            (1. / (down_level * down_level)).store(down_target);
            min(1., rise * 0.5).store(up_weight);
            min(1., fall * 0.5).store(down_weight);
            x.store(sample);
            for (int side = 0; side < 2; ++side) {
                if (sample[side] > 0)
                    move(up[odd], side, up_target[side]);
                else
                    move(down[odd], side, down_target[side]);
                out[side] =
                    sample[side] * (up_weight[side] * up[odd][side] + down_weight[side] * down[odd][side]);
            }
            return clamp(d2::load(out), -36., 36.);
        }

        void follow(d2& level, d2 x) const
        {
            const d2 square = x * x;
            level += (square - level) * min(1., (square + 1.) * speed);
        }

        // A side that falls below the other draws it half the way down.
        void move(double (&control)[2], int side, double target) const
        {
            control[side] = keep * control[side] + speed * target;
            double& other = control[1 - side];
            if (control[side] < other) other = (other + control[side]) * 0.5;
        }

        static d2 load(const double (&both)[2]) { return d2::load_unaligned(both); }
    };

    GlidingGain makeup;
    double drive = 1, last_share = 0;
    d2 wet = 1.;
    int last_stage = 0;
    int window = 2;

    Compressor compressors[3];
    int position = 0;
    bool odd = false;
};

constinit const DataSheet collection::quistor{
    "Quistor",
    {
        {"Threshold", 0.5f, range(-20, 20, " dB").bipolar()},
        {"Ratio", 0.2f, range(1, 16, " : 1", 2)},
        {"Attack", 0.19202021f, range(1, 100, " ms", 2)},
        {"Makeup Gain", 0.5f, range(-20, 20, " dB").bipolar()},
        {"Mix", 1, percent},
    },
    member<Quistor>,
};
