/*
 * Checks sources that need no rig: controllers that glide to a target, sources that pick a value
 * per note, and the list of sources at voice level. A controller is assigned its rate tables and a
 * smoothing mode, gets a target and then approaches it with each process_block, while the note
 * sources change when attack is called.
 */
#include "common/dsp/rate_tables.h"
#include "engine/modulation/controller_source.h"
#include "engine/modulation/random_source.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>

using Controller = ControllerModulationSource;

TEST(ControllerSource, ArrivesSmoothlyAtEveryRate)
{
    struct Case
    {
        int mode;
        // Counts hold for 44.1 kHz. The linear glide is also checked at the other rates, where its
        // blocks grow with the rate and round up: 50 * 8000 / 44100 = 9.07 gives 10, and 88.2 kHz
        // gives 100.
        int blocks; // from 0 to within 0.001 of 1, at 44.1 kHz
    };
    RateTables rates;
    for (const float rate : {8000.f, 44100.f, 88200.f})
        for (const Case& c : {Case{Controller::legacy, 1097}, Case{Controller::slow_exponential, 432},
                              Case{Controller::fast_exponential, 103}, Case{Controller::fast_linear, 50},
                              Case{Controller::direct, 1}})
        {
            SCOPED_TRACE(testing::Message() << "mode " << c.mode << " at " << rate);
            rates.set_rate(rate);
            Controller source;
            source.assign(rates, c.mode);
            source.set_target(1.f);
            int blocks = 0;
            // The limit on blocks ends the loop if a source stalls short of its target.
            for (float last = 0.f; source.get_output() < 0.999f && blocks < 10000; ++blocks) {
                source.process_block();
                // The output may neither turn back nor overshoot the target.
                ASSERT_TRUE(source.get_output() >= last && source.get_output() <= 1.f);
                last = source.get_output();
            }
            if (rate == 44100.f) {
                EXPECT_EQ(blocks, c.blocks);
            }
            else if (c.mode == Controller::fast_linear) {
                EXPECT_EQ(blocks, int(std::ceil(c.blocks * rate / 44100.f)));
            }
        }
}

TEST(ControllerSource, NewTargetStartsFromHere)
{
    const RateTables rates;
    Controller source;
    source.assign(rates, Controller::fast_linear);
    source.set_target(1.f);
    for (int i = 0; i < 25; ++i) source.process_block();
    source.set_target(0.f);
    for (int i = 0; i < 25; ++i) source.process_block();
    // The first 25 of 50 blocks reach 0.5. The new glide spreads the way from 0.5 to 0 over 50
    // blocks again, so 25 more lead to 0.25; keeping the old slope would already have reached 0.
    EXPECT_NEAR(source.get_output(), 0.25f, 1e-4f);

    // A glide of a parameter ends exactly there, in every mode.
    for (int mode = Controller::legacy; mode <= Controller::direct; ++mode) {
        // Relies on the modes being consecutive numbers from legacy to direct.
        source.set_smoothing_mode(mode);
        source.set_at_once(0.2f);
        source.set_target(0.7f);
        int steps = 1;
        while (source.step_toward_target(0.001f) && steps < 5000) ++steps;
        // Compared exactly: when step_toward_target returns false, the output must be the target
        // itself and not a value close to it.
        EXPECT_EQ(source.get_output(), 0.7f) << mode;
    }
}

TEST(ControllerSource, BipolarMacro)
{
    const RateTables rates;
    Controller macro;
    macro.assign(rates, Controller::direct);
    macro.set_bipolar(true);
    // A unipolar 0.25 becomes 2 * 0.25 - 1 = -0.5 in the bipolar range. The direct mode arrives
    // within the one block.
    macro.set_target01(0.25f);
    macro.process_block();
    EXPECT_FLOAT_EQ(macro.get_output(), -0.5f);
    EXPECT_FLOAT_EQ(macro.get_target_unipolar(), 0.25f);
    macro.reset();
    EXPECT_FALSE(macro.is_bipolar());
    EXPECT_EQ(macro.get_output(), 0.f);
}

TEST(NoteSources, NewValueWithEachNote)
{
    AlternateModulationSource alternate(-1.f);
    // The first note gives the value passed to the constructor, and each later one flips its sign.
    for (const float expected : {-1.f, 1.f, -1.f}) {
        alternate.attack();
        EXPECT_EQ(alternate.get_output(), expected);
    }
    for (const float low : {-1.f, 0.f}) {
        RandomModulationSource random(low);
        // Each starts at the opposite end of the range, so the first draws already move them. With
        // an even spread, a thousand notes would practically never miss the outer 0.05 at either
        // end.
        float least = 1.f, most = low;
        for (int i = 0; i < 1000; ++i) {
            random.attack();
            least = std::min(least, random.get_output());
            most = std::max(most, random.get_output());
        }
        EXPECT_TRUE(least >= low && least < low + 0.05f && most > 0.95f && most <= 1.f)
            << least << ' ' << most;
    }
}

TEST(ModulationSources, VoiceLevelOnes)
{
    // Names are joined in the order of the source numbers, so a new, renamed or reordered source
    // at voice level changes the text.
    std::string voice_level;
    for (int source = 0; source < n_modsources; ++source)
        if (!is_scene_level_source(source))
            voice_level += modulation_source_info(source).short_name + std::string(",");
    EXPECT_EQ(voice_level,
              "Velocity,Keytrack,Poly AT,Amp EG,Filter EG,LFO 1,LFO 2,LFO 3,LFO 4,LFO 5,LFO 6,MPE Timbre,"
              "Rel Velocity,Random,Random Uni,Alternate,Alternate Uni,");
}
