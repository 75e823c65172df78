#include "common/effects/effect.h"

#include "common/dsp/approximations.h"
#include "common/storage/storage.h"

#include <algorithm>

// Silences what is no number or beyond all levels. Returns whether there was any.
static bool remove_invalid(float* block)
{
    const f4 everywhere = f4::zero() == f4::zero();
    f4 found = f4::zero();
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        const f4 x = f4::load_unaligned(block + i), valid = abs(x) < 1e8f;
        (x & valid).store_unaligned(block + i);
        found = found | (valid ^ everywhere);
    }
    return any(found);
}

bool Effect::process_with_ringout(float* left, float* right, bool input_active)
{
    const int ringout = ringout_blocks();
    if (input_active || ringout == never)
        silent_blocks = 0; // what rings without end starts to fade when that changes
    else if (silent_blocks < long_silent)
        ++silent_blocks;

    if (ringout != never && silent_blocks >= ringout && silent_blocks != 0) {
        process_controls_only();
        return false;
    }
    remove_invalid(left);
    remove_invalid(right);
    process(left, right);
    const bool left_failed = remove_invalid(left), right_failed = remove_invalid(right);
    if (left_failed || right_failed) reset();
    return true;
}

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
    const float hertz =
        fast_exp2(value(parameter)) * (slot->p[parameter].temposync ? storage->temposyncratio : 1.f);
    return hertz * float(BLOCK_SIZE) * storage->samplerate_inv;
}
