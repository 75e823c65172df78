/*
 * Tests the whole filter stage, two filters and a waveshaper with feedback between input and
 * output gains, on groups of four lanes. The helpers build a group with one voice, give its units
 * coefficients and render one block into a fresh Output. Rendering also changes the group, so
 * calling it again continues the same sound. The tests check the connections, ramps, independence
 * of groups, mono and stereo, and invalid input; the last one checks the waveshapers alone.
 */
#include "filter_under_test.h"

#include "common/base/random.h"
#include "common/parameters/filter_types.h"
#include "common/patch/records.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>

namespace
{
struct Output
{
    // Rendering adds to these buffers, so they have to start at zero.
    alignas(16) float left[BLOCK_SIZE_OVERSAMPLED] = {}, right[BLOCK_SIZE_OVERSAMPLED] = {};
};

Output render(QuadFilterState* groups, int count, const FilterStage& stage)
{
    Output out;
    render_filter_groups(groups, count, stage, out.left, out.right);
    return out;
}

// One voice in the first lane; the others are idle.
QuadFilterState one_voice()
{
    // Starting from zero leaves the deltas at 0, so gains and mixes stand still unless a test sets
    // one.
    QuadFilterState s = {};
    s.gain = 0.5f;
    s.mix_a = 0.25f;
    s.mix_b = 0.5f;
    s.out_gain_l = 1.f;
    s.out_gain_r = 0.5f;
    // Both pairs of output gains have the right at half the left. The first test relies on that
    // when it expects right to be 0.5 times left in every configuration.
    s.out2_gain_l = 0.25f;
    s.out2_gain_r = 0.125f;
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        s.input_l[i] = 0.4f;
        s.input_r[i] = 0.2f;
    }
    for (QuadFilterUnitState& unit : s.unit) unit.active[0] = -1;
    return s;
}

// Gives each unit of the group the same coefficients and leaves the deltas alone, so the filter
// stands still. The type must match the one in the FilterStage, since coefficients mean something
// only to the filter they were made for.
void use_filter(QuadFilterState& s, int type, int subtype, float cutoff, float resonance)
{
    static const TuningState tuning;
    FilterCoefficientMaker maker;
    maker.make_coefficients(cutoff, resonance, type, subtype, tuning, false);
    for (QuadFilterUnitState& unit : s.unit) std::copy_n(maker.coeff, 8, unit.coeff);
}
}

// Steady inputs of 0.4 and 0.2 make each way of connecting the units a sum on paper. A high-pass takes its
// steady input away, a hard clipper with much drive turns it into 1, and a feedback that is far too loud
// adds 1.
TEST(FilterStage, ConnectsTheUnitsInEightWays)
{
    // Each row holds the last left sample of a block for one configuration, and the row number is
    // the configuration. The columns are the stage with nothing in it, with a high-pass as the
    // first or the second filter, with the clipper, and with feedback alone. The ninth row expects
    // number 8 to behave like 7.
    const struct
    {
        const char* name;
        float nothing, highpass_a, highpass_b, clipper, feedback;
    } cases[] = {{"Serial 1", 0.25f, 0.2f, 0.1f, 0.325f, 0.25f},
                 {"Serial 2", 0.25f, 0.2f, 0.1f, 0.325f, 0.75f},
                 {"Serial 3", 0.2f, 0.15f, 0.2f, 0.275f, 0.7f},
                 {"Dual 1", 0.1f, 0.05f, 0.05f, 0.5f, 0.475f},
                 {"Dual 2", 0.1f, 0.05f, 0.05f, 0.175f, 0.475f},
                 {"Stereo", 0.0625f, 0.0125f, 0.05f, 0.1875f, 0.25f},
                 {"Ring", 0.0375f, 0.0075f, 0.01f, 0.5f, 0.8125f},
                 {"Wide", 0.225f, 0.16875f, 0.1125f, 0.325f, 0.85f},
                 {"past the last one", 0.225f, 0.16875f, 0.1125f, 0.325f, 0.85f}};
    int configuration = 0;
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.name);
        // Lets a stage run for 50 blocks, 3200 samples, until the high-pass has forgotten the jump
        // at the start, and returns the last left sample of one more block. A type or waveshaper
        // of 0 leaves that place empty.
        const auto settled = [&](int type_a, int waveshaper, int type_b) {
            QuadFilterState s = one_voice();
            s.drive = 100.f;
            use_filter(s, filter_hp_12, 0, 24.f, 0.f);
            const FilterStage stage = {configuration, type_a, 0, type_b, 0, waveshaper};
            for (int block = 0; block < 50; ++block) render(&s, 1, stage);
            const Output out = render(&s, 1, stage);
            EXPECT_NEAR(out.right[63], 0.5f * out.left[63], 1e-6f);
            return out.left[63];
        };
        EXPECT_NEAR(settled(0, 0, 0), expected.nothing, 1e-5f);
        EXPECT_NEAR(settled(filter_hp_12, 0, 0), expected.highpass_a, 1e-5f);
        EXPECT_NEAR(settled(0, 0, filter_hp_12), expected.highpass_b, 1e-5f);
        // Waveshaper 2 clips hard: 0.4 times the drive of 100 is 40, which comes out as 1.
        EXPECT_NEAR(settled(0, 2, 0), expected.clipper, 1e-5f);

        QuadFilterState s = one_voice();
        s.feedback = 100.f;
        EXPECT_NEAR(render(&s, 1, {configuration, 0, 0, 0, 0, 0}).left[63], expected.feedback, 1e-5f);
        ++configuration;
    }
}

TEST(FilterStage, RampsReachTheirTargetsWithTheBlock)
{
    QuadFilterState s = one_voice();
    s.mix_b = 0.f;
    s.gain = 0.f;
    // 64 steps of 1/64 take the gain from 0 to 1. The step is added before the sample is scaled,
    // so the first sample already has 1/64 and the last one the full gain.
    s.gain_delta = 1.f / 64.f;
    const Output out = render(&s, 1, {0, 0, 0, 0, 0, 0});
    EXPECT_FLOAT_EQ(out.left[0], 0.4f / 64.f);
    EXPECT_FLOAT_EQ(out.left[63], 0.4f);
}

// However many groups go through together, each sounds as it does alone.
TEST(FilterStage, GroupsDontHearEachOther)
{
    for (const int type : {int(filter_lp_24), int(filter_lp_vintage_ladder), int(filter_lp_diode_ladder)}) {
        const FilterStage stage = {1, type, 2, type, 0, 1};
        // 19 is no multiple of 2, 4 or 8, so working through groups in such batches leaves a
        // remainder to test as well.
        constexpr int count = 19;
        const auto together = std::make_unique<QuadFilterState[]>(count);
        const auto alone = std::make_unique<QuadFilterState[]>(count);
        MinimalStandard random;
        for (int g = 0; g < count; ++g) {
            QuadFilterState& s = together[g] = one_voice();
            // Cutoff and noise differ from group to group, so groups that got mixed up would
            // change the sum.
            use_filter(s, type, 2, float(g), 0.7f);
            s.drive = 2.f;
            s.feedback = 0.5f;
            for (f4& x : s.input_l) x = random.next_pm1();
            alone[g] = s;
        }
        Output sum;
        for (int block = 0; block < 3; ++block) {
            const Output all = render(together.get(), count, stage);
            // The sum starts over with each block, while the groups keep their state. An error in
            // what they carry along shows in the later blocks.
            sum = {};
            for (int g = 0; g < count; ++g) render_filter_groups(&alone[g], 1, stage, sum.left, sum.right);
            for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i)
                ASSERT_NEAR(all.left[i], sum.left[i], 1e-5f) << type;
        }
    }
}

// While both sides are the same, one of them is computed. Beside a group that is stereo, both are.
TEST(FilterStage, MonoSoundsInWideBecomeStereoAnyTime)
{
    const FilterStage stage = {fc_wide, filter_lp_24, 0, filter_lp_24, 0, 1};
    QuadFilterState alone = one_voice();
    use_filter(alone, filter_lp_24, 0, 12.f, 0.7f);
    alone.drive = 2.f;
    alone.feedback = 0.5f;
    // The copy is taken once the voice is set up, so both start from the same state. The
    // neighbour's inputs of 0.4 and 0.2 differ, which makes it stereo, and its gain of 0 keeps it
    // out of the sum.
    QuadFilterState beside_another[] = {alone, one_voice()};
    beside_another[1].gain = 0.f;

    MinimalStandard random;
    // The step from the second block to the third matters most: the right side needs its filter
    // state and feedback at once, as if it had been computed all along.
    for (const bool mono : {true, true, false, false}) {
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
            alone.input_l[i] = beside_another[0].input_l[i] = random.next_pm1();
            alone.input_r[i] = beside_another[0].input_r[i] = mono ? alone.input_l[i] : f4(random.next_pm1());
        }
        const Output out = render(&alone, 1, stage), expected = render(beside_another, 2, stage);
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
            ASSERT_NEAR(out.left[i], expected.left[i], 1e-6f);
            ASSERT_NEAR(out.right[i], expected.right[i], 1e-6f);
        }
    }
}

TEST(FilterStage, ABrokenVoiceDoesNotSilenceTheOthers)
{
    constexpr float invalid = std::numeric_limits<float>::quiet_NaN();
    for (int configuration = 0; configuration < 8; ++configuration) {
        QuadFilterState s = one_voice();
        use_filter(s, filter_lp_12, 0, 0.f, 0.5f);
        s.drive = 1.f;
        s.feedback = 0.5f;
        s.unit[0].active[1] = -1; // and an idle lane may hold anything
        // Lane 0 stays valid, lane 1 is active in the first unit but gets NaN, and the others are
        // idle. The sum of the lanes must stay finite all the same.
        s.input_l[20] = f4(0.4f, invalid, invalid, invalid);
        s.input_r[20] = f4(0.2f, invalid, invalid, invalid);
        const FilterStage stage = {configuration, filter_lp_12, 0, filter_lp_12, 0, 1};
        for (const float sample : render(&s, 1, stage).left) EXPECT_TRUE(std::isfinite(sample));

        s.input_l[20] = s.input_l[19];
        s.input_r[20] = s.input_r[19];
        // With valid input again, the voice must still sound, and no NaN may be left in the broken
        // lane's feedback or filter register, where it would go round for good.
        const Output next = render(&s, 1, stage);
        EXPECT_NE(next.left[63], 0.f) << configuration;
        EXPECT_TRUE(std::isfinite(lane_of(s.feedback_line_l, 1))) << configuration;
        EXPECT_TRUE(std::isfinite(lane_of(s.unit[0].reg[1], 1))) << configuration;
    }
}

TEST(Waveshaper, ShapesByTable)
{
    const struct
    {
        int type;
        float input, drive, expected;
    } cases[] = {
        {1, 0.01f, 1.f, 0.01f},      {1, 1.f, 3.f, 1.f},         {1, -5.f, 100.f, -1.f},
        {2, 0.75f, 2.f, 1.f},        {2, -0.25f, 2.f, -0.5f},    {3, 0.f, 1.f, 0.f},
        {3, 20.f, 1.f, 0.51229f},    {4, 0.5f, 2.f, 1.f},        {4, -0.5f, 1.f, -0.70711f},
        {5, 0.01f, 1.f, 1.f / 32.f}, {5, 0.f, 1.f, -1.f / 32.f}, {5, 0.3f, 4.f, 0.375f},
    };
    // The input is multiplied by the drive before it is shaped. For type 2, 0.75 x 2 is 1.5 and is
    // clipped to 1, while -0.25 x 2 passes as -0.5. For type 4, which follows a sine, -0.5 gives
    // -sin(pi / 4).
    for (const auto& c : cases) {
        const f4 out = get_waveshaper_function(c.type)(c.input, c.drive);
        EXPECT_NEAR(out.first(), c.expected, 1e-4f) << c.type << ": " << c.input << " x " << c.drive;
        EXPECT_EQ(lane_of(out, 3), out.first());
    }
    // Types outside 1 to 5 have no function, so a caller has to check for null.
    for (const int type : {-1, 0, 6}) EXPECT_EQ(get_waveshaper_function(type), nullptr);
}
