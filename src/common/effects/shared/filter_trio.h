#pragma once

#include "common/dsp/block_size.h"
#include "common/filters/coefficient_maker.h"
#include "common/filters/quad_filter.h"

// Three filters of the voices side by side, for both channels, at twice the sample rate: each is one lane.
class FilterTrio
{
public:
    using Outputs = f4[2][BLOCK_SIZE_OVERSAMPLED];

    FilterTrio() { restart(); }
    void restart();                                   // silent
    void attach_delay_lines(float* memory, int size); // for combs: six with their tails in a row

    // Once per block: the type, then each filter.
    void set_type(int new_type, int new_subtype);
    void set(int filter, float cutoff, float resonance, const TuningState&, bool retune = false);
    void set_correctly_tuned_combs(bool);
    float longest_delay() const; // of combs in this block, in samples
    void process(const float* left, const float* right, Outputs&);

private:
    FilterCoefficientMaker makers[3]; // both channels have the same coefficients
    QuadFilterUnitState units[2] = {};
    int type = 0, subtype = 0;
};
