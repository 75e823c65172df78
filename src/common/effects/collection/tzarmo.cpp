#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// A de-esser. It hears an s by how jagged the last frames were, and turns down what lies above a lowpass.
class Tzarmo : public OneState
{
public:
    void set(const Settings& s)
    {
        most_push = std::pow(s[intensity], 5) * 8192 / s.overall_scale;
        sensitivity = most_push * most_push;

        const double length = std::max(2., s[sharpness] * 40.);
        window = int(length - 1);
        weight = length * length;
        pace = 0.1 / length;

        most_reduction = 1. / (s[depth] + 0.0001);
        low_share = s[filter];
        plays_esses = s.choice(monitor, std::size(monitors)) == 1;
    }

    d2 step(d2 in)
    {
        const d2 push = min(most_push, sensitivity * jaggedness(in) + 1.) * pace;

        State& state = states.next();
        state.reduction = min(state.reduction * (1. - pace) + push, most_reduction);
        state.low += (in - state.low) * low_share;
        const d2 reduced = (in - state.low) / max(state.reduction, 1.) + state.low;
        return plays_esses ? in - reduced : reduced;
    }

    enum
    {
        intensity,
        sharpness,
        depth,
        filter,
        monitor
    };
    static constexpr const char* const monitors[] = {"Normal", "Esses Only"};

private:
    // How much the bends (products of neighbouring changes) differ from one to the next, multiplied over the
    // window: one smooth place in it is enough to tell a tone from an s.
    d2 jaggedness(d2 in)
    {
        const d2 change = in - last;
        last = in;
        bends.push(change * last_change * (1 / 1.3));
        last_change = change;

        const d2 newest = change * change * (1 / 1.3);
        const d2 first = difference(newest, window > 1 ? bends[0] : 0.);
        d2 product = first * min(1., first);
        if (window < 2) return product;

        d2 other = min(1., difference(bends[window - 2], 0.)); // in turn, for each product waits for the last
        for (int i = 0; i < window - 2; ++i) {
            product *= min(1., difference(bends[i], bends[i + 1]));
            std::swap(product, other);
        }
        return product * other;
    }
    d2 difference(d2 a, d2 b) const { return abs(a - b) * weight; }

    struct State
    {
        d2 reduction = 1., low = 0.;
    };

    d2 most_push = 0., sensitivity = 0., weight = 4., pace = 0.05, most_reduction = 1., low_share = 0.;
    int window = 1;
    bool plays_esses = false;

    d2 last = 0., last_change = 0.;
    History<40> bends;
    EvenOdd<State> states;
};

constinit const DataSheet collection::tzarmo{
    "Tzarmo",
    {
        {"Intensity", 0, percent},
        {"Sharpness", 0.5f, percent},
        {"Depth", 0.5f, percent},
        {"Filter", 0.5f, percent},
        {"Monitor", 0, choice(Tzarmo::monitors)},
    },
    member<Tzarmo>,
};
