/*
 * Drives the sound through a shaper, three filters side by side and a second shaper, all at the
 * raised sample rate, and brings it back down. In each block process first shapes both channels,
 * then has set_bands smooth the controls and set the filters, and only then runs them. add_bands
 * sums the outputs for one channel at a time, with the gain ramps that set_bands has aimed. The
 * input stays untouched in left and right until the final mix.
 */
#include "common/effects/resonator.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"
#include "common/effects/shared/table_shaper.h"
#include "common/parameters/filter_types.h"

#include <algorithm>

// The gain controls are cubed in set_bands: 0.7937 to the third power is 0.5, which is -6 dB.
static constexpr float minus_6_db = 0.7937005f;

// clang-format off
constinit const EffectDescription ResonatorEffect::description = {
    .name = "Resonator",
    .parameters = {
        {0, "Frequency 1", ct_frequency_low_band, {.row = 1, .value = -18.6305f}},
        {1, "Resonance 1", ct_resonance_percent, {.row = 1, .value = 0.75f, .is_default = true}},
        {2, "Gain 1", ct_amplitude, {.row = 1, .value = minus_6_db, .is_default = true}},
        {3, "Frequency 2", ct_frequency_mid_band, {.row = 3, .value = 8.0382156f}},
        {4, "Resonance 2", ct_resonance_percent, {.row = 3, .value = 0.75f, .is_default = true}},
        {5, "Gain 2", ct_amplitude, {.row = 3, .value = minus_6_db, .is_default = true}},
        {6, "Frequency 3", ct_frequency_high_band, {.row = 5, .value = 35.901348f}},
        {7, "Resonance 3", ct_resonance_percent, {.row = 5, .value = 0.75f, .is_default = true}},
        {8, "Gain 3", ct_amplitude, {.row = 5, .value = minus_6_db, .is_default = true}},
        {mode, "Mode", ct_filter_mode, {.row = 7, .value = bandpass}},
        {output_gain, "Gain", ct_decibel, {.row = 7, .value = 0.f}},
        {mix, "Mix", ct_percent, {.row = 7, .value = 1.f, .is_default = true}},
    },
    .headings = {{"Band 1", 1}, {"Band 2", 9}, {"Band 3", 17}, {"Output", 25}},
    .latency = [](std::span<const Parameter>, float) { return LateMix::resampling; },
};
// clang-format on

void ResonatorEffect::init()
{
    // Fresh bands also forget the smoothed frequency, resonance and gain, not only the ramps.
    for (Band& band : bands) band = Band();
    filters.restart();
    upsampler.reset();
    downsampler.reset();
    output_ramp.restart();
    output.restart();
}

void ResonatorEffect::process(float* left, float* right)
{
    alignas(16) float wet[2][BLOCK_SIZE_OVERSAMPLED];
    upsampler.upsample_block(left, right, wet[0], wet[1], BLOCK_SIZE_OVERSAMPLED);
    // Shaping adds overtones, so it comes after the upsampling, where there is more room above the
    // audible range before they fold back.
    const TableShaper asymmetric(3);
    for (auto& side : wet)
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) asymmetric(f4::load(side + i)).store(side + i);

    // The mode indexes a table of four entries, so a value from outside must be brought into 0 to
    // 3.
    set_bands(std::clamp(int_value(mode), int(lowpass), int(highpass)));
    FilterTrio::Outputs filtered;
    filters.process(wet[0], wet[1], filtered);
    // The filters have read both channels by now, so their sums may overwrite the wet blocks.
    for (int side : {0, 1}) add_bands(filtered[side], wet[side]);
    downsampler.downsample_block(wet[0], wet[1], BLOCK_SIZE_OVERSAMPLED);

    output_ramp.set_target_smoothed(db_to_linear(value(output_gain)));
    output_ramp.multiply_2_blocks(wet[0], wet[1], BLOCK_QUADS);
    output.set(limit_range(value(mix), -1.f, 1.f), latency());
    output.process(wet[0], wet[1], left, right);
}

void ResonatorEffect::set_bands(int kind)
{
    static constexpr int driven = 1;
    // In the order of the Mode enumeration. The two bandpass modes share a filter and differ only
    // in the sign of the middle band.
    static constexpr struct
    {
        int filter;
        float resonance;
    } modes[] = {{filter_lp_12, 0.75f}, {filter_bp_12, 0.9f}, {filter_bp_12, 0.9f}, {filter_hp_12, 0.75f}};

    filters.set_type(modes[kind].filter, driven);
    for (int i = 0; i < n_bands; ++i) {
        // The second band, i = 1, begins at parameter 3 and so has its frequency at 3, its
        // resonance at 4 and its gain at 5.
        const int first = parameters_per_band * i;
        Parameter* p = &slot->p[first];
        // The extended range is applied before the limits, so neither it nor modulation can take a
        // band out of its own range of frequencies.
        const float wanted = p[band_frequency].apply_extended_range(value(first + band_frequency));
        const float frequency =
            limit_range(wanted, p[band_frequency].min_value.f, p[band_frequency].max_value.f);
        const float resonance = p[band_resonance].extend_range ? value(first + band_resonance)
                                                               : limited_value(first + band_resonance);
        // The lags count in blocks: each must be asked for its next value just once a block, for
        // both channels together.
        filters.set(i, bands[i].frequency.next(frequency),
                    modes[kind].resonance * bands[i].resonance.next(resonance), *storage);

        // Taking the middle band from the two others leaves notches between them.
        const float gain = std::max(value(first + band_gain), 0.f);
        // The sign goes through the lag together with the gain. When the mode changes, the middle
        // band therefore moves through zero, say from 0.5 to -0.5, instead of flipping at once.
        const float sign = kind == bandpass_and_notch && i == 1 ? -1.f : 1.f;
        bands[i].gain_ramp.set_target(bands[i].gain.next(sign * gain * gain * gain));
    }
}

// The filters give one vector for each sample, with a band in each lane. Transposing four of them
// gives one vector for each band with four samples in a row; the fourth lane belongs to no band
// and is left out.
void ResonatorEffect::add_bands(const f4 (&filtered)[BLOCK_SIZE_OVERSAMPLED], float* out) const
{
    const TableShaper soft(1);
    alignas(16) float gain[n_bands][BLOCK_SIZE_OVERSAMPLED];
    // Reading a ramp here does not move it on, so the second channel gets the same gains as the
    // first.
    for (int i = 0; i < n_bands; ++i) bands[i].gain_ramp.store_block(gain[i], BLOCK_QUADS_OVERSAMPLED);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        f4 band[4] = {filtered[i], filtered[i + 1], filtered[i + 2], filtered[i + 3]};
        transpose(band[0], band[1], band[2], band[3]);
        f4 sum = f4::zero();
        // The sum is saturated after each band, so the first band passes the shaper three times
        // and the last one once. Another order of the bands would sound different.
        for (int b = 0; b < n_bands; ++b) sum = soft(sum + f4::load(gain[b] + i) * band[b]);
        sum.store(out + i);
    }
}
