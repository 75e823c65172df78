#include "engine/audio_gate.h"

#include <chrono>

void AudioGate::wait_for_blocks(const std::function<bool()>& awaits_one) const
{
    constexpr int longest_block = 100, longest_wait = 2000; // ms
    for (int waited = 0, silent = 0; waited < longest_wait && silent < longest_block; ++waited, ++silent) {
        if (!processing || !awaits_one()) return;
        const unsigned before = blocks;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (blocks != before) silent = 0;
    }
}
