/*
 * Turns cutoff, bandwidth and gain into two-pole filter coefficients and runs the filter over
 * samples in place. Every design goes through set_coefficients, which sets only a target once the
 * first set is in; the samples meet a second set, current, that moves towards it. Block calls go
 * through run, which picks a gliding loop, a faster one for coefficients at rest, or neither if
 * the filter would change nothing. Both loops keep the same state, so a stream may change between
 * them at any block.
 */
#include "common/dsp/biquad.h"

#include "common/dsp/block_size.h"
#include "common/dsp/tables.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi;

void BiquadFilter::set_coefficients(double a0, double a1, double a2, double b0, double b1, double b2)
{
    // Scaled so that the output's own coefficient is 1 and filter() needs no division; a0 must not
    // be zero.
    target = {a1 / a0, a2 / a0, b0 / a0, b1 / a0, b2 / a0};
    if (first_run) current = target;
    first_run = false;
}

void BiquadFilter::coeff_lowpass(double omega, double q)
{
    if (omega > pi) return pass_through();
    const double c = std::cos(omega), alpha = std::sin(omega) / (2. * q);
    // With omega = pi / 2 and q = 0.5, c is 0 and alpha 1: divided by a0 = 2, the numerator is
    // 0.25, 0.5, 0.25, which gives 1 at 0 Hz and 0 at half the rate.
    set_coefficients(1. + alpha, -2. * c, 1. - alpha, (1. - c) * 0.5, 1. - c, (1. - c) * 0.5);
}

void BiquadFilter::coeff_highpass(double omega, double q)
{
    if (omega > pi) return set_coefficients(1., 0., 0., 0., 0., 0.);
    const double c = std::cos(omega), alpha = std::sin(omega) / (2. * q);
    set_coefficients(1. + alpha, -2. * c, 1. - alpha, (1. + c) * 0.5, -(1. + c), (1. + c) * 0.5);
}

double BiquadFilter::treble_kept(double omega, double q)
{
    const double w2 = omega * omega, w4 = w2 * w2, pi2 = pi * pi, pi4 = pi2 * pi2;
    const double analog_gain = std::sqrt(w4 / ((1. / q - 2.) * w2 * pi2 + w4 + pi4));
    // The limit of 1 keeps 2 - f positive under the root in coeff_lowpass_corrected.
    return std::min(0.5 * analog_gain, 1.);
}

// The numerator keeps some of the treble that an analog filter has at half the rate and the plain form loses.
// Every high cut has this sound, with 1 dB more at a cutoff in the upper octaves: don't correct it further.
void BiquadFilter::coeff_lowpass_corrected(double omega, double q)
{
    if (omega > pi) return pass_through();
    const double f = treble_kept(omega, q);
    const double c = std::cos(omega), s = std::sin(omega), alpha = s / (2. * q);
    const double m = (1. + c) * f, o = 1. - c, r = m + o;
    const double t = std::sqrt(2. - f) * 2. * std::sqrt(f) * s;
    // Numerator and denominator both add up to 2 (1 - c), so the gain at 0 Hz is 1. With
    // alternating signs they give 2 (1 + c) f and 2 (1 + c), so at half the rate it is f.
    set_coefficients(1. + alpha, -2. * c, 1. - alpha, (t + r) * 0.5, o - m, (r - t) * 0.5);
}

// Orfanidis, "Digital Parametric Equalizer Design with Prescribed Nyquist-Frequency Gain".
void BiquadFilter::coeff_parametric_eq(double omega, double bandwidth_octaves, double gain, double edge_gain,
                                       double base_gain)
{
    // With nearly equal gains, differences of squares that serve as divisors below would vanish.
    if (std::fabs(gain - base_gain) <= 1e-5) return pass_through();
    const double bandwidth = std::max(bandwidth_octaves, 0.0001);
    const double width = 2. * omega * std::sinh(0.5 * std::numbers::ln2 * bandwidth);
    double g2 = gain * gain;
    const double gb2 = edge_gain * edge_gain, g02 = base_gain * base_gain;

    const double spread = std::fabs(gb2 - g02) * pi * pi * width * width / std::fabs(g2 - gb2);
    const double distance = (omega * omega - pi * pi) * (omega * omega - pi * pi);
    // A weighted mean of the squared base and peak gains: the peak's at omega = pi, where distance
    // is 0, and nearer to the base's the further below that the centre lies.
    const double g12 = (distance * g02 + g2 * spread) / (distance + spread); // at half the rate
    const double g1 = std::sqrt(g12);
    if (omega > pi) {
        // A centre above half the rate moves just below it, where the tangent is finite, and its
        // gain just under g1, so that g2 and g12 still differ.
        g2 = 0.9999 * g1 * 0.9999 * g1;
        omega = pi - 1e-5;
    }

    const double half_tan = std::tan(0.5 * omega);
    const double w2 = half_tan * half_tan * std::sqrt(std::fabs(g2 - g12) / std::fabs(g2 - g02));
    const double f = std::fabs(g2 - gb2), f00 = std::fabs(gb2 - g02), f11 = std::fabs(gb2 - g12);
    const double g01 = std::fabs(g2 - base_gain * g1), g00 = std::fabs(g2 - g02), g11 = std::fabs(g2 - g12);
    const double f01 = std::fabs(gb2 - base_gain * g1);

    // The lower edge lies half the bandwidth down; the upper one follows from it.
    const double lower_edge = std::tan(0.5 * omega * std::exp2(-0.5 * bandwidth));
    const double upper_edge = std::sqrt(f00 / f11) * w2 / lower_edge;
    const double dw2 = (upper_edge - lower_edge) * (upper_edge - lower_edge);

    const double c = f11 * dw2 - 2. * w2 * (f01 - std::sqrt(f00 * f11));
    const double d = 2. * w2 * (g01 - std::sqrt(g00 * g11));
    const double a = std::sqrt((c + d) / f), b = std::sqrt((g2 * c + gb2 * d) / f);
    // The sums are 4 base_gain w2 over 4 w2 at 0 Hz and 4 g1 over 4 at half the rate: both gains
    // hold whatever a and b are.
    set_coefficients(1. + w2 + a, -2. * (1. - w2), 1. + w2 - a, g1 + base_gain * w2 + b,
                     -2. * (g1 - base_gain * w2), g1 + base_gain * w2 - b);
}

void BiquadFilter::coeff_peak_eq(double omega, double bandwidth_octaves, double gain_db)
{
    coeff_parametric_eq(omega, bandwidth_octaves, db_to_linear(float(gain_db)),
                        db_to_linear(float(gain_db * 0.5)), 1.);
}

inline void BiquadFilter::glide()
{
    // After 32 samples, 0.996^32 or 88 % of the distance is still left.
    current.a1 = 0.996 * current.a1 + 0.004 * target.a1;
    current.a2 = 0.996 * current.a2 + 0.004 * target.a2;
    current.b0 = 0.996 * current.b0 + 0.004 * target.b0;
    current.b1 = 0.996 * current.b1 + 0.004 * target.b1;
    current.b2 = 0.996 * current.b2 + 0.004 * target.b2;
}

inline float BiquadFilter::filter(double x, State& z) const
{
    const double y = current.b0 * x + z.first;
    // The first state needs the second one's old value, so it has to be updated before it.
    z.first = (current.b1 * x + z.second) - current.a1 * y;
    z.second = current.b2 * x - current.a2 * y;
    return float(y);
}

void BiquadFilter::State::flush_denormals()
{
    if (std::fabs(first) < 1e-30) first = 0.;
    if (std::fabs(second) < 1e-30) second = 0.;
}

// The last bit of the way to the targets can't be heard, and at rest a sample takes half the time.
void BiquadFilter::settle()
{
    // Rounding can stop the glide just short of its target, and run() compares exactly. From a
    // distance of 1 it takes about 6900 samples to come this near.
    auto is_near = [](double a, double b) { return std::fabs(a - b) < 1e-12; };
    if (is_near(current.a1, target.a1) && is_near(current.a2, target.a2) && is_near(current.b0, target.b0) &&
        is_near(current.b1, target.b1) && is_near(current.b2, target.b2))
        current = target;
}

bool BiquadFilter::changes_nothing() const
{
    // Leftover state still has to sound, so coefficients that pass the input through aren't
    // enough.
    return current == Coefficients{.b0 = 1.} && left_state == State{} && right_state == State{};
}

template <bool stereo> void BiquadFilter::run_gliding(float* left, float* right, int count)
{
    BiquadFilter f = *this; // in registers
    for (int i = 0; i < count; ++i) {
        f.glide();
        left[i] = f.filter(left[i], f.left_state);
        if constexpr (stereo) right[i] = f.filter(right[i], f.right_state);
    }
    *this = f;
}

// The same filter with each state made from the one before it alone,
// which doesn't have to wait for the output.
template <bool stereo> void BiquadFilter::run_at_rest(float* left, float* right, int count)
{
    const auto [a1, a2, b0, b1, b2] = current;
    // From y = b0 x + first, put into the update in filter(): b1 x - a1 y = c1 x - a1 first.
    const double c1 = b1 - a1 * b0, c2 = b2 - a2 * b0;
    auto filter = [=](float& x, State& z) {
        const double in = x, first = z.first;
        x = float(b0 * in + first);
        z.first = (c1 * in + z.second) - a1 * first;
        z.second = c2 * in - a2 * first;
    };
    State l = left_state, r = right_state;
    for (int i = 0; i < count; ++i) {
        filter(left[i], l);
        if constexpr (stereo) filter(right[i], r);
    }
    left_state = l;
    right_state = r;
}

template <bool stereo> void BiquadFilter::run(float* left, float* right, int count)
{
    settle();
    if (current != target)
        run_gliding<stereo>(left, right, count);
    else if (!changes_nothing())
        run_at_rest<stereo>(left, right, count);
    left_state.flush_denormals();
    right_state.flush_denormals();
}

void BiquadFilter::process(float* left, float* right, int count)
{
    run<true>(left, right, count);
}
void BiquadFilter::process_block(float* left, float* right)
{
    run<true>(left, right, BLOCK_SIZE);
}
void BiquadFilter::process_block_mono(float* block)
{
    // Without stereo the right pointer is never touched, so it may be null.
    run<false>(block, nullptr, BLOCK_SIZE);
    right_state = left_state;
}

void BiquadFilter::process_sample(float& left_sample, float& right_sample)
{
    // One step for both channels, so that they share the same coefficients.
    glide();
    left_sample = filter(left_sample, left_state);
    right_sample = filter(right_sample, right_state);
}

void BiquadFilter::flush()
{
    left_state = right_state = {};
}
void BiquadFilter::reset()
{
    *this = {};
}
