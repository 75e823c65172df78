/*
 * Runs envelopes for given times and compares their level with values worked out by hand. A rig is
 * built from attack and decay in seconds, the level of sustain, and release in seconds; attack()
 * starts the envelope, and run() goes on by so many seconds and returns the level reached, so the
 * times in a test add up. Mode 0 is the digital envelope, mode 1 the analog one.
 */
#include "rig.h"

#include <gtest/gtest.h>

using Adsr = ADSRStorage;

TEST(Envelope, DigitalStagesTakeTheirTimeAndShape)
{
    // Half-way through, the attack stands at the square root of 0.5, at 0.5 or at its square for
    // shapes 0, 1 and 2; the falling stages stand at its first, second or third power: 0.5, 0.25,
    // 0.125.
    struct Case
    {
        int shape;
        float half_attack, half_decay, half_release; // half-way in time, from 0 to 1 and back to 0
    };
    for (const float rate : {44100.f, 48000.f, 192000.f})
        for (const Case& c :
             {Case{0, 0.707f, 0.5f, 0.5f}, Case{1, 0.5f, 0.25f, 0.25f}, Case{2, 0.25f, 0.125f, 0.125f}})
        {
            SCOPED_TRACE(testing::Message() << "shape " << c.shape << " at " << rate);
            EnvelopeRig rig(0.5f, 1.f, 0.f, 2.f);
            rig.context.set_samplerate(rate);
            for (const auto shape : {&Adsr::attack_shape, &Adsr::decay_shape, &Adsr::release_shape})
                rig.set(shape, float(c.shape));
            rig.envelope.attack();
            EXPECT_NEAR(rig.run(0.25), c.half_attack, 0.01f);
            EXPECT_NEAR(rig.run(0.25), 1.f, 0.01f);
            EXPECT_NEAR(rig.run(0.5), c.half_decay, 0.01f);
            EXPECT_LT(rig.run(0.505), 1e-6f);

            rig.envelope.attack();
            rig.run(0.5);
            rig.set(&Adsr::sustain, 1.f);
            rig.envelope.release();
            EXPECT_NEAR(rig.run(1.), c.half_release, 0.01f);
            EXPECT_FALSE(rig.envelope.has_ended());
            EXPECT_EQ(rig.run(1.01), 0.f);
            EXPECT_TRUE(rig.envelope.has_ended());
        }
}

TEST(Envelope, FollowsItsSustainAtTheDecayRate)
{
    EnvelopeRig rig(0.01f, 1.f, 0.5f, 1.f);
    rig.envelope.attack();
    EXPECT_FLOAT_EQ(rig.run(1.), 0.5f);
    // A decay of 1 s means one unit per second, upwards too: 0.2 s after the change 0.5 has become
    // 0.7, and the other 0.2 fit into the next 0.3 s.
    rig.set(&Adsr::sustain, 0.9f);
    EXPECT_NEAR(rig.run(0.2), 0.7f, 0.01f);
    EXPECT_FLOAT_EQ(rig.run(0.3), 0.9f);
    rig.envelope.release();
    EXPECT_NEAR(rig.run(0.5), 0.45f, 0.01f);
}

TEST(Envelope, AnalogChargesDischargesAndDiesAway)
{
    // Each stage goes towards its goal with a time constant of a quarter of its time.
    EnvelopeRig rig(0.4f, 0.4f, 0.6f, 0.4f);
    rig.set(&Adsr::mode, 1.f);
    rig.envelope.attack();
    // The time constant is 0.1 s and the attack aims at 1.5, so it is at 0.59 after 0.05 s and
    // reaches 1 after 0.11 s, where the decay takes over.
    EXPECT_NEAR(rig.run(0.05), 1.5f * (1.f - std::exp(-0.5f)), 0.01f);
    EXPECT_NEAR(rig.run(0.06), 1.f, 0.01f); // full after ln 3 of them
    EXPECT_NEAR(rig.run(0.1), 0.36f + 0.64f * std::exp(-1.f), 0.02f);
    EXPECT_NEAR(rig.run(2.), 0.36f, 1e-4f); // the square of the level
    rig.envelope.release();
    EXPECT_NEAR(rig.run(0.1), 0.36f * std::exp(-1.f), 0.005f);
    EXPECT_FALSE(rig.envelope.has_ended());
    // The curve alone would only come near 0, so an exact 0 shows that the envelope cuts off its
    // tail.
    EXPECT_EQ(rig.run(1.5), 0.f);
    EXPECT_TRUE(rig.envelope.has_ended());
}

TEST(Envelope, TempoMovesSyncedStagesInBothModes)
{
    for (const float mode : {0.f, 1.f}) {
        const auto level = [mode](bool sync, float tempo, double seconds) {
            EnvelopeRig rig(1.f, 1.f, 0.5f, 1.f);
            rig.set(&Adsr::mode, mode);
            rig.settings.attack.temposync = sync;
            // At 240 the ratio is 2 and a synced attack of 1 s takes half a second, so 0.1 s then
            // equals 0.2 s at 120.
            rig.context.temposyncratio = tempo / 120.f;
            rig.envelope.attack();
            return rig.run(seconds);
        };
        EXPECT_FLOAT_EQ(level(true, 120.f, 0.1), level(false, 120.f, 0.1));
        EXPECT_NEAR(level(true, 240.f, 0.1), level(false, 120.f, 0.2), 0.002f);
        EXPECT_NEAR(level(true, 60.f, 0.2), level(false, 120.f, 0.1), 0.002f);
        EXPECT_FLOAT_EQ(level(false, 240.f, 0.1), level(false, 120.f, 0.1));
    }
}

TEST(Envelope, ShortestAttackStartsFullAndFastReleaseIsShort)
{
    for (const float mode : {0.f, 1.f}) {
        // The release is set to 32 s, so silence after 0.013 s can come only from fast_release().
        EnvelopeRig rig(1.f / 256.f, 4.f, 1.f, 32.f);
        rig.set(&Adsr::mode, mode);
        rig.envelope.attack();
        EXPECT_EQ(rig.envelope.get_output(), 1.f);
        rig.run(0.5);
        EXPECT_TRUE(rig.envelope.is_gated());
        rig.envelope.fast_release();
        EXPECT_FALSE(rig.envelope.is_gated());
        EXPECT_EQ(rig.run(0.013), 0.f);
        EXPECT_TRUE(rig.envelope.has_ended());
    }
}

// Also where the key goes up with the step that strikes it anew.
TEST(Envelope, EndsInSilence)
{
    for (const float mode : {0.f, 1.f}) {
        EnvelopeRig rig(0.03f, 0.1f, 1.f, 0.004f);
        rig.set(&Adsr::mode, mode);
        rig.envelope.attack();
        rig.run(0.5);
        rig.envelope.attack();
        // No block runs between the new attack and this release. The loop below stops only when
        // the envelope has ended, so one that goes on forever would hang the test.
        rig.envelope.release();
        while (!rig.envelope.has_ended()) rig.envelope.process_block();
        EXPECT_EQ(rig.envelope.get_output(), 0.f) << mode;
    }
}

TEST(Envelope, HeldNoteGoesOnWhenTheModeIsSwitched)
{
    EnvelopeRig rig(0.01f, 0.5f, 0.5f, 1.f);
    rig.envelope.attack();
    float last = rig.run(1.);
    for (const float mode : {1.f, 0.f, 1.f}) {
        rig.set(&Adsr::mode, mode);
        // A millisecond after the switch the level must still be close to where it was; in the
        // next 2 s it settles at the sustain of the new mode, 0.5 or its square, 0.25.
        EXPECT_NEAR(rig.run(0.001), last, 0.005f);
        last = rig.run(2.);
        EXPECT_NEAR(last, mode == 0.f ? 0.5f : 0.25f, 0.001f);
    }
    rig.envelope.release();
    last = rig.run(0.1);
    for (const float mode : {0.f, 1.f, 0.f}) {
        rig.set(&Adsr::mode, mode);
        const float next = rig.run(0.001);
        EXPECT_TRUE(next < last && next > 0.98f * last) << last << " to " << next;
        last = rig.run(0.05);
    }
}

// Modulation drives times and levels anywhere.
TEST(Envelope, StaysInRangeUnderAnyModulation)
{
    for (const float mode : {0.f, 1.f})
        for (const float time : {-40.f, -8.f, 5.f, 18.f, 60.f})
            for (const float sustain : {-3.f, 0.f, 0.5f, 4.f})
                for (int shape = 0; shape < 3; ++shape) {
                    EnvelopeRig rig(0.01f, 0.01f, sustain, 0.01f);
                    rig.set(&Adsr::mode, mode);
                    for (const auto stage : {&Adsr::attack, &Adsr::decay, &Adsr::release})
                        rig.set(stage, time);
                    for (const auto s : {&Adsr::attack_shape, &Adsr::decay_shape, &Adsr::release_shape})
                        rig.set(s, float(shape));
                    rig.envelope.attack();
                    for (int i = 0; i < 200; ++i) {
                        // The shape changes in mid-course, and the release then runs under the
                        // same extremes. The level is checked after each block; 1.5 is where the
                        // analog attack aims.
                        if (i == 50) rig.set(&Adsr::decay_shape, float((shape + 1) % 3));
                        if (i == 100) rig.envelope.release();
                        rig.envelope.process_block();
                        const float level = rig.envelope.get_output();
                        ASSERT_TRUE(level >= 0.f && level <= 1.5f) << level;
                    }
                }
}
