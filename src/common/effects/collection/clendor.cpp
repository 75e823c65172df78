#include "common/effects/collection/registry.h"

using namespace collection;

// (1 - clamping)^4: how far a sample may go, as a share of full scale at 44.1 kHz.
static double freedom(float clamping)
{
    const double rest = 1. - clamping;
    return rest * rest * rest * rest;
}

// Limits how far each channel may move from one sample to the next.
class Clendor : public ReplacingFill, public NoDither
{
public:
    void set(const Settings& s) { reach = freedom(s[clamping]) / s.overall_scale; }
    d2 step(d2 in) { return last = clamp(in, last - reach, last + reach); }

    enum
    {
        clamping
    };

private:
    d2 reach = 1., last = 0.;
};

// Takes what strays too far from the mean of the last samples, and adds it to the signal by way of a filter
// that rings.
class Clendor2 : public ReplacingFill, public NoDither
{
public:
    void set(const Settings& s) { reach = freedom(s[clamping]) / (2 * s.overall_scale); }

    d2 step(d2 in)
    {
        const d2 smooth = ((oldest - older) * 0.041421356237309505 + (old + in)) * 0.5;
        oldest = older;
        older = old;
        old = in;
        const d2 excess = clamp(in, smooth - reach, smooth + reach) - in;

        constexpr double decay = 0.915965594177219;
        ring = ring * decay;
        const d2 first = ring * -decay;
        ring = ring * decay + excess;
        const d2 second = ring * decay;
        const d2 out = (first + second + half_previous) / 0.734 + in;
        half_previous = second * 0.5;
        return out;
    }

    enum
    {
        clamping
    };

private:
    d2 reach = 0.5;
    d2 oldest = 0., older = 0., old = 0.; // at the input
    d2 ring = 0., half_previous = 0.;
};

constinit const DataSheet collection::clendor{"Clendor", {{"Clamping", 0, percent}}, member<Clendor>};
constinit const DataSheet collection::clendor2{"Clendor2", {{"Clamping", 0, percent}}, member<Clendor2>};
