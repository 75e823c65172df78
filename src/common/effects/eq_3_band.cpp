/*
 * Shapes a stereo sound with three peak filters in a row, then sets its level and blends it with
 * the input. The filters work in place on a copy, so that the input is still there for the blend
 * at the end. Parameters 0 to 8 are three groups of three, and both the description and process()
 * find a band's controls by counting in threes.
 */
#include "common/effects/eq_3_band.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"
#include "common/effects/shared/slot_functions.h"

// clang-format off
constinit const EffectDescription Eq3BandEffect::description = {
    .name = "EQ",
    .parameters = {
        {0, "Gain 1", ct_decibel_deactivatable, {.row = 1, .value = 0.f, .activity = Activity::on}},
        {1, "Frequency 1", ct_frequency_audible, {.row = 1, .value = -30.f}},
        {2, "Bandwidth 1", ct_bandwidth_octaves, {.row = 1, .value = 2.f}},
        {3, "Gain 2", ct_decibel_deactivatable, {.row = 3, .value = 0.f, .activity = Activity::on}},
        {4, "Frequency 2", ct_frequency_audible, {.row = 3, .value = 6.f}},
        {5, "Bandwidth 2", ct_bandwidth_octaves, {.row = 3, .value = 2.f}},
        {6, "Gain 3", ct_decibel_deactivatable, {.row = 5, .value = 0.f, .activity = Activity::on}},
        {7, "Frequency 3", ct_frequency_audible, {.row = 5, .value = 54.f}},
        {8, "Bandwidth 3", ct_bandwidth_octaves, {.row = 5, .value = 2.f}},
        {output_gain, "Gain", ct_decibel, {.row = 7, .value = 0.f}},
        {mix, "Mix", ct_percent_bipolar, {.row = 7, .value = 1.f, .is_default = true}},
    },
    .upgrades = {
        {12, mix, ParameterUpgrade::set_value, 1.f},
        {15, 0, ParameterUpgrade::set_active, 1.f},
        {15, 3, ParameterUpgrade::set_active, 1.f},
        {15, 6, ParameterUpgrade::set_active, 1.f},
    },
    .headings = {{"Band 1", 1}, {"Band 2", 9}, {"Band 3", 17}, {"Output", 25}},
    .adjust = [](std::span<Parameter> p) {
        // Static, because the parameters keep pointers to these after the function has returned.
        // Band 1, counted from 0, links parameters 4 and 5 to the switch of parameter 3.
        static constexpr FollowsSwitchOf gains[n_bands] = {FollowsSwitchOf(0), FollowsSwitchOf(3), FollowsSwitchOf(6)};
        for (int band = 0; band < n_bands; ++band)
            for (int follower : {band_frequency, band_width})
                p[parameters_per_band * band + follower].dynamic_deactivation = &gains[band];
    },
};
// clang-format on

void Eq3BandEffect::init()
{
    for (PeakBand& band : bands) band.restart();
    gain_ramp.restart();
    mix_ramp.restart();
}

void Eq3BandEffect::process(float* left, float* right)
{
    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    copy_block(left, wet_left, BLOCK_QUADS);
    copy_block(right, wet_right, BLOCK_QUADS);

    for (int i = 0; i < n_bands; ++i) {
        const int first = parameters_per_band * i, gain = first + band_gain;
        // A band that is switched off still runs, at 0 dB, so its memory keeps following the sound
        // until it is switched on again.
        bands[i].set(hertz(first + band_frequency), value(first + band_width),
                     is_on(gain) ? value(gain) : 0.f, storage->dsamplerate_inv);
        bands[i].process(wet_left, wet_right);
    }

    // The gain comes before the blend and so acts on the filtered sound alone; the dry share keeps
    // its level.
    gain_ramp.set_target_smoothed(db_to_linear(value(output_gain)));
    gain_ramp.multiply_2_blocks(wet_left, wet_right, BLOCK_QUADS);
    mix_ramp.set_target_smoothed(limited_value(mix));
    mix_ramp.fade_2_blocks_to(left, wet_left, right, wet_right, left, right, BLOCK_QUADS);
}
