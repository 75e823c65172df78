#include "bank.h"

#include <gtest/gtest.h>

TEST(EffectsBankSound, IsThatOfTheInstrument)
{
    const FlushDenormals flush;
    for (int type = fxt_delay; type < n_fx_types; ++type) {
        Bank bank(type);
        EffectPlayer instrument(type);
        seed_everything();
        for (int block = 0; block < 600; ++block) bank.play(BLOCK_SIZE);
        seed_everything();
        for (std::size_t at = 0; at < bank.played; at += BLOCK_SIZE) {
            alignas(16) float sound[2][BLOCK_SIZE];
            for (int side = 0; side < 2; ++side)
                for (int i = 0; i < BLOCK_SIZE; ++i) {
                    sound[side][i] = float(Bank::input(side, at + i));
                    instrument.context.audio_in_non_os[side][i] = float(Bank::side_chain(side, at + i));
                }
            instrument.place.process(sound[0], sound[1], sound[0][0] != 0.f || sound[0][1] != 0.f);
            ASSERT_TRUE(std::equal(sound[0], sound[0] + BLOCK_SIZE, &bank.left[at]) &&
                        std::equal(sound[1], sound[1] + BLOCK_SIZE, &bank.right[at]))
                << "type " << type << " at " << at;
        }
        EXPECT_GT(peak(bank.left), 0.01f) << "type " << type;
    }
}

TEST(EffectsBankSound, IsTheSameInBuffersOfAnyLength)
{
    Bank whole_blocks(fxt_reverb2);
    for (int i = 0; i < 20; ++i) whole_blocks.play(480);
    EXPECT_EQ(whole_blocks.bank.latency(), 0);

    for (const std::vector<int>& lengths :
         {std::vector{1}, {7}, {31}, {100}, {333, 480}, {5, 64, 0, 512, 1, 32}}) {
        SCOPED_TRACE(lengths[0]);
        Bank bank(fxt_reverb2);
        for (std::size_t i = 0; bank.played < 9600; ++i) bank.play(lengths[i % lengths.size()]);
        const int late = bank.bank.latency();
        EXPECT_EQ(late, BLOCK_SIZE);
        EXPECT_EQ(std::count(bank.left.begin(), bank.left.begin() + late, 0.f), late);
        EXPECT_TRUE(
            std::equal(bank.left.begin() + late, bank.left.begin() + 9600, whole_blocks.left.begin()));
        EXPECT_TRUE(
            std::equal(bank.right.begin() + late, bank.right.begin() + 9600, whole_blocks.right.begin()));

        bank.bank.prepareToPlay(Bank::rate, 512);
        bank.play(480);
        EXPECT_EQ(bank.bank.latency(), late);
    }
}

// The host's playhead jumps to a rest.
TEST(EffectsBankSound, KeepsNothingAfterAReset)
{
    Bank bank(fxt_eq);
    for (int i = 0; i < 48; ++i) bank.play(100); // up to the rest of the input
    ASSERT_GT(std::abs(bank.left.back()), 0.01f);
    bank.bank.reset();
    bank.left.clear();
    bank.play(100);
    EXPECT_EQ(peak(bank.left), 0.f);
}

TEST(EffectsBankSound, PassesWithTheSameLatencyWhileBypassed)
{
    const struct
    {
        int type, length, latency;
    } cases[] = {{fxt_ring_modulator, 480, 0},
                 {fxt_ring_modulator, 100, BLOCK_SIZE},
                 {fxt_conditioner, 480, 128}, // it looks ahead
                 {fxt_conditioner, 100, 128 + BLOCK_SIZE}};
    for (const auto& [type, length, late] : cases) {
        Bank bank(type);
        for (int i = 0; i < 100; ++i) bank.play(length, i < 10); // it fades out
        EXPECT_EQ(bank.bank.latency(), late);
        for (std::size_t i = bank.played - 1000; i < bank.played; ++i)
            ASSERT_EQ(bank.left[i], float(Bank::input(0, i - late)));
    }
}

TEST(EffectsBankSound, KeepsItsTimesAtAnotherRate)
{
    Bank used(fxt_chorus), fresh;
    used.play(480);
    used.left.clear();
    used.played = 0;
    used.bank.prepareToPlay(96000., 512);
    fresh.bank.prepareToPlay(96000., 512);
    fresh.bank.resetFxType(fxt_chorus);
    for (Bank* bank : {&used, &fresh}) bank->play(9600);
    EXPECT_GT(peak(used.left), 0.01f);
    EXPECT_EQ(used.left, fresh.left);
}
