#include "common/effects/collection/registry.h"

using namespace collection;

// Blurs how the signal moves: in each of up to four stages the last step gives way to the mean of the last
// ones, up to twenty.
class Lomtrin : public ReplacingFill, public RandDither
{
public:
    explicit Lomtrin(double strength = 1) : strength(strength) {}

    void set(const Settings& s)
    {
        const double steps = 1. + 19. * s[amount] * s[amount];
        whole_steps = int(steps);
        part_of_step = steps - whole_steps;
        weight = 1 / steps;

        const double active = 4. * s[mix];
        for (int i = 0; i < 4; ++i) stages[i].share = strength * std::clamp(active - i, 0., 1.);
    }

    d2 step(d2 x)
    {
        for (Stage& stage : stages) {
            if (stage.share == 0) break;
            auto& inputs = stage.inputs;
            inputs.push(x);
            const d2 first = blend(inputs[whole_steps], inputs[whole_steps + 1], part_of_step);
            const d2 mean_step = (x - first) * weight;
            x = blend(x, inputs[1] + mean_step, stage.share);
        }
        return x;
    }

    enum
    {
        amount,
        mix
    };

private:
    struct Stage
    {
        double share = 0;
        History<22> inputs;
    };

    double strength;
    int whole_steps = 1;
    double part_of_step = 0, weight = 1;
    Stage stages[4];
};

// The same at half the strength.
class Nattrel : public Lomtrin
{
public:
    Nattrel() : Lomtrin(0.5) {}
};

constinit const DataSheet collection::lomtrin{
    "Lomtrin",
    {
        {"Amount", 0.064f, percent},
        {"Mix", 1, percent},
    },
    member<Lomtrin>,
};
constinit const DataSheet collection::nattrel{
    "Nattrel",
    {
        {"Amount", 0.064f, percent},
        {"Mix", 1, percent},
    },
    member<Nattrel>,
};
