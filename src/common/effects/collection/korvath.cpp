/*
 * The input goes to four filters side by side, and the sum of their outputs is clipped at the end.
 * Presence is clipped after its filter, mid and low before it, and high on both sides. set hands
 * its values to gliding gains, and step takes the next value of each one once per frame. Two sets
 * of filters take turns, so each set keeps its own history.
 */
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// Four bands, each with its own gain and driven by it, and the sum driven once more.
class Korvath : public OneState
{
public:
    void set(const Settings& s)
    {
        presence_gain.set(std::pow(s[presence], 5) * 8);
        high_gain.set(std::pow(s[high], 3) * 4);
        mid_gain.set(std::pow(s[mid], 2));
        low_gain.set(s[low] * 0.25);
        drive_gain.set(s[drive] * 2.);
    }

    d2 step(d2 in)
    {
        Bands& bands = both_bands.next();
        // The gain counts before and after the clipping, so quiet sounds get its square: 0.5
        // leaves about a quarter of them. Loud ones are held at the gain itself.
        const auto driven = [in](d2 gain) { return gain * sine_clip(in * gain); };
        // Presence gets its gain once, unlike the other bands.
        d2 sum = sine_clip(bands.presence.step(in * presence_gain.next(), presence_band));
        sum += sine_clip(bands.high.step(driven(high_gain.next()), high_band));
        sum += bands.mid.step(driven(mid_gain.next()), mid_band);
        sum += bands.low.step(driven(low_gain.next()), low_band);
        return sine_clip(sum * drive_gain.next());
    }

    enum
    {
        presence,
        high,
        mid,
        low,
        drive
    };

private:
    // What the filter passes and what it feeds back from its last four outputs. It sees every other frame.
    struct Band
    {
        // The centre is minus twice the outer weight, up to rounding. The weights of the input are
        // 1, outer, -1, centre, -1, outer, 1 and so add up to 0, which keeps a steady offset out.
        // New bands have to keep this relation.
        double outer, centre;
        double feedback[4];
    };
    static constexpr Band presence_band = {
        1.9152966321, -3.8305932641, {0.5387164389, -0.8628193852, 0.2613069963, -0.2828214615}};
    static constexpr Band high_band = {
        -0.5141967433, 1.0283934866, {2.1020162751, -1.9633013869, 1.0195930909, -0.2828214615}};
    static constexpr Band mid_band = {
        -1.179025779, 2.358051558, {3.5142515802, -4.6638295236, 2.7785843605, -0.6292082828}};
    static constexpr Band low_band = {
        -1.9193504547, 3.8387009093, {3.9145559258, -5.7487775603, 3.7538173833, -0.9195964462}};

    struct BandFilter
    {
        // The first entry is due at the next output, the last one six outputs later.
        d2 sums[6] = {0., 0., 0., 0., 0., 0.}; // of what the next outputs get

        d2 step(d2 x, const Band& band)
        {
            const d2 y = x + sums[0], side = x * band.outer;
            // The order matters: each sum takes over the next one's old value, so they have to be
            // updated from the first to the last.
            sums[0] = sums[1] + side + y * band.feedback[0];
            sums[1] = sums[2] - x + y * band.feedback[1];
            sums[2] = sums[3] + x * band.centre + y * band.feedback[2];
            sums[3] = sums[4] - x + y * band.feedback[3];
            sums[4] = sums[5] + side;
            sums[5] = x;
            return y;
        }
    };
    struct Bands
    {
        BandFilter presence, high, mid, low;
    };

    GlidingGain presence_gain, high_gain, mid_gain, low_gain, drive_gain;
    EvenOdd<Bands> both_bands;
};

constinit const DataSheet collection::korvath{
    "Korvath",
    {
        {"Presence", 0.5f, percent},
        {"High", 0.5f, percent},
        {"Mid", 0.5f, percent},
        {"Low", 0.5f, percent},
        {"Drive", 0.5f, percent},
    },
    member<Korvath>,
};
