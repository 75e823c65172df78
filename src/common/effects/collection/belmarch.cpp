/*
 * Plays the input back from a short tape whose delay wanders, then splits it into highs, a middle
 * band and the rest. The bump runs beside them in a loop of its own and joins the band before
 * saturation, while the rest goes around it. Two banks take turns, so the filters of a bank see
 * every second frame, but both bumps are slowed down and heard in every frame.
 */
#include "common/effects/collection/registry.h"
#include "common/effects/collection/saturation.h"

using namespace collection;

// A tape machine: its flutter, highs that soften as they grow, a bump below 300 Hz that swings on by itself,
// and a middle band that saturates.
class Belmarch : public OneState
{
public:
    void set(const Settings& s)
    {
        const double gain = from_decibels((s[input] - 0.5) * 24.);
        // The gain is split at 0 dB: -6 dB halves what goes onto the tape, while +6 dB leaves that
        // alone and doubles the middle band after it was separated. The bump takes the whole gain.
        input_cut = std::min(gain, 1.);
        band_boost = std::max(gain, 1.);
        output_gain = from_decibels((s[output] - 0.5) * 24.);
        wet = s[mix];

        const double scale = s.overall_scale;
        // At a scale of 1 and no softening this is 1: the middle then equals the input, and no
        // highs are left to soften.
        softening = std::min((1 - s[soften] * s[soften] * 0.45) / scale, 1.);
        bump_gain = s[head_bump] * 0.25 * gain;
        bump_limit = 0.12 / scale;
        for (Bank& bank : banks) {
            bank.bump_filter.set_bandpass(0.007 / scale, 0.0009);
            bank.band_filter.set_bandpass(0.032 / scale, 0.0007);
        }

        const double depth = s[flutter] * s[flutter];
        flutter_glide = depth * 0.0024 / scale;
        // The cap keeps the longest delay inside the tape; at full flutter it takes effect from a
        // scale of about 9.1.
        flutter_depth = std::min(depth * scale * 70, flutter_length - 2.);
    }

    d2 step(d2 in)
    {
        const d2 x = play_back(in * input_cut);

        odd = !odd;
        Bank& bank = banks[odd];
        bank.middle += (x - bank.middle) * softening;
        const d2 highs = x - bank.middle;
        bank.swing(x, bump_limit);
        // The filter can overshoot, and an arcsine exists only from -1 to 1.
        d2 band = arcsine(clamp(bank.band_filter.step(sine(x)), -1., 1.));
        const d2 rest = x - band;

        // This is 1 - cos(|highs| * pi / 2), so quiet highs pass almost untouched and loud ones
        // are taken down: 0.1 gives 0.012, but 0.5 gives 0.29.
        const d2 soft = 1. - sine_of_quarter(half_pi - min(abs(highs) * half_pi, half_pi));
        band = band * band_boost - with_sign_of(soft, highs);

        const d2 friction = (1. - abs(band)) * 0.00013;
        for (Bank& each : banks) each.slow_down(friction);
        band += (banks[0].bump + banks[1].bump) * bump_gain;

        const d2 out = (root_sine(clamp(band, -1., 1.)) + rest) * output_gain;
        return blend(in, clamp(clipper.step(out, 0.99, 0.3819660112501051), -0.99, 0.99), wet);
    }

    enum
    {
        input,
        soften,
        head_bump,
        flutter,
        output,
        mix
    };

private:
    struct Bank
    {
        d2 middle = 0., bump = 0.;
        Biquad bump_filter, band_filter;

        void swing(d2 x, double limit)
        {
            const d2 pushed = x * 0.05 + bump;
            // The bump feeds itself through the filter, and the cube keeps it from growing without
            // end: at a scale of 1, a pushed value of 1 becomes 0.88.
            const d2 limited = pushed - pushed * pushed * pushed * limit;
            bump = arcsine(clamp(bump_filter.step(sine(limited)), -1., 1.));
        }
        // Below 0, where the band is loud, friction drives it on.
        void slow_down(d2 friction)
        {
            // The comparisons act as masks, per channel. A bump smaller than the friction is left
            // as it is, so that it cannot be pushed across zero and back.
            bump -= friction & (bump > friction);
            bump += friction & (bump < -friction);
        }
    };

    d2 play_back(d2 x)
    {
        tape.push(x);
        const double chance = state * (1. / 4294967295);
        // In this half of the wave the sine is 0 or less, and the rate stays below 1, so the delay
        // lies between 0 and flutter_depth.
        const d2 played = tape.between(sine(phase) * rate * rate * flutter_depth + flutter_depth);

        rate += (target_rate - rate) * flutter_glide;
        phase += rate * flutter_glide;
        if (phase >= 4 * half_pi) { // only the half of the wave that shortens the delay
            // The sine is 0 at both ends of the half wave, so the step back makes no jump. The new
            // rate is only a target, which the rate glides to.
            phase -= 2 * half_pi;
            target_rate = chance * 0.74 + 0.24;
        }
        return played;
    }

    d2 input_cut = 1., band_boost = 1., output_gain = 1., wet = 1., softening = 1., bump_gain = 0.;
    double bump_limit = 0, flutter_glide = 0, flutter_depth = 0;

    static constexpr int flutter_length = 640; // made for 384 kHz
    History<flutter_length> tape;
    double phase = 2 * half_pi, rate = 0.5, target_rate = 0.5;
    Bank banks[2];
    bool odd = false;
    RoundedClip clipper;
};

constinit const DataSheet collection::belmarch{
    "Belmarch",
    {
        {"Input Gain", 0.5f, range(-12, 12, " dB").bipolar()},
        {"Soften", 0.5f, percent},
        {"Head Bump", 0.5f, percent},
        {"Flutter", 0.5f, percent},
        {"Output Gain", 0.5f, range(-12, 12, " dB").bipolar()},
        {"Mix", 1, percent},
    },
    member<Belmarch>,
};
