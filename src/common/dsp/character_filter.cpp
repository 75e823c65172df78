/*
 * Colours oscillator output with a one-pole low-pass, its exact inverse, or nothing. init picks
 * the coefficients, and each channel carries its last input and output from block to block.
 */
#include "common/dsp/character_filter.h"

void OscillatorCharacterFilter::init(int character, float samplerate)
{
    const float pole = float(1. - 10000. / double(samplerate)), squared = pole * pole;
    is_neutral = character != 0 && character != 2;
    b0 = 1.f;
    b1 = a1 = 0.f;
    if (character == 0) {
        // Both forms keep a gain of 1 at 0 Hz. At 48000 Hz squared is about 0.627, so b0 is 0.373
        // here, and 2.68 with b1 = -1.68 in the bright one.
        a1 = squared;
        b0 = 1.f - squared;
    }
    else if (character == 2) {
        b0 = 1.f / (1.f - squared);
        b1 = -squared * b0;
    }
}

void OscillatorCharacterFilter::run(float* block, int count, Channel& channel) const
{
    auto [in, out] = channel;
    for (int i = 0; i < count; ++i) {
        const float x = block[i];
        out = a1 * out + (b0 * x + b1 * in);
        in = x;
        block[i] = out;
    }
    channel = {in, out};
}

void OscillatorCharacterFilter::process_block(float* left, float* right, int count)
{
    if (is_neutral) return;
    run(left, count, left_channel);
    run(right, count, right_channel);
}

void OscillatorCharacterFilter::process_block_mono(float* block, int count)
{
    if (is_neutral) return;
    run(block, count, left_channel);
    right_channel = left_channel;
}
