#pragma once

#include "common/dsp/rate_tables.h"

#include <cmath>

// One-pole filters in a reverb's lines are set by what they keep from one sample to the next, as it is up to
// 48 kHz. At higher rates they keep more, so that the room sounds the same.
inline float damping_at(float samplerate, float kept)
{
    return std::pow(kept, 1.f / float(line_multiple(samplerate)));
}
