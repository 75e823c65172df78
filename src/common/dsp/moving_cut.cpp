/*
 * Filters two signals side by side with two poles whose cutoff can glide from sample to sample. A
 * new cutoff becomes a slope and three parts, stored by set() mostly as targets of lags. While
 * these still move, process() works out coefficients for each sample; once settled it uses one
 * fixed set, or leaves the samples alone where everything passes. It runs on a local copy, written
 * back at the end so that glides and filter state carry on.
 */
#include "common/dsp/moving_cut.h"

#include "common/dsp/biquad.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi;

TwoPoleCut::Parts TwoPoleCut::Parts::of_low_cut(double omega)
{
    return {omega > pi ? 0. : 1., 0., 0.};
}

TwoPoleCut::Parts TwoPoleCut::Parts::of_high_cut(double omega, double q)
{
    // With these parts, all in Coefficients equals 1 / treble: out is 1, out_of_band and
    // out_of_low are 0, and the input comes through unchanged at whatever slope.
    if (omega > pi) return {1., 1. / q, 1.}; // the whole
    const double kept = BiquadFilter::treble_kept(omega, q);
    return {kept, 2. * std::sqrt(kept * (2. - kept)), 1.};
}

double TwoPoleCut::slope_of(double omega)
{
    // Held at 3.1, the slope ends at tan 1.55, about 48.
    return std::tan(0.5 * std::min(omega, 3.1)); // it has no end at half the rate
}

// Of two trapezoidal integrators, solved for the treble that is left over, for what is heard and for what
// they store next: so no sample waits for the output of the one before.
TwoPoleCut::Coefficients::Coefficients(double g, double q, Parts parts)
{
    const double treble = 1. / (1. + g * (g + 1. / q)), treble_of_band = treble * (g + 1. / q);
    const double below = parts.band + g * parts.low, all = parts.treble + g * below;
    out = treble * all;
    out_of_band = below - treble_of_band * all;
    out_of_low = parts.low - treble * all;
    const double stored = 2. * g * treble, kept = 1. - 2. * g * treble_of_band;
    band = stored;
    band_of_band = kept;
    low = g * stored;
    // The second integrator adds g times the old plus the new band state, hence 1 + kept.
    low_of_band = g * (1. + kept);
    low_of_low = 1. - g * stored;
}

void MovingCut::reset()
{
    *this = MovingCut(q);
}

void MovingCut::restart()
{
    for (OnePoleLag<double>* value : {&slope, &treble, &band}) value->instantize();
    cut = {};
}

void MovingCut::set(double omega, TwoPoleCut::Parts parts)
{
    slope.new_value(TwoPoleCut::slope_of(omega));
    treble.new_value(parts.treble);
    band.new_value(parts.band);
    low = parts.low;
}

void MovingCut::set_low_cut(double omega)
{
    set(omega, TwoPoleCut::Parts::of_low_cut(omega));
}

void MovingCut::set_high_cut(double omega)
{
    set(omega, TwoPoleCut::Parts::of_high_cut(omega, q));
}

bool MovingCut::is_moving() const
{
    const auto moves = [](const OnePoleLag<double>& value, double scale) {
        return std::fabs(value.value - value.target) > 1e-6 * scale;
    };
    return moves(slope, slope.target) || moves(treble, 1.) || moves(band, 1.);
}

// Upwards as downwards, by no more than this share of itself: a leap through all octaves would click.
double MovingCut::next_slope()
{
    const double from = slope.value, to = slope.target, share = slope.coefficient;
    if (from >= to) return slope.process();
    // The lag runs on 1 / slope: from 0.01 to 1 with a share of 0.1 this gives 0.01 / 0.901, about
    // 0.0111, where a lag on the slope itself would leap to 0.109.
    return slope.value = from * to / (to + share * (from - to));
}

void MovingCut::process(float* first, float* second, int count)
{
    MovingCut f = *this; // in registers
    auto run = [&](auto coefficients) {
        int i = 0;
        for (; i + 4 <= count; i += 4) {
            const f4 a = f4::load_unaligned(first + i), b = f4::load_unaligned(second + i);
            const f4 early = alternate_low(a, b), late = alternate_high(a, b);
            const auto pass = [&](f4 x) { return to_float(f.cut.filter(to_double(x), coefficients())); };
            // Keep this order: each pass moves the filter state on by one sample.
            const f4 x0 = pass(early), x1 = pass(high_lanes(early, early)), x2 = pass(late),
                     x3 = pass(high_lanes(late, late));
            const f4 begin = low_lanes(x0, x1), end = low_lanes(x2, x3);
            // Both inputs were read before this first store, so first and second may be one
            // buffer.
            even_lanes(begin, end).store_unaligned(first + i);
            odd_lanes(begin, end).store_unaligned(second + i);
        }
        for (; i < count; ++i) {
            const d2 out = f.cut.filter(d2(first[i], second[i]), coefficients());
            first[i] = float(out.first());
            second[i] = float(out.second());
        }
    };
    const bool passes_all = treble.target == 1. && low == 1.;
    if (is_moving())
        run([&] {
            // Takes one step of all three glides, so run must call it exactly once per sample.
            return TwoPoleCut::Coefficients(f.next_slope(), q, {f.treble.process(), f.band.process(), low});
        });
    else if (passes_all)
        f.restart();
    else
        run([at_rest = TwoPoleCut::Coefficients(slope.target, q, {treble.target, band.target, low})] {
            return at_rest;
        });
    *this = f;
}
