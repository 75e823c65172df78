/*
 * A bandpass cuts the band out of the signal, a curve chosen by the mode saturates it, and the
 * untouched rest is added back. The rest is the input minus the band, so both come from the same
 * frame. set picks the curve once as a function pointer, and step calls it without looking at the
 * mode again.
 */
#include "common/effects/collection/registry.h"
#include "common/effects/collection/saturation.h"

using namespace collection;

// Saturates the band around 3.5 kHz, with the curve of another saturator, and leaves the rest as it is.
class Lindqar : public OneState
{
public:
    void set(const Settings& s)
    {
        boost_gain = from_decibels(s[boost] * 12.);
        // The focus enters with its sixth power: 0.5 gives 0.25 and then 0.0626, and 1 gives
        // 4.0001. The small addend keeps the value above 0.
        const double narrowness = 2. * s[focus] * s[focus] * s[focus];
        bandpass.set_bandpass(3515.775 / s.sample_rate, narrowness * narrowness + 0.0001);
        curve = curves[s.choice(mode, std::size(modes))];
        level = s[band_output];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        // The filter works on the sine of the input and the arcsine undoes that. Its output can
        // swing past 1, where the arcsine has no value, hence the clamp.
        const d2 band = arcsine(clamp(bandpass.step(sine(in)), -1., 1.));
        return blend(in, curve(band * boost_gain) * level + (in - band), wet);
    }

    enum
    {
        boost,
        focus,
        mode,
        band_output,
        mix
    };
    // The place of a name here is the index into curves, so both lists need the same order and
    // length.
    static constexpr const char* const modes[] = {"Kalvor", "Gorvast", "Tavrin", "Tessik", "Wendrak"};

private:
    using Curve = d2 (*)(d2);
    static constexpr Curve curves[] = {
        [](d2 x) { return sine_clip(x); },
        [](d2 x) { return cubic_bend(clamp(x, -1., 1.), 0.6); },
        [](d2 x) { return sine_of_square(clamp(x, -root_of_half_pi, root_of_half_pi)); },
        [](d2 x) { return root_sine(x) * 0.987654321; },
        [](d2 x) { return scaled_sine(x, x * x * x * x) * 1.1654321; },
    };

    d2 boost_gain = 1., level = 1., wet = 1.;
    // Set from the start, so that step has a curve to call even before the first set.
    Curve curve = curves[0];
    Biquad bandpass;
};

constinit const DataSheet collection::lindqar{
    "Lindqar",
    {
        {"Boost", 0, range(0, 12, " dB")},
        {"Focus", 0.5f, percent},
        {"Mode", 0, choice(Lindqar::modes)},
        {"Boost Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Lindqar>,
};
