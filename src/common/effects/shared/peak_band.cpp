#include "common/effects/shared/peak_band.h"

#include "common/dsp/rate_tables.h"

#include <cmath>

// The filter's own glide is good for small steps, but falls to 0 dB like a stone.
void PeakBand::set(double hertz, float octaves, float decibels, double samplerate_inv)
{
    static constexpr float inaudible = 0.001f;
    const float glided = gain.next(decibels);
    if (std::fabs(glided - decibels) > inaudible) decibels = glided;

    const Settings wanted = {omega_of_hertz(hertz, samplerate_inv), octaves, decibels};
    if (wanted == settings) return;
    settings = wanted;
    filter.coeff_peak_eq(wanted.omega, octaves, decibels);
}
