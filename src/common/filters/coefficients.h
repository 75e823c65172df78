#pragma once

#include "common/dsp/rate_tables.h"
#include "common/filters/units/unit_base.h"

#include <array>

// The coefficients of each filter unit for a cutoff (semitones relative to A 440 Hz) and a resonance.
// Their order is told beside the unit that reads them.
namespace filter_coefficients
{
using filter_units::Response;
using Coefficients = std::array<float, 8>;

// Linear filters
Coefficients state_variable(const RateTables&, float cutoff, float resonance, bool steep);
Coefficients driven(const RateTables&, Response, float cutoff, float resonance, bool steep);
Coefficients smooth(const RateTables&, Response, float cutoff, float resonance, bool steep);
Coefficients notch(const RateTables&, float cutoff, float resonance, bool mild);
Coefficients allpass(const RateTables&, float cutoff, float resonance);
Coefficients legacy_ladder(const RateTables&, float cutoff, float resonance);
Coefficients sample_and_hold(const RateTables&, float cutoff, float resonance);

struct CombSetup
{
    int line_length;
    float offset; // samples taken off the delay
    bool wet;     // or half dry
};
Coefficients comb(const RateTables&, float cutoff, float feedback, const CombSetup&);

// Models of circuits
Coefficients vintage_ladder_1(const RateTables&, float cutoff, float resonance, bool compensated);
Coefficients vintage_ladder_2(const RateTables&, float cutoff, float resonance, bool compensated);
Coefficients kestrix_12(const RateTables&, float cutoff, float resonance, bool pushed);
Coefficients kestrix_24(const RateTables&, float cutoff, float resonance);
Coefficients k35(const RateTables&, float cutoff, float resonance, int saturation);
Coefficients diode_ladder(const RateTables&, float cutoff, float resonance);
Coefficients resonance_warp(const RateTables&, Response, float cutoff, float resonance);
Coefficients cutoff_warp(const RateTables&, Response, float cutoff, float resonance, int subtype);
}
