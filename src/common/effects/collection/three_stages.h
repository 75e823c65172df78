#pragma once

#include "common/effects/collection/delay_lines.h"

namespace collection
{
// Lengths in frames: of the four lines of the first stage, then those of the second and the third.
inline constexpr int three_stage_lines[] = {3407, 1823, 859,  331,  4801, 2909,
                                            1153, 461,  7607, 4217, 2269, 1597};

// A reverb network: three times four delay lines, with a reflection after each four. At high sample rates it
// runs for every second, third or fourth frame only:
//
//     if (network.is_due()) {
//         // turn network.ends, which came back, into what goes in
//         network.run();
//     }
//     use(network.output());
class ThreeStages
{
public:
    d2 ends[4] = {0., 0., 0., 0.};

    void set(double size, double overall_scale) // size: up to 2
    {
        lines.set_size(size);
        cycle_length = std::clamp(int(overall_scale), 1, 4);
    }

    bool is_due()
    {
        if (++cycle >= cycle_length) cycle = 0;
        return cycle == 0;
    }

    void run()
    {
        lines.approach_size();
        pass_lines(0);
        reflect(ends);
        pass_lines(4);
        reflect(ends);
        pass_lines(8);
        previous = latest;
        latest = ((ends[0] + ends[1]) + (ends[2] + ends[3])) * 0.125;
        reflect(ends);
    }

    // The latest result as soon as it is there; then on a line towards it from the one before.
    d2 output() const
    {
        return cycle == 0 ? latest : previous + (latest - previous) * (double(cycle) / cycle_length);
    }

private:
    void pass_lines(int first)
    {
        for (int i = 0; i < 4; ++i) ends[i] = lines.delay(first + i, ends[i]);
    }

    DelayLines<three_stage_lines, 2> lines;
    int cycle = 0, cycle_length = 1;
    d2 previous = 0., latest = 0.;
};
}
