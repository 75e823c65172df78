#pragma once

#include "common/dsp/real_fft.h"
#include "common/effects/nimbus/parameters.h"
#include "common/effects/shared/zeroed_array.h"

// Takes a sound apart into its spectrum and puts it together again from a few remembered ones, which it
// blends, bends, freezes and breaks.
class SpectralEngine
{
public:
    void restart(bool is_mono);
    // A full block, or half of one where the rate is halved: always the same since the start.
    void process(const NimbusParameters&, float* left, float* right, int frames);

private:
    static constexpr int size = 4096;    // samples in a frame
    static constexpr int hop = size / 4; // from one frame to the next
    static constexpr int bins = 2032;    // those above are silent
    static constexpr int all_bins = size / 2;
    static constexpr int most_textures = 6;

    using Fft = RealFft<size>;

    struct StftChannel
    {
        float input[size + hop];  // the frame that is worked on, then what comes in
        float output[hop + size]; // what goes out now, then the sum of the frames
        alignas(16) float textures[most_textures][all_bins]; // magnitudes
        alignas(16) float phases[all_bins];                  // in cycles
        alignas(16) float turns[all_bins]; // how far each phase goes from one frame to the next
        int glitch;
    };

    struct Workspace
    {
        Fft fft;
        Fft::Spectrum spectrum;
        alignas(16) float frame[size];
        alignas(16) float magnitudes[all_bins + 4], moved[all_bins + 4]; // silent from bins on
        alignas(16) float phases[all_bins];                              // to be played
    };

    struct Blend // of two neighbouring textures
    {
        Blend(float position, int textures);
        int first;
        float share; // of the second
    };

    void analyse(StftChannel&, const NimbusParameters&);
    void remember(StftChannel&, const Blend&, float density);
    void synthesise(StftChannel&, const NimbusParameters&);
    void warp(float size_control);
    void transpose_magnitudes(float ratio);
    void turn_phases(StftChannel&, float ratio);
    void break_up(int glitch);
    void quantise(float texture);
    void write_spectrum(float density);
    void add_frame(StftChannel&);

    ZeroedArray<StftChannel> channels{2};
    ZeroedArray<Workspace> workspace{1};
    bool is_clear = true;
    int channel_count = 2, textures = 2;
    int position = 0; // in the hop
    int step = 4;     // of the work on the last frame
};
