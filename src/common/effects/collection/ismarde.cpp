/*
 * The input is darkened by a lowpass and fed into a network of delays, whose output goes through a
 * second lowpass of the same strength. The network runs just in the frames where it is due, while
 * both lowpasses run in each frame. Before a run, feed_back turns the four ends of the network
 * into its next inputs, in place.
 */
#include "common/effects/collection/registry.h"
#include "common/effects/collection/three_stages.h"

#include <cmath>

using namespace collection;

// A reverb whose brightness thins out what comes round: it smooths it and takes away its lows.
class Ismarde : public TwoStates
{
public:
    void set(const Settings& s)
    {
        const double bright = s[brightness], square = bright * bright;
        regeneration = s[decay] * 0.03125 + 0.0625;
        lowpass = std::min((1 - square) / std::sqrt(s.overall_scale), 1.);
        smoothing = square * 0.6180339887498949;
        // A longer decay comes round more strongly, so less is taken from it each time.
        thinning = (0.3 - s[decay] * 0.22) * bright * 0.1;
        network.set(s[size] * 1.77 + 0.1, s.overall_scale);
        // Both parts are at full level at a mix of 0.5. Below that the wet part fades and above it
        // the dry one: 0.25 gives 0.5 wet and 1 dry.
        wet = std::min(2. * s[mix], 1.);
        dry = std::min(2 - 2. * s[mix], 1.);
    }

    d2 step(d2 in)
    {
        dark_input += (in - dark_input) * lowpass;
        if (network.is_due()) {
            // Has to come before the run, which would otherwise start from ends without new input.
            feed_back();
            network.run();
        }
        dark_output += (network.output() - dark_output) * lowpass;
        return in * dry + dark_output * wet;
    }

    enum
    {
        size,
        decay,
        brightness,
        mix
    };

private:
    void feed_back()
    {
        d2(&ends)[4] = network.ends;
        for (int i = 0; i < 4; ++i) smooth[i] = ends[i] += (smooth[i] - ends[i]) * smoothing;
        // A leaking sum with its sign turned, so adding it takes the lows away. With a thinning of
        // 0.0075 a steady end of 1 brings it to -0.75, and a quarter is left.
        lows = lows * 0.99 - ends[0] * thinning;
        ends[0] += lows;
        for (d2& end : ends) end = end * regeneration + dark_input;
    }

    double regeneration = 0, lowpass = 1, smoothing = 0, thinning = 0;
    d2 wet = 1., dry = 1.;

    d2 dark_input = 0., dark_output = 0.;
    d2 smooth[4] = {0., 0., 0., 0.}, lows = 0.;
    ThreeStages network;
};

constinit const DataSheet collection::ismarde{
    "Ismarde",
    {
        {"Size", 0.25f, percent},
        {"Decay", 0, percent},
        {"Brightness", 0.25f, percent},
        {"Mix", 0.25f, percent},
    },
    member<Ismarde>,
};
