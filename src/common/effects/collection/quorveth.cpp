#include "common/effects/collection/registry.h"
#include "common/effects/collection/three_stages.h"

#include <cmath>

using namespace collection;

// A reverb with a long tail that moves slowly: its input wavers in pitch, and what comes round changes sides.
// The more its sound is replaced the sooner the tail fades; with none replaced it lasts
// and nothing new gets in.
class Quorveth : public TwoStates
{
public:
    void set(const Settings& s)
    {
        regeneration = (1. - s[replace]) * 0.0625 + 0.0625;
        input_gain = (1 - regeneration * 8) * 1.333;
        const double openness = 1.00001 - (1. - s[brightness]);
        lowpass = std::min(openness * openness / std::sqrt(s.overall_scale), 1.00002);
        drift = s[modulation] * s[modulation] * s[modulation] * 0.001;
        network.set(s[size] * 1.77 + 0.1, s.overall_scale);
        const double rest = 1. - s[mix];
        wet = 1 - rest * rest * rest;
    }

    d2 step(d2 in)
    {
        phase += drift * speed;
        if (phase > 4 * half_pi) {
            phase = 0;
            speed = left_state * 6.18e-11 + 0.4294967295; // another one for each sweep
        }
        recent.push(in * input_gain);
        const d2 age = 256. - (sine(d2(phase, phase + half_pi)) + 1.) * 127.;
        const d2 wavering(recent.between(age.first()).first(), recent.between(age.second()).second());
        dark_input += (wavering - dark_input) * lowpass;

        if (network.is_due()) {
            for (d2& end : network.ends) end = dark_input + swapped(end) * regeneration;
            network.run();
        }
        dark_output += (network.output() - dark_output) * lowpass;
        return blend(in, dark_output, wet);
    }

    enum
    {
        replace,
        brightness,
        modulation,
        size,
        mix
    };

private:
    double regeneration = 0, input_gain = 0, lowpass = 1, drift = 0;
    d2 wet = 1.;

    History<257> recent;
    double phase = 3, speed = 429496.7295; // so high that the first sweep starts at once
    d2 dark_input = 0., dark_output = 0.;
    ThreeStages network;
};

constinit const DataSheet collection::quorveth{
    "Quorveth",
    {
        {"Replace", 0.5f, percent},
        {"Brightness", 0.5f, percent},
        {"Modulation", 0.5f, percent},
        {"Size", 1, percent},
        {"Mix", 1, percent},
    },
    member<Quorveth>,
};
