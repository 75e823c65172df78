/*
 * Runs both channels through eleven peak filters in series and then through an output gain. As
 * each band works on the result of the one before, the decibels of overlapping bands add up.
 */
#include "common/effects/graphic_eq.h"

#include "common/dsp/tables.h"

// Shared by all bands, which therefore start switched on and at 0 dB.
static constexpr DeclarationDetails band = {.row = 1, .value = 0.f, .activity = Activity::on};

// clang-format off
constinit const EffectDescription GEQ11Effect::description = {
    .name = "Graphic EQ",
    .parameters = {
        {0, "30 Hz", ct_decibel_narrow_deactivatable, band},
        {1, "60 Hz", ct_decibel_narrow_deactivatable, band},
        {2, "120 Hz", ct_decibel_narrow_deactivatable, band},
        {3, "250 Hz", ct_decibel_narrow_deactivatable, band},
        {4, "500 Hz", ct_decibel_narrow_deactivatable, band},
        {5, "1 kHz", ct_decibel_narrow_deactivatable, band},
        {6, "2 kHz", ct_decibel_narrow_deactivatable, band},
        {7, "4 kHz", ct_decibel_narrow_deactivatable, band},
        {8, "8 kHz", ct_decibel_narrow_deactivatable, band},
        {9, "12 kHz", ct_decibel_narrow_deactivatable, band},
        {10, "16 kHz", ct_decibel_narrow_deactivatable, band},
        {output_gain, "Gain", ct_decibel, {.row = 3, .value = 0.f}},
    },
    .headings = {{"Bands", 1}, {"Output", 25}},
};
// clang-format on

void GEQ11Effect::init()
{
    for (PeakBand& band : bands) band.restart();
    gain_ramp.restart();
}

void GEQ11Effect::process(float* left, float* right)
{
    // The order is that of the parameters: index i picks the centre, the filter and the control
    // alike.
    static constexpr double centres[n_bands] = {30.,   60.,   120.,  250.,   500.,  1000.,
                                                2000., 4000., 8000., 12000., 16000.};
    for (int i = 0; i < n_bands; ++i) {
        // A band that is switched off keeps running at 0 dB, so its filter goes on following the
        // signal.
        bands[i].set(centres[i], 0.5f, is_on(i) ? value(i) : 0.f, storage->dsamplerate_inv);
        bands[i].process(left, right);
    }
    // The ramp runs over the linear factor, not the decibels: 0 dB is a factor of 1.
    gain_ramp.set_target_smoothed(db_to_linear(value(output_gain)));
    gain_ramp.multiply_2_blocks(left, right, BLOCK_QUADS);
}
