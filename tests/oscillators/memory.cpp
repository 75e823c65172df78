/*
 * Checks how oscillators get and return their memory through create_oscillator. One test counts
 * memory calls after a reservation, the other lets three threads create and destroy notes at once.
 */
#include "../support/memory_calls.h"
#include "../support/oscillator_player.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace
{
TEST(OscillatorMemory, IsThereBeforeTheFirstNote)
{
    OscillatorPlayer player(ot_classic);
    reserve_oscillators(ot_classic, 20);
    // Reset only after reserving, so that just the notes count. The second round needs the blocks
    // that the first gave back when its array was destroyed.
    memory_calls = 0;
    for (int round = 0; round < 2; ++round) {
        std::unique_ptr<Oscillator> notes[20];
        for (auto& note : notes)
            note = create_oscillator(ot_classic, &player.context, &player.slot, player.values);
    }
    EXPECT_EQ(memory_calls, 0);
}

// Each block goes to one thread at a time, or the numbers written into them would mix.
TEST(OscillatorMemoryThreads, ShareIt)
{
    OscillatorPlayer player(ot_classic);
    std::atomic<int> mixed{0};
    auto play = [&](float mark) {
        for (int round = 0; round < 20000; ++round) {
            std::unique_ptr<Oscillator> notes[3];
            for (auto& note : notes) {
                note = create_oscillator(ot_classic, &player.context, &player.slot, player.values);
                std::fill_n(note->output_left, BLOCK_SIZE_OVERSAMPLED, mark);
            }
            // All three notes are filled before the first is checked, which gives other threads
            // time to write. Each spoilt note adds one, however many samples differ.
            for (auto& note : notes)
                mixed += std::count(note->output_left, note->output_left + BLOCK_SIZE_OVERSAMPLED, mark) !=
                         BLOCK_SIZE_OVERSAMPLED;
        }
    };
    std::thread threads[] = {std::thread(play, 1.f), std::thread(play, 2.f), std::thread(play, 3.f)};
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(mixed, 0);
}
}
