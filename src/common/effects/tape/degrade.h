#pragma once

#include "common/base/random.h"
#include "common/dsp/lanes.h"
#include "common/dsp/ramp.h"
#include "common/dsp/smoothing.h"

namespace tarndsp
{
// Uniform between -0.5 and 0.5, another sequence for each instance.
class TapeRandomSource
{
public:
    TapeRandomSource() : generator(std::uint32_t(rand15()) << 15 | std::uint32_t(rand15())) {}
    float draw() { return 0.5f * generator.next_pm1(); }
    float draw_01() { return generator.next_01(); }

private:
    MinimalStandard generator;
};

// One-pole low pass for each channel whose corner may move in every block.
class TapeDegradeFilter
{
public:
    void prepare(double samplerate);
    void process(float* left, float* right, f4 corner); // hertz, lanes: left, right

private:
    float hertz_to_half_cycles = 0.f;
    f4 pole = f4::zero(); // at the end of the last block
    float state[2] = {};
    bool is_first_block = true;
};

// Worn tape: noise, and a treble and a loudness that waver.
class TapeDegrade
{
public:
    void prepare(double samplerate);
    void process(float* left, float* right, float depth, float amount, float variance); // each 0 to 1

private:
    float highest_corner = 0.f;
    BlockLinearInterpolator noise;
    BlockLinearInterpolator level;
    TapeDegradeFilter filter;
    TapeRandomSource random;
};

// Crinkled tape: at random, stretches where the wave is bent and dull come between clean ones.
class TapeChew
{
public:
    void prepare(double samplerate);
    void process(float* left, float* right, float frequency, float depth, float variance); // each 0 to 1

private:
    int next_stretch(float frequency, float depth, float variance);
    void bend(float* block, const float* mix, const float* power) const;

    float samplerate = 44100.f;
    int remaining = 0; // samples of this stretch
    bool is_crinkled = false;
    BlockLinearInterpolator mix, power;
    OnePoleLag<float> power_lag{lag_per_block}, log2_corner{lag_per_block};
    TapeDegradeFilter filter;
    TapeRandomSource random;
};
}
