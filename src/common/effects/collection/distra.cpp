#include "common/effects/collection/registry.h"

using namespace collection;

// A comb of two clusters of early repeats, one added and one taken away, that a control draws slowly through
// the sound.
class Distra : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        scale = std::min(s.overall_scale, 9.); // the delay is made for 384 kHz
        near_gap = int(scale);
        far_gap = int(scale * 7);
        target = s[voicing] * 0.0003;
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        glide = glide * 0.9997 + target;
        const double offset = glide * glide * 77 + 3.2;
        delay.push(in);
        const d2 near = cluster(int(offset * scale), near_gap, 0.391);
        const d2 far = cluster(int((offset * 3.85 + 41) * scale), far_gap, 0.918);
        return blend(in, (near * 0.274 + in - far * 0.629) * 0.25, wet);
    }

    enum
    {
        voicing,
        mix
    };

private:
    d2 cluster(int start, int gap, double outer) const
    {
        return (delay[start] + delay[start + 2 * gap]) * outer + delay[start + gap];
    }

    double scale = 1, target = 0;
    int near_gap = 1, far_gap = 7;
    d2 wet = 1.;

    double glide = 0.421;
    History<3280> delay;
};

constinit const DataSheet collection::distra{
    "Distra",
    {
        {"Voicing", 0.421f, percent},
        {"Mix", 0.5f, percent},
    },
    member<Distra>,
};
