#pragma once

#include "common/oscillators/engines/speech_codes.h"
#include "phonemes.h"

#include <array>
#include <vector>

// The pulse that the vocal folds let through, as the synthesizer plays it: 32 values for each sample at 8
// kHz.
const std::vector<int>& glottal_pulse();

// What a throat has to add to the pulse or the noise that it gets: dB at even steps up to 4 kHz.
inline constexpr int steps = 64;
using Spectrum = std::array<float, steps>;
Spectrum wanted_from_throat(const Moment&);

// The codes of ten reflections.
using Throat = std::array<int, quenna::speech_codes::reflections>;
constexpr Throat straight_throat = {23, 9, 8, 6, 7, 6, 6, 3, 3, 3}; // codes closest to no reflection

// The first codes, so that the throat comes closest to a spectrum, while the others stay.
Throat fit(const Spectrum&, int count, Throat others = straight_throat);

// How far it stays away: the mean square in dB, whatever the loudness.
float misfit(const Spectrum&, const Throat&);

// The code that makes a moment as loud as it should be.
int loudness_code(const Moment&, const Throat&);
