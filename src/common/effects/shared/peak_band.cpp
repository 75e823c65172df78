#include "common/effects/shared/peak_band.h"

#include <numbers>

// The filter's glide has come within -140 dB of its target then.
static constexpr int glide_blocks = 128;

void PeakBand::restart()
{
    *this = {};
}

void PeakBand::set(double hertz, float octaves, float decibels, double samplerate_inv)
{
    const Settings wanted = {2. * std::numbers::pi * hertz * samplerate_inv, octaves, decibels};
    if (wanted == settings) return;
    settings = wanted;
    filter.coeff_peak_eq(wanted.omega, octaves, decibels);
    if (decibels != 0.f) blocks_to_flat = glide_blocks;
}

void PeakBand::process(float* left, float* right)
{
    if (blocks_to_flat == 0) return;
    filter.process_block(left, right);
    if (settings.decibels == 0.f && --blocks_to_flat == 0) filter.flush();
}
