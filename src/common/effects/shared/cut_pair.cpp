/*
 * Runs a wet signal through the high cut and then the low cut, each switched by its own section
 * and retuned only when its note changes.
 */
#include "common/effects/shared/cut_pair.h"

#include "common/dsp/rate_tables.h"

// Also forgets both notes, so the next set() tunes both filters.
void CutPair::restart()
{
    *this = CutPair(q);
}

void CutPair::set(float low_cut, float high_cut, double samplerate_inv)
{
    // A new sample rate alone doesn't retune: it takes a restart() first.
    if (low_cut != lows.note) lows.filter.set_low_cut(omega_of_note(low_cut, samplerate_inv));
    if (high_cut != highs.note) highs.filter.set_high_cut(omega_of_note(high_cut, samplerate_inv));
    lows.note = low_cut;
    highs.note = high_cut;
}

void CutPair::Cut::process(float* left, float* right, bool is_on)
{
    const auto begin = [this] { filter.restart(); };
    section.process(left, right, is_on, begin,
                    [this](float* l, float* r) { filter.process(l, r, BLOCK_SIZE); });
}

void CutPair::process(float* left, float* right, bool cut_lows, bool cut_highs)
{
    highs.process(left, right, cut_highs);
    lows.process(left, right, cut_lows);
}
