#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/block_size.h"

#include <cstdint>

// What sets two strings ringing: a signal for each of them, at the string's own pitch where it has one.
class StringExciter
{
public:
    enum Signal
    {
        white_noise,
        pink_noise,
        sine,
        triangle,
        ramp,
        square,
        sweep,
        n_signals
    };
    static constexpr float sweep_mean = 0.1002f; // the others have none
    using Block = float[2][BLOCK_SIZE_OVERSAMPLED];

    void start(std::uint64_t seed, double samplerate);
    void set_phase(int string, double cycles);
    void skip(int samples);
    void set_step(int string, double cycles_per_sample);
    void render(Signal, Block& out);

private:
    void render_noise(Block& out);
    template <class Wave> void render_wave(Block& out, Wave);

    std::uint32_t phase[2] = {}, step[2] = {}; // 2^32 is a whole cycle
    std::uint64_t noise = 0;
    BiquadFilter colour;
};
