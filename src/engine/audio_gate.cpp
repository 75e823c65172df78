/*
 * Polls about once a millisecond until the caller's condition clears or waiting longer seems
 * pointless.
 */
#include "engine/audio_gate.h"

#include <chrono>

void AudioGate::wait_for_blocks(const std::function<bool()>& awaits_one)
{
    if (player.load(std::memory_order_relaxed) == std::this_thread::get_id())
        return;                                             // it does one or the other
    constexpr int longest_block = 100, longest_wait = 2000; // ms
    for (int waited = 0, silent = 0; waited < longest_wait; ++waited, ++silent) {
        const unsigned before = blocks;
        if (!processing || before == missed_after || !awaits_one()) return;
        // The next round ends on this unless a block has come, and later calls return at once
        // until the count moves.
        if (silent == longest_block) missed_after = before;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (blocks != before) silent = 0;
    }
}
