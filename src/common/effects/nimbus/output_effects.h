#pragma once

#include "common/dsp/macro/filters.h"
#include "common/dsp/ramp.h"
#include "common/effects/shared/delay_line.h"

// What follows the players of the granular effect. Everything works on stereo blocks in place.

// High-pass or low-pass of both sides.
class StereoFilter
{
public:
    void restart() { side[0] = side[1] = {}; }
    void set(float frequency, float damping); // share of the sample rate; 1 / Q
    void high_pass(float* left, float* right);
    void low_pass(float* left, float* right);

private:
    Svf side[2];
};

// Lets all frequencies through, each at its own time. The delay is at least one block.
class AllpassDelay
{
public:
    explicit AllpassDelay(int delay) : delay(delay) {}
    void restart() { line.resize(delay); } // first of all, too
    void process(float* block, float gain);

private:
    BlockRing line;
    int delay;
};

// Smears what comes in over some 40 ms.
class AllpassDiffuser
{
public:
    void restart();
    void process(float* left, float* right, float amount);

private:
    AllpassDelay left_line[4] = {AllpassDelay(125), AllpassDelay(179), AllpassDelay(268), AllpassDelay(443)};
    AllpassDelay right_line[4] = {AllpassDelay(150), AllpassDelay(204), AllpassDelay(244), AllpassDelay(404)};
    BlockLinearInterpolator mix;
};

// Reads a delay line at another speed from two places in turn, while the other one jumps.
class DelayPitchShifter
{
public:
    void restart();
    void process(float* left, float* right, float ratio, float size, float amount); // both 0 to 1

private:
    BlockRing lines[2];
    float phase = 0.f;  // of the first reader on its way through the line
    float length = 0.f; // frames; none before the first block
    BlockLinearInterpolator mix;

    static constexpr int longest = 2047;
    // Frames that feedback takes too long in blocks of this size: short loops are tuned.
    static constexpr float early = 10.f;
};

// A small, dense room: two loops that feed each other.
class AmbienceReverb
{
public:
    void restart();
    void process(float* left, float* right, float amount, float brightness); // 0 to 1; 0.6 to 1

private:
    // Its delay moves, and may be shorter than a block.
    struct MovingAllpass
    {
        static constexpr int shortest = 22, longest = 84;
        alignas(16) float line[longest + BLOCK_SIZE] = {};
        void process(float* block, float gain, float delay);
    };

    void run_loop(float* input, float decay, float damping, float* left, float* right);

    MovingAllpass first;
    AllpassDelay diffusers[3] = {AllpassDelay(161), AllpassDelay(240), AllpassDelay(398)};
    AllpassDelay left_diffusers[2] = {AllpassDelay(1652), AllpassDelay(2037)};
    AllpassDelay right_diffusers[2] = {AllpassDelay(1912), AllpassDelay(1662)};
    BlockRing left_line, right_line;
    float damped_left = 0.f, damped_right = 0.f;
    float first_phase = 0.f, line_phase = 0.f; // of what moves their delays
    BlockLinearInterpolator mix;
};
