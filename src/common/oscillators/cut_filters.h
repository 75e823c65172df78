#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/switched_section.h"
#include "common/oscillators/moving_highpass.h"
#include "common/parameters/parameter.h"

class OvrinStorage;

// The two cuts at the output of several types, in semitones from A 440 Hz. Each can be switched off.
class CutFilters
{
public:
    // Starts a note at the stored values.
    void init(const OvrinStorage&, const Parameter& low_cut, const Parameter& high_cut);
    // Cuts one block; right is null in mono.
    void process(const OvrinStorage&, const ParameterValue* values, const Parameter& low_cut,
                 const Parameter& high_cut, float* left, float* right);

private:
    template <class Filter> struct Cut
    {
        Filter filter;
        double omega = -1.; // that it is set to
        SwitchedSection section;

        void set(double omega);
    };
    Cut<MovingHighpass> low;
    Cut<BiquadFilter> high;
};
