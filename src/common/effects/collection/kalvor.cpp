#include "common/effects/collection/fading.h"
#include "common/effects/collection/registry.h"
#include "common/effects/collection/saturation.h"

#include <cmath>

using namespace collection;

// What two saturators share: a highpass before a Shape, a level and a mix after it.
template <class Shape> class ShapeAfterHighpass : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        shape.set(s[amount]);
        highpass.set(std::pow(double(s[highpass_amount]), 3) / s.overall_scale);
        level = s[output];
        wet = s[mix];
    }
    d2 step(d2 in) { return blend(in, shape.step(highpass.step(in)) * level, wet); }

    enum
    {
        amount,
        highpass_amount,
        output,
        mix
    };

private:
    Shape shape;
    HighpassInTurns highpass;
    d2 level = 1., wet = 1.;
};

// A sine again and again, the last time only in part. Below 0 it thins the sound instead: the last curve is
// then one minus a cosine.
class Density
{
public:
    void set(float amount)
    {
        const double density = amount * 5. - 1., size = std::abs(density);
        thickens = density > 0;
        whole_stages = density > 1 ? int(std::ceil(density * density)) - 1 : 0;
        last_share = size > 1 ? size - (std::ceil(size) - 1) : size;
    }

    d2 step(d2 x) const
    {
        for (int i = 0; i < whole_stages; ++i) x = sine_clip(x * half_pi);
        const d2 angle = min(abs(x) * half_pi, half_pi);
        const d2 bent = thickens ? sine_of_quarter(angle) : 1. - sine_of_quarter(half_pi - angle);
        return blend(x, with_sign_of(bent, x), last_share);
    }

private:
    bool thickens = false;
    int whole_stages = 0;
    double last_share = 0;
};

// Bends the crests down and makes up for it, again and again.
class CubicDrive
{
public:
    void set(float amount)
    {
        rest = 4. * amount * amount;
        for (whole_stages = 0; rest > whole_bend; ++whole_stages) rest -= whole_bend;
    }

    d2 step(d2 x) const
    {
        x = clamp(x, -1., 1.);
        for (int i = 0; i < whole_stages; ++i) x = cubic_bend(x, whole_bend);
        return cubic_bend(x, rest);
    }

private:
    static constexpr double whole_bend = 0.6;
    int whole_stages = 0;
    double rest = 0;
};

constinit const DataSheet collection::kalvor{
    "Kalvor",
    {
        {"Density", 0.2f, range(-1, 4, "x")},
        {"Highpass", 0, percent},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Fading<ShapeAfterHighpass<Density>>>,
};

constinit const DataSheet collection::gorvast{
    "Gorvast",
    {
        {"Drive", 0, percent},
        {"Highpass", 0, percent},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Fading<ShapeAfterHighpass<CubicDrive>>>,
};
