#pragma once

// One-pole smoother that takes its first value at once.
template <class T> struct OnePoleLag
{
    T value = 0;
    T target = 0;
    bool first_run = true;
    T coefficient = T(0.004); // share of the way for each step
    T complement = T(0.996);

    void set_rate(T share)
    {
        coefficient = share;
        complement = 1 - share;
    }
    void new_value(T x)
    {
        target = x;
        if (first_run) {
            value = x;
            first_run = false;
        }
    }
    void instantize() { value = target; }
    T process() { return value = coefficient * target + complement * value; }
};

// The patch's "Character": a gentle first-order tone filter at the output of the oscillators.
template <class T = float> struct OscillatorCharacterFilter
{
    int type = 1; // 0 warm, 1 neutral, 2 bright
    bool enabled = false;
    T b0 = 1, b1 = 0, a1 = 0;
    bool restart = false; // the next block starts from its own first samples
    T prev_out_left = 0, prev_in_left = 0, prev_out_right = 0, prev_in_right = 0;

    void init(int character, float samplerate);
    void process_block(float* left, float* right, int count);
    void process_block_mono(float* block, int count); // the left channel only
};
extern template struct OscillatorCharacterFilter<float>;
extern template struct OscillatorCharacterFilter<double>;
