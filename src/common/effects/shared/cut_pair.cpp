#include "common/effects/shared/cut_pair.h"

#include "common/dsp/rate_tables.h"

#include <numbers>

static double omega(float note, double samplerate_inv)
{
    return 2. * std::numbers::pi * 440. * RateTables::note_to_pitch_ignoring_tuning(note) * samplerate_inv;
}

void CutPair::restart()
{
    *this = CutPair(q);
}

void CutPair::set(float low_cut, float high_cut, double samplerate_inv)
{
    if (low_cut != low_note) high_pass.coeff_highpass(omega(low_cut, samplerate_inv), q);
    if (high_cut != high_note) low_pass.coeff_lowpass_corrected(omega(high_cut, samplerate_inv), q);
    low_note = low_cut;
    high_note = high_cut;
}

void CutPair::process(float* left, float* right, bool cut_lows, bool cut_highs)
{
    if (cut_highs) low_pass.process_block(left, right);
    if (cut_lows) high_pass.process_block(left, right);
}
