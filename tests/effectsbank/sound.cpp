/*
 * Plays a known input through the bank and compares what comes out with the effect played
 * directly, with the input itself or with a second bank. Bank::input and Bank::side_chain give the
 * value for a side and a sample number, so the expected sound can be worked out again for any
 * place. Bank::play adds to left and right and moves played on; a test that clears left or sets
 * played to 0 starts its listening or its input anew. The output lags by the latency, one block or
 * more, so comparisons with the input are shifted by it.
 */
#include "bank.h"

#include <gtest/gtest.h>

#include <functional>

TEST(EffectsBankSound, IsThatOfTheInstrument)
{
    // Both ways have to treat denormals alike, as the samples are compared exactly.
    const FlushDenormals flush;
    for (int type = fxt_delay; type < n_fx_types; ++type) {
        Bank bank(type);
        EffectPlayer instrument(type);
        // Effects may draw random numbers from a shared source. The bank therefore plays to its
        // end first, and the instrument then starts from the same seed; taking turns would share
        // out one sequence between them.
        seed_everything();
        for (int block = 0; block < 600; ++block) bank.play(BLOCK_SIZE);
        seed_everything();
        // The sound of a block is found one block later, so the last one has nothing to be
        // compared with: 600 blocks give 599 comparisons.
        for (std::size_t at = 0; at + BLOCK_SIZE < bank.played; at += BLOCK_SIZE) {
            alignas(16) float sound[2][BLOCK_SIZE];
            for (int side = 0; side < 2; ++side)
                for (int i = 0; i < BLOCK_SIZE; ++i) {
                    sound[side][i] = float(Bank::input(side, at + i));
                    instrument.context.audio_in_non_os[side][i] = float(Bank::side_chain(side, at + i));
                }
            // Two samples are looked at, since a single one may be zero in the middle of a sound.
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
    // The lengths of a list repeat until 9600 samples are reached, also with an empty buffer among
    // them. Length 7 ends at 9604, and only the first 9600 are compared.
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

// What the user turns comes in steps. Those of automation are meant, and what begins has its own values.
TEST(EffectsBankSound, GlidesToWhatIsTurned)
{
    constexpr int gain = 11;
    constexpr float low = 0.25f;
    // The host's echo of a value that the user has set mustn't turn the glide into a step.
    const auto turn_down = [](Bank& bank) {
        bank.bank.moveParameter(gain, low);
        bank.bank.automate(gain, low); // hosts repeat it
    };
    const struct
    {
        const char* how;
        bool glides;
        std::function<void(Bank&)> change;
    } cases[] = {
        {"by the mouse", true, turn_down},
        {"while the host repeats what was before", true,
         [&](Bank& bank) {
             // While the user holds the knob, an older value from the host must neither win nor
             // end the glide.
             bank.bank.setUserEditingParameter(gain, true);
             turn_down(bank);
             bank.play(32);
             bank.bank.automate(gain, low + 0.01f);
             bank.play(32);
             bank.bank.automate(gain, low);
         }},
        {"by automation", false, [&](Bank& bank) { bank.bank.automate(gain, low); }},
        {"in a pause", false,
         [&](Bank& bank) {
             bank.bank.reset();
             turn_down(bank);
         }},
        {"by a project, to where it was turned before", false,
         [&](Bank& bank) {
             // Loads the state from before the turn and then the one after it. Each time the
             // effect has to begin at the project's value and not glide there from the last one.
             const auto before = bank.state();
             turn_down(bank);
             bank.play(2400);
             for (const auto& project : {before, bank.state()}) {
                 bank.load(project);
                 bank.play(960); // the effect before fades out
             }
         }},
    };
    for (const auto& [how, glides, change] : cases) {
        SCOPED_TRACE(how);
        Bank bank(fxt_graphic_eq);
        bank.play(960);
        change(bank);
        bank.played = 0; // with input
        const auto level_after = [&](int samples) {
            bank.play(samples);
            return peak({bank.left.end() - 240, bank.left.end()});
        };
        // The two levels are those of samples 480 to 720 and 2160 to 2400. A glide is still more
        // than twice as loud at first as in the end; a step has arrived by then.
        const float soon = level_after(720), end = level_after(1680);
        if (glides)
            EXPECT_GT(soon, 2.f * end);
        else
            EXPECT_LT(soon, 1.5f * end);
    }
}

// The host's playhead jumps to a rest.
TEST(EffectsBankSound, KeepsNothingAfterAReset)
{
    Bank bank(fxt_eq);
    for (int i = 0; i < 48; ++i) bank.play(100); // up to the rest of the input
    // Without something still sounding, silence after the reset would prove nothing.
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
        // The effect is on for the first 1000 samples and bypassed for the other 9000, of which
        // the last 1000 must be the bare input, late by the full latency.
        for (int i = 0; i < 100; ++i) bank.play(100, i < 10); // it fades out
        EXPECT_EQ(bank.bank.latency(), late);
        for (std::size_t i = bank.played - 1000; i < bank.played; ++i)
            ASSERT_EQ(bank.left[i], float(Bank::input(0, i - late)));
    }
}

// The first buffer tells, whatever was chosen while nothing played.
TEST(EffectsBankSound, CallsTheHostForALatencyThatItDoesNotKnow)
{
    // The same type keeps the latency that the host knows, so there is no news. The other type has
    // a different one, and there must be.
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
    // One bank has already played at the first rate, the other gets its effect only at the new
    // one. Equal output shows that no time or memory of the earlier rate is left.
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
