/*
 * Shapes each frame with one fixed curve behind a gliding gain.
 */
#include "common/effects/collection/registry.h"
#include "common/effects/collection/saturation.h"

using namespace collection;

// A gain and one curve.
class Tessik : public OneState
{
public:
    // 0 to 1 becomes -12 to 12 dB, as on the sheet: 0.5 gives 0 dB.
    void set(const Settings& s) { gain.set(from_decibels(s[input] * 24. - 12.)); }
    d2 step(d2 in) { return root_sine(in * gain.next()) * 0.987654321; }

    enum
    {
        input
    };

private:
    GlidingGain gain;
};

constinit const DataSheet collection::tessik{
    "Tessik",
    {{"Input Gain", 0.5f, range(-12, 12, " dB").bipolar()}},
    member<Tessik>,
};
