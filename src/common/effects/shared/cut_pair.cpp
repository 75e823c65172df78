#include "common/effects/shared/cut_pair.h"

#include "common/dsp/rate_tables.h"

void CutPair::restart()
{
    *this = CutPair(q);
}

void CutPair::set(float low_cut, float high_cut, double samplerate_inv)
{
    if (low_cut != lows.note) lows.filter.coeff_highpass(omega_of_note(low_cut, samplerate_inv), q);
    if (high_cut != highs.note)
        highs.filter.coeff_lowpass_corrected(omega_of_note(high_cut, samplerate_inv), q);
    lows.note = low_cut;
    highs.note = high_cut;
}

void CutPair::Cut::process(float* left, float* right, bool is_on)
{
    section.process(left, right, is_on, [this](float* l, float* r) { filter.process_block(l, r); });
}

void CutPair::process(float* left, float* right, bool cut_lows, bool cut_highs)
{
    highs.process(left, right, cut_highs);
    lows.process(left, right, cut_lows);
}
