/*
 * Computes a tone's phase for each sample of a block, as 32-bit numbers that wrap at a whole
 * cycle, and notes where sync resets it. While the tone and its reference run as one, four samples
 * are done at a time, otherwise one by one. Both ways leave the phases ready for the next block.
 */
#include "common/oscillators/synced_tone.h"

#include "common/dsp/phase.h"

void SyncedTone::start(std::uint32_t at)
{
    phase = reference_phase = at;
    second_cycle = false;
}

void SyncedTone::set_increments(double reference, double own)
{
    reference_increment.new_value(reference);
    increment.new_value(own);
}

// After sync was switched off, the next reset brings both phases together: until then they stay as they are.
void SyncedTone::run(ToneBlock& block, bool synced, Resets resets)
{
    block.n_resets = 0;
    // With equal increments the distance between the phases stays constant, and the next reset, at
    // a ratio of 1, closes it exactly.
    if (!synced) increment = reference_increment;
    if (synced || phase != reference_phase)
        run_synced(block, resets);
    else
        run_free(block);
}

void SyncedTone::run_free(ToneBlock& block)
{
    reference_increment.process_block(block.increment);
    i4 now = std::int32_t(phase);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const i4 step = to_int_nearest(f4::load(block.increment + i) * float(whole_cycle));
        // Phases are stored as they are before their step: from 100 with steps of 10, after holds
        // 110 to 140, the block gets 100 to 130, and 140 goes on.
        const i4 after = now + running_sum(step);
        (after - step).store_unaligned(block.phase + i);
        now = last_lane_everywhere(after);
    }
    phase = reference_phase = std::uint32_t(now.first());
}

void SyncedTone::run_synced(ToneBlock& block, Resets resets)
{
    alignas(16) float reference[BLOCK_SIZE_OVERSAMPLED];
    std::uint32_t steps[BLOCK_SIZE_OVERSAMPLED], reference_steps[BLOCK_SIZE_OVERSAMPLED];
    increment.process_block(block.increment);
    reference_increment.process_block(reference);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        to_int_nearest(f4::load(block.increment + i) * float(whole_cycle)).store_unaligned(steps + i);
        to_int_nearest(f4::load(reference + i) * float(whole_cycle)).store_unaligned(reference_steps + i);
    }
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        block.phase[i] = phase;
        phase += steps[i];
        reference_phase += reference_steps[i];
        // An unsigned sum smaller than what was added has wrapped, so the reference has begun a
        // new cycle.
        const bool begins_cycle = reference_phase < reference_steps[i];
        if (!begins_cycle) continue;
        if (second_cycle || resets == every_cycle) {
            // The reference is already a little into its cycle; the tone covers that stretch at
            // its own speed. At 1.5 times the pitch, 200 becomes 300. It takes effect from sample
            // i + 1, as phase i is already stored.
            phase = std::uint32_t(reference_phase * (double(steps[i]) / reference_steps[i]));
            block.resets[block.n_resets++] = i;
        }
        // Flips at each wrap in either mode; unless resets come every cycle, the first wrap after
        // start() passes without one and the second resets.
        second_cycle = !second_cycle;
    }
}
