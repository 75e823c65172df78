#pragma once

#include "common/dsp/biquad.h"

// "Low Cut" and "High Cut" of a wet signal. Frequencies are semitones from 440 Hz.
class CutPair
{
public:
    explicit CutPair(double q = 0.707) : q(q) {}
    void restart(); // silent; the next frequencies hold at once
    void set(float low_cut, float high_cut, double samplerate_inv); // once per block
    void process(float* left, float* right, bool cut_lows, bool cut_highs);

private:
    double q;
    BiquadFilter high_pass, low_pass;
    float low_note = no_note, high_note = no_note; // of the coefficients

    static constexpr float no_note = -1e9f;
};
