#pragma once

#include "common/dsp/moving_cut.h"
#include "common/dsp/rate_tables.h"
#include "common/dsp/switched_section.h"
#include "common/parameters/parameter.h"

// The two cuts at the output of several types, in semitones from A 440 Hz. Each can be switched off.
class CutFilters
{
public:
    // Starts a note at the stored settings. All must live as long as it plays; values: by scene index.
    void start(const RateTables&, const ParameterValue* values, const Parameter& low_cut,
               const Parameter& high_cut);
    void process(float* left, float* right); // one block; right is null in mono

private:
    struct Cut
    {
        const Parameter* setting = nullptr;
        MovingCut filter;
        double omega = -1.; // that it is set to
        SwitchedSection section;
    };
    void set(Cut&, float note);
    void apply(Cut&, float* left, float* right);

    const RateTables* rate = nullptr;
    const ParameterValue* values = nullptr;
    Cut low, high;
};
