#include "common/oscillators/moving_highpass.h"

#include <algorithm>
#include <cmath>

void MovingHighpass::reset()
{
    *this = {};
}

void MovingHighpass::set_cutoff(double omega)
{
    slope.new_value(std::tan(0.5 * std::min(omega, 3.))); // it has no end at half the rate
}

// Of two trapezoidal integrators, solved for the treble that is left over, and for what they store next: so
// no sample waits for the output of the one before.
struct MovingHighpass::Coefficients
{
    double treble, treble_of_band, band, band_of_band, low, low_of_band;

    explicit Coefficients(double g)
    {
        constexpr double damping = 1. / 0.707;
        treble = 1. / (1. + g * (g + damping));
        treble_of_band = treble * (g + damping);
        band = 2. * g * treble;
        band_of_band = 1. - 2. * g * treble_of_band;
        low = g * band;
        low_of_band = g * (1. + band_of_band);
    }
};

inline f4 MovingHighpass::filter(d2 in, const Coefficients& c)
{
    const d2 above = in - low, treble = c.treble * above - c.treble_of_band * band;
    low += c.low * above + c.low_of_band * band;
    band = c.band * above + c.band_of_band * band;
    return to_float(treble);
}

void MovingHighpass::process(float* first, float* second, int count)
{
    MovingHighpass f = *this; // in registers
    auto run = [&](auto coefficients) {
        for (int i = 0; i < count; ++i) {
            const f4 out = f.filter(d2(first[i], second[i]), coefficients());
            first[i] = lane(out, 0);
            second[i] = lane(out, 1);
        }
    };
    if (std::fabs(slope.value - slope.target) > 1e-6 * slope.target)
        run([&] { return Coefficients(f.slope.process()); });
    else
        run([at_rest = Coefficients(slope.target)] { return at_rest; });
    *this = f;
}
