/*
 * Drives an LFO block by block and checks its output against known waves, song positions and lists
 * of steps. A rig holds the LFO with its settings, steps, MSEG and context; a test changes these,
 * calls attack() and lets it run. Here run() takes a number of blocks and returns the last value,
 * with blocks() turning seconds into blocks, while render() returns the values of a stretch of
 * time. The rate given to a rig is in cycles, or steps, per second.
 */
#include "rig.h"

#include <gtest/gtest.h>

#include <algorithm>

using Lfo = LFOStorage;

TEST(Lfo, WavesByPhase)
{
    struct Case
    {
        int shape;
        bool unipolar;
        float start, quarter, half, three_quarters;
    };
    // Unipolar saw and square are the bipolar value v moved to (v + 1) / 2, so 0.5 becomes 0.75.
    // Sine and triangle also begin a quarter of a cycle earlier, so that they rise from 0.
    const Case cases[] = {
        {ls_sine, false, 0.f, 1.f, 0.f, -1.f},     {ls_sine, true, 0.f, 0.5f, 1.f, 0.5f},
        {ls_triangle, false, 0.f, 1.f, 0.f, -1.f}, {ls_triangle, true, 0.f, 0.5f, 1.f, 0.5f},
        {ls_saw, false, 1.f, 0.5f, 0.f, -0.5f},    {ls_saw, true, 1.f, 0.75f, 0.5f, 0.25f},
        {ls_square, false, 1.f, 1.f, -1.f, -1.f},  {ls_square, true, 1.f, 1.f, 0.f, 0.f},
        {ls_envelope, false, 1.f, 1.f, 1.f, 1.f},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << "shape " << c.shape << (c.unipolar ? " unipolar" : ""));
        LfoRig rig(c.shape);
        rig.set(&Lfo::unipolar, c.unipolar);
        rig.lfo.attack();
        const int quarter = rig.blocks(0.25);
        EXPECT_NEAR(rig.run(1), c.start, 0.01f);
        EXPECT_NEAR(rig.run(quarter), c.quarter, 0.01f);
        EXPECT_NEAR(rig.run(quarter), c.half, 0.01f);
        EXPECT_NEAR(rig.run(quarter), c.three_quarters, 0.01f);
        EXPECT_NEAR(rig.run(quarter), c.start, 0.01f);
    }
}

TEST(Lfo, DeformKeepsWavesInRangeAndWholeAtZero)
{
    for (const int shape : {ls_sine, ls_triangle, ls_saw})
        for (int type = 0; type < 3; ++type) {
            // The reference leaves the deform alone. With each type, 0 must match it exactly and
            // other amounts must not; 2.2 leaves a little room above the full swing of 2.
            LfoRig plain(shape);
            plain.lfo.attack();
            const std::vector<float> reference = plain.render(1.);
            for (const float deform : {-1.f, -0.5f, 0.f, 0.5f, 1.f}) {
                LfoRig rig(shape);
                rig.settings.deform.deform_type = type;
                rig.set(&Lfo::deform, deform);
                rig.lfo.attack();
                const std::vector<float> wave = rig.render(1.);
                const auto [low, high] = std::minmax_element(wave.begin(), wave.end());
                EXPECT_LE(*high - *low, 2.2f)
                    << "shape " << shape << " type " << type << " deform " << deform;
                if (deform == 0.f) {
                    EXPECT_EQ(wave, reference);
                }
                else {
                    EXPECT_NE(wave, reference);
                }
            }
        }
}

// A saw falls from 1 to -1 once in a cycle.
static double phase_of_saw(float value)
{
    // So 1 gives phase 0, 0.5 gives 0.25 and -1 gives 1. At the jump phases 0 and 1 meet, where a
    // tiny error would look like a whole cycle.
    return 0.5 - 0.5 * double(value);
}

TEST(Lfo, SyncedLfoStaysWithTheSong)
{
    LfoRig rig(ls_saw, 2.f); // once for each beat
    rig.settings.rate.temposync = true;
    rig.context.temposyncratio = 133.f / 120.f;
    rig.lfo.attack();
    const int blocks = rig.blocks(600.2); // long notes drift most
    // Reckoned from the whole blocks that are run, not from 600.2 s. About 1330.44 beats pass,
    // which keeps the phase far from the jump.
    const double beats = blocks * rig.seconds_per_block() * 133. / 60.;
    EXPECT_NEAR(phase_of_saw(rig.run(blocks)), beats - std::floor(beats), 0.002);
}

TEST(Lfo, FreerunStartsWhereTheSongIs)
{
    for (const bool sync : {false, true})
        for (const double beats : {-0.7, 0., 3.3, 1000.6}) {
            LfoRig rig(ls_saw, 0.5f);
            rig.set(&Lfo::trigmode, 0.f);
            rig.settings.rate.temposync = sync;
            rig.context.temposyncratio = 1.5f; // 180 to the minute
            rig.context.temposyncratio_inv = 1.f / 1.5f;
            rig.context.songpos = beats;
            rig.lfo.attack();
            // With sync, 0.5 cycles per second at 120 means four beats to a cycle; without, 180
            // beats to the minute are three a second. So 3.3 beats give 0.825 or 0.55 of a cycle.
            // Taking off the floor also brings -0.7 synced beats, -0.175 cycles, to 0.825.
            const double cycles = sync ? beats / 4. : beats / 3. * 0.5;
            EXPECT_NEAR(phase_of_saw(rig.run(1)), cycles - std::floor(cycles), 0.002) << beats;
        }
}

TEST(Lfo, StartsAnywhereWhenAsked)
{
    LfoRig rig(ls_saw, 0.01f);
    rig.set(&Lfo::trigmode, 2.f);
    float lowest = 1.f, highest = -1.f;
    for (int attack = 0; attack < 100; ++attack) {
        // At 0.01 cycles per second one block hardly moves the saw, so its value shows where
        // attack() put the phase.
        rig.lfo.attack();
        const float value = rig.run(1);
        lowest = std::min(lowest, value);
        highest = std::max(highest, value);
    }
    EXPECT_LT(lowest, -0.8f);
    EXPECT_GT(highest, 0.8f);
}

TEST(Lfo, StandsStillWhereItsPhaseIs)
{
    for (const float mode : {0.f, 1.f}) {
        LfoRig rig(ls_saw, 3.f);
        rig.set(&Lfo::trigmode, mode);
        rig.settings.rate.deactivated = true;
        rig.context.songpos = 12.345;
        rig.set(&Lfo::start_phase, 0.25f);
        rig.lfo.attack();
        EXPECT_FLOAT_EQ(rig.run(1), 0.5f);
        EXPECT_FLOAT_EQ(rig.run(5000), 0.5f);
    }
}

// Whoever begins to listen hears what has been going on all the time.
TEST(Lfo, GoesOnWhileNobodyListens)
{
    for (const int shape : {ls_sine, ls_saw, ls_step_sequencer})
        for (const double seconds : {0.1, 0.7, 100.003}) {
            const auto play_after = [=](auto pass) {
                LfoRig rig(shape, 7.3f);
                for (int i = 0; i < 16; ++i) rig.steps.steps[i] = float(i) / 16.f;
                for (const auto time : {&Lfo::delay, &Lfo::attack, &Lfo::decay}) rig.set(time, -2.f);
                rig.set(&Lfo::sustain, 0.4f);
                rig.set(&Lfo::start_phase, 0.6f); // shuffles steps
                rig.lfo.attack();
                for (int i = rig.blocks(seconds); i > 0; --i) (rig.lfo.*pass)();
                return rig.render(1.);
            };
            const auto heard = play_after(&LfoModulationSource::process_block),
                       unheard = play_after(&LfoModulationSource::pass_block);
            double difference = 0.;
            // The mean is compared, so that a jump of the saw or of a step that comes one block
            // apart weighs little.
            for (std::size_t i = 0; i < heard.size(); ++i) difference += std::abs(heard[i] - unheard[i]);
            EXPECT_LT(difference / double(heard.size()), 0.0005) << shape << " after " << seconds;
        }
}

TEST(Lfo, EnvelopeStages)
{
    LfoRig rig(ls_envelope);
    for (const auto time : {&Lfo::delay, &Lfo::attack, &Lfo::hold, &Lfo::decay, &Lfo::release})
        rig.set(time, -1.f);
    rig.set(&Lfo::sustain, 0.4f);
    rig.settings.attack.temposync = true;
    rig.context.temposyncratio = 2.f; // its half second takes a quarter
    rig.lfo.attack();
    const float expected[] = {0.f, 0.f,  0.5f, 1.f, 1.f,
                              1.f, 0.7f, 0.4f, 0.4f}; // every quarter, from 0.25 s on
    // These add up to 0.24, 0.49, 0.625, 0.765, 0.995, 1.235, 1.485, 1.755 and 4.755 s. The delay
    // ends at 0.5, the attack at 0.75, the hold at 1.25 and the decay at 1.75, so 0.625 is
    // half-way up and 1.485 about half-way from 1 down to 0.4.
    const double times[] = {0.24, 0.25, 0.135, 0.14, 0.23, 0.24, 0.25, 0.27, 3.};
    for (std::size_t i = 0; i < std::size(times); ++i)
        EXPECT_NEAR(rig.run(rig.blocks(times[i])), expected[i], 0.03f) << i;
    rig.lfo.release();
    EXPECT_NEAR(rig.run(rig.blocks(0.25)), 0.2f, 0.01f);
    EXPECT_EQ(rig.run(rig.blocks(0.3)), 0.f);
    EXPECT_EQ(rig.lfo.envelope_stage(), LfoModulationSource::env_held);
}

// The values of the next steps, in tenths.
static std::vector<int> play_steps(LfoRig& rig, int count)
{
    std::vector<int> played;
    const double step = 1. / std::exp2(double(rig.settings.rate.value.f));
    // Half a step ahead, so that values are read in the middle of steps and not at their borders.
    // The caller must have called attack() before.
    rig.run(rig.blocks(step / 2.));
    for (int i = 0; i < count; ++i) {
        played.push_back(int(std::lround(rig.lfo.get_output() * 10.f)));
        rig.run(rig.blocks(step));
    }
    return played;
}

TEST(StepSequencer, PlaysItsLoop)
{
    struct Case
    {
        int loop_start, loop_end;
        std::vector<int> played;
    };
    // Steps before the loop are played once: 2 to 4 still begins at 0. With the start behind the
    // end, as in 10 and 3, the steps between them repeat, 4 to 9. Limits outside 0 to 15 act like
    // 0 and 15.
    const Case cases[] = {
        {0, 15, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 0, 1}},
        {2, 4, {0, 1, 2, 3, 4, 2, 3, 4, 2}},
        {10, 3, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 4, 5, 6, 7, 8, 9, 4}},
        {5, 5, {0, 1, 2, 3, 4, 5, 5, 5}},
        {-9, 99, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 0, 1}},
    };
    for (const Case& c : cases) {
        LfoRig rig(ls_step_sequencer, 8.f);
        for (int i = 0; i < 16; ++i) rig.steps.steps[i] = float(i) / 10.f;
        rig.steps.loop_start = c.loop_start;
        rig.steps.loop_end = c.loop_end;
        rig.lfo.attack();
        EXPECT_EQ(play_steps(rig, int(c.played.size())), c.played) << c.loop_start << " to " << c.loop_end;
    }
}

TEST(StepSequencer, StartsInItsLoopWhereTheSongIs)
{
    LfoRig rig(ls_step_sequencer, 8.f);
    for (int i = 0; i < 16; ++i) rig.steps.steps[i] = float(i) / 10.f;
    rig.steps.loop_start = 4;
    rig.steps.loop_end = 8;
    rig.set(&Lfo::trigmode, 0.f);
    // The steps are counted from the start of the loop, which is five long: 12 modulo 5 is 2, and
    // 4 + 2 is step 6. The extra 0.01 beats keep the start off the border between two steps.
    rig.context.songpos = 3.01; // a second and a half at 120 to the minute: twelve steps
    rig.lfo.attack();
    EXPECT_EQ(play_steps(rig, 4), (std::vector{6, 7, 8, 4}));
}

TEST(StepSequencer, TriggersEnvelopesWithItsSteps)
{
    LfoRig rig(ls_step_sequencer, 8.f);
    rig.steps.loop_end = 3;
    // The lowest 16 bits trigger both envelopes, the next 16 the filter's and those from 32 on the
    // amplitude's, so step 1 gives "af", step 2 "f" and step 3 "a". A flag may hold for one block
    // only, or letters would repeat.
    rig.steps.trigmask = 1ull << 1 | 1ull << (16 + 2) | 1ull << (32 + 3);
    rig.lfo.attack();
    std::string events;
    for (int i = rig.blocks(1.); i > 0; --i) {
        rig.run(1);
        if (rig.lfo.retriggers_amp_envelope()) events += 'a';
        if (rig.lfo.retriggers_filter_envelope()) events += 'f';
    }
    EXPECT_EQ(events, "affaaffa"); // both, filter, amplitude; twice
}

TEST(StepSequencer, ShuffleStartsTheSameWithEachAttack)
{
    LfoRig rig(ls_step_sequencer, 8.f);
    for (int i = 0; i < 16; ++i) rig.steps.steps[i] = float(i % 2);
    rig.set(&Lfo::start_phase, 0.5f);
    for (int attack = 0; attack < 3; ++attack) {
        rig.lfo.attack();
        const std::vector<float> first = rig.render(0.125); // the first step takes three quarters of its time
        EXPECT_NEAR(double(std::count(first.begin(), first.end(), 0.f)) / double(first.size()), 0.75, 0.01);
        // Together with the render above, three steps have passed, an odd number: a shuffle that
        // merely went on alternating would begin the next attack with the other length.
        rig.render(0.25);
    }
}

TEST(StepSequencer, StandingStillItFollowsItsPhase)
{
    LfoRig rig(ls_step_sequencer);
    for (int i = 0; i < 16; ++i) rig.steps.steps[i] = float(i) / 16.f;
    rig.steps.trigmask = 1ull << 8;
    rig.settings.rate.deactivated = true;
    rig.lfo.attack();
    for (const int step : {0, 3, 8, 15}) {
        rig.set(&Lfo::start_phase, float(step) / 16.f);
        EXPECT_FLOAT_EQ(rig.run(1), float(step) / 16.f);
        // The trigger comes when the phase arrives at step 8, and not again in the next block
        // while it stays there.
        EXPECT_EQ(rig.lfo.retriggers_amp_envelope(), step == 8);
        rig.run(1);
        EXPECT_FALSE(rig.lfo.retriggers_amp_envelope());
    }
}

TEST(Lfo, NoiseDiffersBetweenLfosButNotBetweenDrawings)
{
    for (const int shape : {ls_noise, ls_sample_hold, ls_mseg}) {
        LfoRig rig(shape, 100.f);
        MSEGModel::reset_to_single_segment(rig.mseg);
        rig.mseg.segments[0].type = MSEGModel::seg_brownian;
        rig.mseg.segments[0].cpv = 1.f;
        rig.mseg.segments[0].v0 = 0.f;
        const auto render = [&](bool display) {
            rig.lfo.assign(rig.context, rig.settings, rig.values, rig.steps, rig.mseg, display);
            rig.lfo.attack();
            return rig.render(4.);
        };
        EXPECT_EQ(render(true), render(true));
        // Whatever the delay between them, no two sound alike.
        const std::vector<float> a = render(false), b = render(false);
        // A correlation scaled by the strength of both waves: 1 for the same wave, near 0 for
        // unrelated ones. Without the delay, two copies shifted in time could pass as different.
        const auto likeness = [&](std::size_t delay) {
            double ab = 0., aa = 0., bb = 0.;
            for (std::size_t i = delay; i < a.size(); ++i) {
                ab += a[i - delay] * b[i];
                aa += a[i - delay] * a[i - delay];
                bb += b[i] * b[i];
            }
            return std::fabs(ab) / std::sqrt(aa * bb);
        };
        for (std::size_t delay = 0; delay < 200; delay += 5) EXPECT_LT(likeness(delay), 0.3) << delay;
    }
}

TEST(Lfo, MsegTakesItsReleaseOrFades)
{
    LfoRig rig(ls_mseg, 10.f);
    MSEGModel::create_default_envelope(rig.mseg);
    rig.lfo.attack();
    EXPECT_NEAR(rig.run(rig.blocks(5.)), 0.5f, 1e-4f); // sustains
    rig.lfo.release();
    // After a fiftieth of a second it must be on its way down: neither still at the sustain of 0.5
    // nor already cut off.
    const float fading = rig.run(rig.blocks(0.02));
    EXPECT_TRUE(fading > 0.05f && fading < 0.45f) << fading;
    EXPECT_EQ(rig.run(rig.blocks(0.1)), 0.f);
}
