#include "engine/scene_low_cut.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/rate_tables.h"

#include <algorithm>

void SceneLowCut::restart()
{
    rest();
    presence.restart();
}

void SceneLowCut::rest()
{
    filter.reset();
    filter_note = none;
}

void SceneLowCut::process(bool is_on, float note, double samplerate_inv, bool is_active, float* left,
                          float* right)
{
    presence.set_target_smoothed(is_on ? 1.f : 0.f);
    const bool is_switched = presence.is_moving();
    if (!is_on && !is_switched) return rest();

    // It rests some time after the last voice, and begins anew with the next one.
    constexpr int longest_ring = 1000;
    silent_blocks = is_active ? 0 : std::min(silent_blocks + 1, longest_ring);
    if (silent_blocks == longest_ring) return rest();

    if (note != filter_note) {
        filter.coeff_highpass(omega_of_note(note, samplerate_inv), 0.4);
        filter_note = note;
    }
    if (!is_switched) return filter.process_block(left, right);
    alignas(16) float filtered[2][BLOCK_SIZE];
    copy_block(left, filtered[0], BLOCK_QUADS);
    copy_block(right, filtered[1], BLOCK_QUADS);
    filter.process_block(filtered[0], filtered[1]);
    presence.fade_2_blocks_to(left, filtered[0], right, filtered[1], left, right, BLOCK_QUADS);
}
