#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/ramp.h"
#include "common/effects/effect.h"

// Lets the side chain speak through the sound of the slot: up to twenty bands of the one open the same bands
// of the other.
class VocoderEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void process(float* left, float* right) override;
    int ringout_blocks() const override { return blocks_at_48_khz(500); }

private:
    enum Parameters
    {
        input_gain,
        gate,
        envelope_follow,
        q,
        band_count = 5,
        lowest_frequency,
        highest_frequency,
        modulator_input,
        modulator_range,
        modulator_centre,
        mix
    };
    enum ModulatorInput
    {
        monosum,
        left_only,
        right_only,
        stereo
    };

    // Four neighbouring bands, each two band-passes in a row whose frequencies lie a little apart.
    struct BandTuning
    {
        f4 frequency1 = 0.f, keep1 = 1.f, frequency2 = 0.f, keep2 = 1.f;
        f4 damping = 0.f;

        BandTuning() = default;
        BandTuning(f4 cycles, float sharpness); // cycles per sample
    };
    struct BandState
    {
        f4 low1 = 0.f, band1 = 0.f, low2 = 0.f, band2 = 0.f;
        f4 process(const BandTuning&, f4 x);
    };
    struct Follower
    {
        BandState band;
        f4 energy = 0.f;
    };
    struct FourBands
    {
        BandTuning carrier_tuning, modulator_tuning;
        BandState carrier[2];  // of each channel
        Follower modulator[2]; // the first one serves both channels unless the modulator is stereo
    };

    // What the tuning of the bands depends on.
    struct Layout
    {
        int bands = 0;
        float lowest = 0.f, highest = 0.f; // semitones from 440 Hz
        float sharpness = 0.f, range = 0.f, centre = 0.f;
        double samplerate_inv = 0.;
        bool operator==(const Layout&) const = default;
    };

    void tune_bands();
    void follow(const BandTuning&, Follower&, const float* source, f4 (&level)[BLOCK_SIZE]) const;
    static void add_carrier(const BandTuning&, BandState&, const f4 (&level)[BLOCK_SIZE], const float* input,
                            f4 (&sum)[BLOCK_SIZE]);

    static constexpr int max_groups = 5;
    FourBands groups[max_groups];
    Layout layout;
    BlockLinearInterpolator input_ramp, mix_ramp;
};
