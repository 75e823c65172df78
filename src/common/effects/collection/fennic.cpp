/*
 * Each frame passes through hold, is compressed, rounded to the grid and expanded again, and is
 * then mixed with the input. set leaves targets behind, and step moves rate and grid a thousandth
 * of the way towards them, so a new setting glides in. The phase, the held sample and the last
 * input carry over from frame to frame.
 */
#include "common/dsp/approximations.h"
#include "common/effects/collection/registry.h"

using namespace collection;

// A lower sample rate and fewer levels, as old samplers and telephones have them. Soft settings spread the
// levels so that quiet sounds get more of them.
class Fennic : public OneState
{
public:
    void set(const Settings& s)
    {
        const double speed = s[sample_rate], coarseness = 1. - s[resolution];
        const double rate = std::min(speed * speed * speed + 0.0005, 1.);
        fresh_share = (rate + 1) * 0.5;
        target_rate = std::min(rate / s.overall_scale, 1.);
        target_grid = coarseness * coarseness * coarseness / 3;
        hard = s[hardness];
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        rate += (target_rate - rate) * 0.001;
        grid += (target_grid - grid) * 0.001;

        const d2 now = hold(in);
        d2 x = select(now == last_hold, now, blend(last_in, now, hard));
        last_hold = now;
        last_in = in;

        x = blend(compressed(x), x, hard);
        // The mask silences what lies within half a grid step: with a resolution of 0 the grid
        // nears 1/3, so anything up to 1/6 becomes 0.
        if (grid > 0.0005) x = to_grid(x, grid) * (1. - grid) & (abs(x) > 0.5 * grid);
        x = blend(expanded(x), x, hard);
        return blend(in, x, wet);
    }

    enum
    {
        sample_rate,
        resolution,
        hardness,
        mix
    };

private:
    d2 hold(d2 in)
    {
        phase += rate;
        // The rate is at most 1, so taking 1 off once is enough to bring the phase back to 1 or
        // below.
        if (phase <= 1) return held;
        phase -= 1;
        // What is left of the phase looks back towards the previous input: 0.25 takes a quarter of
        // it.
        const d2 taken = blend(in, last_in, phase), between = blend(held, taken, fresh_share);
        held = taken;
        return between;
    }

    // Undone by expanded for sizes up to 1: 3/255 becomes log2(4) / 8 = 0.25, and there 2^2 - 1 =
    // 3 gives 3/255 again.
    static d2 compressed(d2 x)
    {
        const d2 size = min(abs(x), 1.);
        return with_sign_of(to_double(fast_log2(to_float(1. + 255. * size))) * (1. / 8), x);
    }
    static d2 expanded(d2 x)
    {
        const d2 size = min(abs(x), 1.);
        return with_sign_of((to_double(fast_exp2(to_float(8. * size))) - 1.) * (1. / 255), x);
    }

    double target_rate = 1, target_grid = 0;
    d2 fresh_share = 1., hard = 1., wet = 1.;

    double rate = 0, grid = 0; // on their way to their targets
    double phase = 0;
    d2 held = 0., last_hold = 0., last_in = 0.;
};

constinit const DataSheet collection::fennic{
    "Fennic",
    {
        {"Sample Rate", 1, percent},
        {"Resolution", 1, percent},
        {"Hardness", 1, percent},
        {"Mix", 1, percent},
    },
    member<Fennic>,
};
