/*
 * Two envelopes follow the size of the boosted input, and the fast one divided by the slow one
 * scales the sample. A steady sound brings both to the same value and passes unchanged. set
 * derives their paces from the reaction speed and the shape. There are two pairs of envelopes,
 * which take turns from frame to frame.
 */
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// Transients are where a fast envelope runs ahead of a slow one: their ratio is the gain.
class Jasterel : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        gain.set(from_decibels(24. * s[input_gain] - 12.));

        const double slowness = 1 / (std::pow(s[reaction_speed] + 0.2, 7) * s.overall_scale);
        const double shape = 2. * s[transient_shape] - 1.;
        // A shape of 1 makes the slow envelope 1000 times slower, so attacks stand out and what
        // follows them sinks. At 0 the two nearly agree. At -1 the factor is 0.4385: the slow one
        // is then the quicker, and attacks are softened.
        const double lag = shape > 0 ? 1 / (1.001 - shape) : 1.001 - 0.5625 * shape * shape;
        // The slowness is above 0, so the shares stay below 1 and no envelope overshoots.
        fast_share = 1 / (1 + slowness);
        slow_share = 1 / (1 + slowness * lag);
    }

    d2 step(d2 in)
    {
        const d2 x = in * gain.next();
        Envelopes& envelopes = both_envelopes.next();
        envelopes.fast += (abs(x) - envelopes.fast) * fast_share;
        envelopes.slow += (abs(x) - envelopes.slow) * slow_share;
        // The floor keeps silence from dividing by 0: 0 / 1e-100 gives a gain of 0.
        return x * min(envelopes.fast / max(envelopes.slow, 1e-100), most);
    }

    enum
    {
        input_gain,
        transient_shape,
        reaction_speed
    };

private:
    struct Envelopes
    {
        d2 fast = 0., slow = 0.;
    };

    static constexpr double most = 4; // 12 dB: after a pause the slow envelope is at nothing

    GlidingGain gain;
    double fast_share = 1, slow_share = 1;
    EvenOdd<Envelopes> both_envelopes;
};

constinit const DataSheet collection::jasterel{
    "Jasterel",
    {
        {"Input Gain", 0.5f, range(-12, 12, " dB").bipolar()},
        {"Transient Shape", 0.5f, range(-100, 100, " %").bipolar()},
        {"Reaction Speed", 0.5f, percent},
    },
    member<Jasterel>,
};
