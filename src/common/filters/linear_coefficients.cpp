/*
 * Turns cutoff, resonance and a few options into coefficient lists for the filter units. The
 * biquad kinds share one path: the clamped cutoff gives an Angle, the resonance a bandwidth, both
 * make a Biquad divided by its a0, and that becomes a rotation or a lattice. The others work
 * directly from the pitch. The order of a list must match the indices its unit reads.
 */
#include "common/filters/coefficients.h"

#include "common/dsp/approximations.h"
#include "common/filters/quad_filter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace filter_coefficients
{
namespace
{
constexpr double pi = std::numbers::pi;

// Where a biquad's cutoff lies on the unit circle.
struct Angle
{
    double sin, cos;

    Angle(const RateTables& tables, float cutoff)
    {
        float s, c;
        tables.note_to_omega(cutoff, s, c);
        sin = std::max(s, 0.0001f); // never quite the Nyquist frequency
        // At low cutoffs the cosine has too few digits left beside 1; the sine knows better.
        cos = std::copysign(std::sqrt(1. - sin * sin), c);
    }
};

struct Biquad
{
    double a1, a2, b0, b1, b2; // normalised: a0 is 1

    Biquad(double a0, double a1, double a2, double b0, double b1, double b2)
        : a1(a1 / a0), a2(a2 / a0), b0(b0 / a0), b1(b1 / a0), b2(b2 / a0)
    {
    }
};

// The poles are real ± i * imaginary: a1 = -1 and a2 = 0.5 give 0.5 and 0.5. With b0 taken out as
// the direct path, m and n weight the two states so that their sum gives the rest of the
// numerator. The floor under the imaginary part keeps the division for n finite when the poles
// meet.
Coefficients to_coupled_form(const Biquad& f, double limiter_amount)
{
    const double real = -0.5 * f.a1;
    const double imaginary = std::max(0.5 * std::sqrt(std::max(4. * f.a2 - f.a1 * f.a1, 0.)), 0x1p-20);
    const double m = f.b1 - f.a1 * f.b0;
    const double n = (f.b2 - f.a2 * f.b0 + m * real) / imaginary;
    return {float(real), float(imaginary), 1.f, 0.f, float(m), float(n), float(f.b0), float(limiter_amount)};
}

// For the biquads built here k1 comes out as -cos and s1 as the sine. Callers must keep alpha
// above 0: at 0, a2 would be 1, s2 would be 0 and both divisions would fail.
Coefficients to_lattice(const Biquad& f, double limiter_amount)
{
    const double k1 = f.a1 / (f.a2 + 1.), k2 = f.a2;
    const double s1 = std::sqrt(std::abs(1. - k1 * k1)), s2 = std::sqrt(std::abs(1. - k2 * k2));
    const double w1 = (f.b1 - f.b2 * f.a1) / s2;
    const double w0 = (f.b0 - w1 * k1 * s2 - f.b2 * f.a2) / (s2 * s1);
    return {float(k1), float(k2), float(s1),   float(s2),
            float(w0), float(w1), float(f.b2), float(limiter_amount)};
}

// How wide the resonance is: 1 / (2 Q) on the way from calm to singing. High cutoffs resonate less.
double bandwidth_driven(double resonance, double cutoff, bool steep)
{
    // Full up to a cutoff of 58, then 0.05 less per note. At 68 it is 0.5, so a resonance of 0.8
    // gives the steep kind an amount of 0.4 and a bandwidth of 0.58.
    const double reach = std::max(1. - std::max((cutoff - 58.) * 0.05, 0.), 0.);
    const double v = 1. - reach * resonance;
    const double amount = steep ? reach * resonance : 1. - v * v;
    return 1. - std::clamp(amount, 0.001, 1.) * 1.05; // below 0 it sings by itself, and the limiter holds it
}

double bandwidth_smooth(double resonance, bool steep)
{
    if (steep) return 2.5 - std::clamp(resonance, 0., 1.) * 2.3;
    return 2.5 - std::clamp(1. - (1. - resonance) * (1. - resonance), 0., 1.) * 2.45;
}

Biquad resonant_biquad(Response response, const Angle& w, double bandwidth, double gain, bool limit_bandwidth)
{
    // Wider than this the two poles would part, which the coupled form can't express.
    const double widest = std::max(w.sin - 0.0001, 0.5 * w.sin);
    double alpha = bandwidth * w.sin, band = w.sin; // band: alpha / bandwidth
    if (limit_bandwidth && alpha > widest) {
        alpha = widest;
        // Keeps band / alpha at 1 / bandwidth, so the bandpass peak is as high as without the
        // limit.
        band = widest / bandwidth;
    }
    const double a0 = 1. + alpha, a1 = -2. * w.cos, a2 = 1. - alpha;
    const double low = gain * (1. - w.cos), high = gain * (1. + w.cos);
    if (response == Response::lowpass) return {a0, a1, a2, 0.5 * low, low, 0.5 * low};
    if (response == Response::highpass) return {a0, a1, a2, 0.5 * high, -high, 0.5 * high};
    return {a0, a1, a2, 0.5 * gain * band, 0., -0.5 * gain * band};
}

double steep_towards_end(float resonance)
{
    return std::clamp(1. - (1. - resonance) * (1. - resonance), 0., 1.);
}
}

Coefficients state_variable(const RateTables& tables, float cutoff, float resonance, bool steep)
{
    const float pitch = tables.note_to_pitch_ignoring_tuning(cutoff);
    const float phase = std::min(440.f * pitch * 0.25f * tables.samplerate_inv, 0.11f);
    const float frequency = 2.f * fast_sin(float(pi) * phase);
    const float r = std::sqrt(std::clamp(resonance, 0.f, 1.f));
    const float headroom = steep ? 0.1f : 0.15f;
    // Near full resonance and at low cutoffs this falls below 0 and the filter sings. The second
    // bound takes damping away as the frequency rises: at the phase cap the frequency is about
    // 0.68 and damping at most about 0.97.
    const float damping = std::min(2.f - (headroom + 2.f) * r + frequency * frequency * headroom * 0.9f,
                                   std::min(2.f - 1.52f * frequency, 2.f));
    return {frequency, damping, 0.1f * r * frequency, 1.f - 0.65f * r};
}

Coefficients driven(const RateTables& tables, Response response, float cutoff, float resonance, bool steep)
{
    cutoff = std::clamp(cutoff, -55.f, 75.f);
    const double bandwidth = bandwidth_driven(resonance, cutoff, steep);
    // Full resonance halves the gain. The bandpass gets twice as much because its numerator is
    // halved in resonant_biquad.
    const double gain = (1. - 0.5 * resonance * resonance) * (response == Response::bandpass ? 2. : 1.);
    const Biquad biquad = resonant_biquad(response, Angle(tables, cutoff), bandwidth, gain, true);
    return to_coupled_form(biquad, db_to_linear(0.55f * cutoff) / 64.f);
}

Coefficients smooth(const RateTables& tables, Response response, float cutoff, float resonance, bool steep)
{
    cutoff = std::clamp(cutoff, -55.f, 75.f);
    const double bandwidth = bandwidth_smooth(resonance, steep);
    const double gain = 1. - 0.25 * resonance * resonance;
    // A lattice can also hold two real poles, so the lowpass may keep its full width.
    const bool limit_bandwidth = response != Response::lowpass;
    return to_lattice(resonant_biquad(response, Angle(tables, cutoff), bandwidth, gain, limit_bandwidth),
                      0x1p-10);
}

Coefficients notch(const RateTables& tables, float cutoff, float resonance, bool mild)
{
    const Angle w(tables, std::clamp(cutoff, -55.f, 75.f));
    const double r = steep_towards_end(resonance);
    const double alpha = w.sin * (mild ? 1. - 0.99 * r : 2.5 - 2.49 * r);
    // The numerator has its zeros on the unit circle at the cutoff, so that frequency vanishes;
    // alpha sets only how wide the gap is.
    return to_lattice({1. + alpha, -2. * w.cos, 1. - alpha, 1., -2. * w.cos, 1.}, 0.005);
}

Coefficients allpass(const RateTables& tables, float cutoff, float resonance)
{
    const Angle w(tables, std::clamp(cutoff, -55.f, 75.f));
    const double alpha = w.sin * (2.5 - 2.49 * steep_towards_end(resonance));
    // The numerator is the denominator in reverse order, which leaves the level of every frequency
    // alone and turns only its phase.
    return to_lattice({1. + alpha, -2. * w.cos, 1. - alpha, 1. - alpha, -2. * w.cos, 1. + alpha}, 0.005);
}

Coefficients legacy_ladder(const RateTables& tables, float cutoff, float resonance)
{
    const double frequency = 440. * tables.note_to_pitch_ignoring_tuning(cutoff) * tables.dsamplerate_os_inv;
    const float pole = 1.f - fast_exp(float(-2. * pi * std::min(frequency, 0.187)));
    const float pole2 = pole * pole;
    const float feedback = std::min(2.15f * std::clamp(resonance, 0.f, 1.f), 0.5f / (pole2 * pole2));
    // Feedback stays at or below 2.15, so the divisor is at least 0.85; full resonance raises the
    // input about 3.5 times.
    return {3.f / (3.f - feedback), pole, feedback};
}

Coefficients sample_and_hold(const RateTables& tables, float cutoff, float resonance)
{
    // Clock steps in cycles per sample: the unit takes 1 off at each new value, so a step of 0.05
    // holds a value for 20 samples.
    return {float(440. * tables.note_to_pitch_ignoring_tuning(cutoff) * tables.dsamplerate_os_inv),
            resonance};
}

Coefficients comb(const RateTables& tables, float cutoff, float feedback, const CombSetup& setup)
{
    const double period = tables.note_to_pitch_inverse_ignoring_tuning(cutoff) / 440. * tables.dsamplerate_os;
    const float longest = float(setup.line_length - comb_line_tail);
    // Both bounds leave room for the 12 samples the comb reads around its delay: the newest is
    // already written, the oldest not yet overwritten.
    const float delay = std::clamp(float(period) - setup.offset, float(comb_line_tail), longest);
    const float dry = setup.wet ? 0.f : 0.5f;
    return {delay, feedback, dry, 1.f - dry, 1.f};
}
}
