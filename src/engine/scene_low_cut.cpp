/*
 * Runs a scene's blocks through a switchable low cut in place, and leaves them untouched once the
 * scene has been inactive for 1000 blocks.
 */
#include "engine/scene_low_cut.h"

#include "common/dsp/rate_tables.h"

#include <algorithm>

void SceneLowCut::restart()
{
    reset_filter();
    section.restart();
}

void SceneLowCut::reset_filter()
{
    filter.reset();
    // NaN equals no note, so the next block that is filtered has to compute its coefficients.
    filter_note = std::numeric_limits<float>::quiet_NaN();
}

void SceneLowCut::process(bool is_on, float note, double samplerate_inv, bool is_active, float* left,
                          float* right)
{
    // It rests some time after the last voice, and begins anew with the next one.
    constexpr int longest_ring = 1000;
    silent_blocks = is_active ? 0 : std::min(silent_blocks + 1, longest_ring);
    // restart() leaves the count alone, so it stays at 1000 until is_active sets it to 0.
    if (silent_blocks == longest_ring) return restart();

    const auto begin = [this] { reset_filter(); };
    section.process(left, right, is_on, begin, [&](float* l, float* r) {
        if (note != filter_note) filter.set_low_cut(omega_of_note(note, samplerate_inv));
        filter_note = note;
        filter.process(l, r, BLOCK_SIZE);
    });
}
