/*
 * Takes what a biquad peak filter would do, describes it as a Shape and runs that as a state
 * variable filter on both channels at once. set glides the settings and leaves the result in next;
 * process moves from now to next over one block, so set comes first.
 */
#include "common/effects/shared/peak_band.h"

#include "common/dsp/approximations.h"
#include "common/dsp/biquad.h"
#include "common/dsp/block_size.h"
#include "common/dsp/rate_tables.h"

#include <algorithm>
#include <cmath>
#include <utility>

bool PeakBand::Glide::move(float wanted)
{
    static constexpr float inaudible = 0.001f;
    const float glided = lag.next(wanted);
    // The lag alone would creep on for long. Landing on wanted lets value stand still, so that set
    // can return early.
    const float before = std::exchange(value, std::fabs(glided - wanted) > inaudible ? glided : wanted);
    return value != before;
}

void PeakBand::set(float hertz, float octaves, float decibels, double samplerate_inv)
{
    // All three have to move in each block, so none may stand behind an && that could skip it.
    const bool turns = pitch.move(fast_log2(hertz)), widens = width.move(octaves);
    if (!gain.move(decibels) && !turns && !widens) return;

    BiquadFilter biquad;
    biquad.coeff_peak_eq(omega_of_hertz(fast_exp2(pitch.value), samplerate_inv), width.value, gain.value);
    const auto [a1, a2, b0, b1, b2] = biquad.coefficients();
    // The biquad's denominator at half the sample rate. The numerator there over this is the gain
    // far above the band, and b0 - b2 over 1 - a2 is the gain at its centre; less 1, each is what
    // is added. A doubled level gives around = 1.
    const double treble = 1. - a1 + a2;
    next.around = (b0 - b2) / (1. - a2) - 1.;
    next.above = (b0 - b1 + b2) / treble - 1.;
    if (!next.is_flat()) { // otherwise what is left fades where it is
        next.slope = std::sqrt((1. + a1 + a2) / treble);
        next.damping = 2. * (1. - a2) / (treble * next.slope);
    }
    // A flat band takes the new place at once and only its gain rises, without a sweep from the
    // old frequency.
    if (now.is_flat()) now = {next.slope, next.damping, 0., 0.};
    if (std::exchange(is_first, false)) now = next;
}

// Of two trapezoidal integrators that hand on to each other what they store. A narrow band stores more than
// comes in. It takes in less for that and is scaled up again: or it would let go of all as it becomes wide.
PeakBand::Coefficients::Coefficients(const Shape& shape)
{
    const auto [g, damping, around, above] = shape;
    // A damping of 0.25 stores the input at half its level and heard makes up for it; from 1 on
    // nothing is scaled.
    const double scale = std::min(std::sqrt(damping), 1.);
    const double share = 1. / (1. + g * (g + damping)), moved = 2. * g * share;
    const double heard = share * ((around - above) * damping - above * g) / scale;
    out = 1. + above + heard * g * scale;
    out_of_band = heard;
    out_of_low = -heard * g - above / scale;
    band = moved * scale;
    band_of_band = 2. * share - 1.;
    band_of_low = -moved;
    low = moved * g * scale;
    low_of_band = moved;
    low_of_low = 1. - moved * g;
}

template <class Next> void PeakBand::run(float* left, float* right, Next&& next_coefficients)
{
    d2 b = band, l = low;
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        const Coefficients c = next_coefficients();
        const d2 x(left[i], right[i]);
        const d2 y = c.out * x + (c.out_of_band * b + c.out_of_low * l);
        const d2 next_band = c.band_of_band * b + (c.band_of_low * l + c.band * x);
        l = c.low_of_low * l + (c.low_of_band * b + c.low * x);
        b = next_band;
        left[i] = float(y.first());
        right[i] = float(y.second());
    }
    band = b;
    low = l;
}

void PeakBand::process(float* left, float* right)
{
    if (now != next) {
        constexpr double share = 1. / BLOCK_SIZE;
        const Shape step = {share * (next.slope - now.slope), share * (next.damping - now.damping),
                            share * (next.around - now.around), share * (next.above - now.above)};
        run(left, right, [&, shape = now]() mutable {
            shape = {shape.slope + step.slope, shape.damping + step.damping, shape.around + step.around,
                     shape.above + step.above};
            return Coefficients(shape);
        });
        // The steps add up with rounding errors; only an exact copy ends the glide.
        now = next;
    }
    else if (!now.is_flat())
        run(left, right, [at_rest = Coefficients(now)] { return at_rest; });
    else { // where it rises next, it does so at once
        band = low = 0.;
        pitch.lag.restart();
        width.lag.restart();
    }
}
