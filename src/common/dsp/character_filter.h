#pragma once

// The patch's "Character": a gentle first-order tone filter at the output of the oscillators.
class OscillatorCharacterFilter
{
public:
    void init(int character, float samplerate); // 0 warm, 1 neutral, 2 bright
    void process_block(float* left, float* right, int count);
    void process_block_mono(float* block, int count); // from here both channels go on

private:
    struct Channel
    {
        float last_in = 0.f, last_out = 0.f;
    };
    void run(float* block, int count, Channel&) const;

    bool is_neutral = true;
    float b0 = 1.f, b1 = 0.f, a1 = 0.f;
    Channel left_channel, right_channel;
};
