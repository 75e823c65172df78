#include "common/dsp/moving_cut.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr double damping = 1. / 0.707;

void MovingCut::reset()
{
    *this = {};
}

void MovingCut::aim(double omega, double treble, double band, double bass)
{
    slope.new_value(std::tan(0.5 * std::min(omega, 3.1))); // it has no end at half the rate
    treble_mix.new_value(treble);
    band_mix.new_value(band);
    bass_mix.new_value(bass);
}

void MovingCut::set_low_cut(double omega)
{
    aim(omega, 1., 0., 0.);
}

// Some treble stays, as much as an analog filter has at half the rate. Beyond that everything passes.
void MovingCut::set_high_cut(double omega)
{
    constexpr double pi2 = std::numbers::pi * std::numbers::pi;
    if (omega > std::numbers::pi) return aim(omega, 1., damping, 1.);
    const double w2 = omega * omega;
    const double analog_gain = w2 / std::sqrt((damping - 2.) * w2 * pi2 + w2 * w2 + pi2 * pi2);
    const double kept = std::min(0.5 * analog_gain, 1.);
    aim(omega, kept, 2. * std::sqrt(kept * (2. - kept)), 1.);
}

// Of two trapezoidal integrators, solved for the treble that is left over, for what they store next and for
// what is heard: so no sample waits for the output of the one before.
struct MovingCut::Coefficients
{
    double band, band_of_band, low, low_of_band;
    double out, out_of_band, out_of_low;

    Coefficients(double g, double treble_mix, double band_mix, double bass_mix)
    {
        const double treble = 1. / (1. + g * (g + damping)), treble_of_band = treble * (g + damping);
        band = 2. * g * treble;
        band_of_band = 1. - 2. * g * treble_of_band;
        low = g * band;
        low_of_band = g * (1. + band_of_band);

        const double of_band = band_mix + bass_mix * g, of_treble = treble_mix + of_band * g;
        out = of_treble * treble;
        out_of_band = of_band - of_treble * treble_of_band;
        out_of_low = bass_mix;
    }
};

inline f4 MovingCut::filter(d2 in, const Coefficients& c)
{
    const d2 above = in - low, out = c.out * above + c.out_of_band * band + c.out_of_low * low;
    low += c.low * above + c.low_of_band * band;
    band = c.band * above + c.band_of_band * band;
    return to_float(out);
}

bool MovingCut::glides() const
{
    const auto moves = [](const OnePoleLag<double>& lag, double scale) {
        return std::fabs(lag.value - lag.target) > 1e-6 * scale;
    };
    return moves(slope, slope.target) || moves(treble_mix, 1.) || moves(band_mix, 1.) || moves(bass_mix, 1.);
}

void MovingCut::process(float* first, float* second, int count)
{
    MovingCut f = *this; // in registers
    auto run = [&](auto coefficients) {
        for (int i = 0; i < count; ++i) {
            const f4 out = f.filter(d2(first[i], second[i]), coefficients());
            first[i] = lane(out, 0);
            second[i] = lane(out, 1);
        }
    };
    if (glides())
        run([&] {
            return Coefficients(f.slope.process(), f.treble_mix.process(), f.band_mix.process(),
                                f.bass_mix.process());
        });
    else
        run([at_rest = Coefficients(slope.target, treble_mix.target, band_mix.target, bass_mix.target)] {
            return at_rest;
        });
    *this = f;
}
