#pragma once

// The latest samples of a string, which can be read between them.
class StringDelayLine
{
public:
    static constexpr float shortest = 7.f, longest = 16284.f; // delays in samples

    // How many samples can be read with that delay before the next have to be written: whole quads, which
    // begin at aligned places, as far as there are any.
    static int run_length(float delay)
    {
        const int run = int(delay) - 5;
        return run < 4 ? run : run & ~3;
    }

    // Whatever lies before the first sample written is silence, as far back as delays were announced here.
    void reach_back(float delay);
    void write(const float* samples, int count); // never across a multiple of 64

    // A delay for each sample. When they move evenly, or not at all, the second is much faster.
    void read(const float* delays, float* out, int count) const;
    void read_gliding(const float* delays, float* out, int count) const;

private:
    static constexpr int size = 16384, tail = 128;

    const float* taps_begin(int sample, int whole_delay) const;

    // A voice starts faster when it touches only what its note needs: so this begins with anything.
    alignas(16) float ring[size + tail]; // the first samples follow the last ones once more
    int position = 0;                    // of the next sample
    int filled = 0;                      // samples before it that can be read
};
