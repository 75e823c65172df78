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
        for (std::size_t at = 0; at + BLOCK_SIZE < bank.played; at += BLOCK_SIZE) {
            alignas(16) float sound[2][BLOCK_SIZE];
            for (int side = 0; side < 2; ++side)
                for (int i = 0; i < BLOCK_SIZE; ++i) {
                    sound[side][i] = float(Bank::input(side, at + i));
                    instrument.context.audio_in_non_os[side][i] = float(Bank::side_chain(side, at + i));
                }
            instrument.place.process(sound[0], sound[1], sound[0][0] != 0.f || sound[0][1] != 0.f);
            ASSERT_TRUE(std::equal(sound[0], sound[0] + BLOCK_SIZE, &bank.left[at + BLOCK_SIZE]) &&
                        std::equal(sound[1], sound[1] + BLOCK_SIZE, &bank.right[at + BLOCK_SIZE]))
                << "type " << type << " at " << at;
        }
        EXPECT_GT(peak(bank.left), 0.01f) << "type " << type;
    }
}

// Also where only some are whole blocks: hosts cut one where playing begins.
TEST(EffectsBankSound, IsTheSameInBuffersOfAnyLength)
{
    Bank whole_blocks(fxt_reverb2);
    while (whole_blocks.played < 9600) whole_blocks.play(480);
    for (const std::vector<int>& lengths :
         {std::vector{1}, {7}, {31}, {100}, {480, 333}, {64, 5, 0, 512, 1, 32}}) {
        SCOPED_TRACE(lengths[0]);
        Bank bank(fxt_reverb2);
        for (std::size_t i = 0; bank.played < 9600; ++i) bank.play(lengths[i % lengths.size()]);
        EXPECT_EQ(bank.bank.latency(), whole_blocks.bank.latency());
        EXPECT_TRUE(std::equal(whole_blocks.left.begin(), whole_blocks.left.end(), bank.left.begin()));
        EXPECT_TRUE(std::equal(whole_blocks.right.begin(), whole_blocks.right.end(), bank.right.begin()));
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
        int type, latency;
    } cases[] = {{fxt_ring_modulator, BLOCK_SIZE}, {fxt_conditioner, BLOCK_SIZE + 128}}; // it looks ahead
    for (const auto& [type, late] : cases) {
        Bank bank(type);
        for (int i = 0; i < 100; ++i) bank.play(100, i < 10); // it fades out
        EXPECT_EQ(bank.bank.latency(), late);
        for (std::size_t i = bank.played - 1000; i < bank.played; ++i)
            ASSERT_EQ(bank.left[i], float(Bank::input(0, i - late)));
    }
}

// The first buffer tells, whatever was chosen while nothing played.
TEST(EffectsBankSound, CallsTheHostForALatencyThatItDoesNotKnow)
{
    for (const int next : {fxt_conditioner, fxt_eq}) {
        Bank bank(fxt_conditioner);
        bank.bank.knownLatency = bank.bank.latency(); // it has asked
        bank.bank.resetFxType(next);
        bank.play(64);
        EXPECT_EQ(bank.bank.takeNews().any(), next == fxt_eq);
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
