#pragma once

#include "common/dsp/moving_cut.h"
#include "common/dsp/switched_section.h"

// "Low Cut" and "High Cut" of a wet signal. Frequencies are semitones from 440 Hz.
class CutPair
{
public:
    explicit CutPair(double q = 0.707) : q(q), lows(q), highs(q) {}
    void restart();                                                 // silent; the next settings hold at once
    void set(float low_cut, float high_cut, double samplerate_inv); // once per block
    void process(float* left, float* right, bool cut_lows, bool cut_highs);

private:
    struct Cut
    {
        explicit Cut(double q) : filter(q) {}

        MovingCut filter;
        SwitchedSection section;
        float note = -1e9f; // of the filter

        void process(float* left, float* right, bool is_on);
    };

    double q;
    Cut lows, highs;
};
