/*
 * Turns stored parameter values into units that effects compute with: clamped numbers, hertz,
 * seconds and cycles per block.
 */
#include "common/effects/effect.h"

#include "common/dsp/approximations.h"

#include <algorithm>

float Effect::limited_value(int parameter) const
{
    return std::clamp(value(parameter), slot->p[parameter].min_value.f, slot->p[parameter].max_value.f);
}

float Effect::hertz(int parameter) const
{
    return 440.f * RateTables::note_to_pitch_ignoring_tuning(value(parameter));
}

float Effect::seconds(int parameter) const
{
    return fast_exp2(value(parameter)) * (slot->p[parameter].temposync ? storage->temposyncratio_inv : 1.f);
}

float Effect::cycles_per_block(int parameter) const
{
    // A stored 1 is 2 Hz without tempo: at 48 kHz, 2 * 32 / 48000 gives about 0.00133 cycles.
    const float hertz =
        fast_exp2(value(parameter)) * (slot->p[parameter].temposync ? float(storage->temposyncratio) : 1.f);
    return hertz * float(BLOCK_SIZE) * storage->samplerate_inv;
}
