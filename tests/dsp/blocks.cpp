/*
 * Checks the small signal tools that work on short stretches of audio: clipping and sample
 * formats, ramps, the fade that hides a switch of waves, noise, sine shapes and the spread of
 * unison voices. The tests use inputs whose results can be worked out by hand, or measure slope,
 * power or range over a long run. Some block functions take their length in groups of four samples
 * and others in single samples, so the count has to be checked when a call is copied. The noise
 * tests start from fixed seeds.
 */
#include "common/dsp/block_ops.h"
#include "common/dsp/block_size.h"
#include "common/dsp/noise.h"
#include "common/dsp/ramp.h"
#include "common/dsp/sine_shapes.h"
#include "common/dsp/step_fade.h"
#include "common/dsp/unison.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{
TEST(BlockOps, ClippingAndPeaks)
{
    // Lengths here count groups of four, so these eight samples are passed as 2. The soft results
    // fit x - 4/27 x^3 with x held to +-1.5: 0.5 gives 0.5 - 0.01852 = 0.48148, and 1.5 gives 1.5
    // - 0.5 = 1, where the curve arrives flat.
    const float in[8] = {0.5f, -0.5f, 1.5f, -1.5f, 20.f, -20.f, 0.f, 1.f};
    const float soft[8] = {0.48148f, -0.48148f, 1.f, -1.f, 1.f, -1.f, 0.f, 0.85185f};
    const float hard[8] = {0.5f, -0.5f, 1.f, -1.f, 1.f, -1.f, 0.f, 1.f};
    const float hard8[8] = {0.5f, -0.5f, 1.5f, -1.5f, 8.f, -8.f, 0.f, 1.f};
    const std::pair<void (*)(float*, int), const float*> cases[] = {
        {softclip_block, soft}, {hardclip_block, hard}, {hardclip_block8, hard8}};
    for (const auto& [clip, expected] : cases) {
        float block[8];
        // The clippers overwrite their block, so each one gets a fresh copy of the input.
        copy_block(in, block, 2);
        clip(block, 2);
        for (int i = 0; i < 8; ++i) EXPECT_NEAR(block[i], expected[i], 1e-5f);
    }
    // The largest magnitude is negative and visits all eight places, so a search that skips a lane
    // or forgets the sign fails.
    for (int place = 0; place < 8; ++place) {
        float block[8] = {2.f, -1.f, 2.f, 0.f, 1.f, 1.f, -2.f, 2.f};
        block[place] = -3.f;
        EXPECT_EQ(get_absmax_block(block, 2), 3.f);
    }
    // With no groups to look at the peak is 0, although the buffer holds loud samples.
    EXPECT_EQ(get_absmax_block(in, 0), 0.f);
}

TEST(BlockOps, SamplesOf16Bits)
{
    // Full scale is 16384, half of what 16 bits can hold. -0.00009 * 16384 = -1.47 has to become
    // -1, which rounding down would miss, and +-7 has to stop at the ends instead of wrapping
    // around.
    const float in[7] = {1.f, -1.f, 0.99999f, -0.00009f, 0.5f, 7.f, -7.f};
    const int expected[7] = {16383, -16384, 16383, -1, 8192, 16383, -16384};
    std::int16_t samples[7];
    float_to_int16_block(in, samples, 7);
    for (int i = 0; i < 7; ++i) EXPECT_EQ(samples[i], expected[i]) << in[i];

    // The way back divides by 16384 without clipping: -32768 gives exactly -2, and 32767 gives
    // 1.99994, hence the tolerance.
    const std::int16_t loud[3] = {32767, -32768, -3};
    float back[3];
    int16_to_float_block(loud, back, 3);
    EXPECT_NEAR(back[0], 2.f, 1e-4f);
    EXPECT_EQ(back[1], -2.f);
    // Halving rounds down, as an arithmetic shift does: -3 becomes -2, where an integer division
    // would give -1.
    std::int16_t halved[3];
    halve_int16_block(loud, halved, 3);
    EXPECT_EQ(halved[1], -16384);
    EXPECT_EQ(halved[2], -2);
}

TEST(BlockLinearInterpolator, EndsAtItsTarget)
{
    for (const int size : {BLOCK_SIZE, BLOCK_SIZE_OVERSAMPLED}) {
        BlockLinearInterpolator ramp;
        ramp.restart_at(0.f);
        ramp.set_target(1.f);
        float values[BLOCK_SIZE_OVERSAMPLED], ones[BLOCK_SIZE_OVERSAMPLED];
        // The first sample is already one step on its way and the last one is the target itself,
        // so consecutive blocks join without a repeated value.
        ramp.store_block(values, size / 4);
        for (int i = 0; i < size; ++i) ASSERT_NEAR(values[i], float(i + 1) / float(size), 1e-6f);
        std::fill_n(ones, size, 1.f);
        // Multiplying ones has to give the stored values again: neither call moves the ramp on,
        // only a new target does.
        ramp.multiply_block(ones, size / 4);
        for (int i = 0; i < size; ++i) ASSERT_EQ(ones[i], values[i]);
        ramp.set_target(0.5f); // the next block begins where this one ended
        ramp.store_block(values, size / 4);
        EXPECT_NEAR(values[0], 1.f - 0.5f / float(size), 1e-6f);
        EXPECT_NEAR(values[size - 1], 0.5f, 1e-6f);
    }
}

TEST(BlockLinearInterpolator, StartsAtItsFirstTarget)
{
    BlockLinearInterpolator ramp;
    for (const float first : {0.7f, 0.3f}) {
        // The first target after construction or a restart is taken at once, so the block is flat.
        // A glide from some other start would be heard as a fade at the beginning of a note.
        ramp.set_target_smoothed(first);
        float values[BLOCK_SIZE];
        ramp.store_block(values, BLOCK_QUADS);
        EXPECT_EQ(values[0], first);
        EXPECT_EQ(values[BLOCK_SIZE - 1], first);
        // A later target leaves the start where it was. The check asks only that the target rises,
        // not that it reaches 1, since smoothing may cover just part of the way.
        ramp.set_target_smoothed(1.f);
        EXPECT_EQ(ramp.current, first);
        EXPECT_GT(ramp.target, first);
        // Without this the second pass would glide towards 0.3 instead of starting there.
        ramp.restart();
    }
}

TEST(BlockLinearInterpolator, PansAndFades)
{
    const float left[4] = {1.f, 1.f, 1.f, 1.f}, right[4] = {10.f, 10.f, 10.f, 10.f};
    // Panning by a positive position moves that share of the left channel to the right one: at 0.5
    // the left keeps 0.5 and the right gets 10 + 0.5. The fade goes from 1 to 10 in both outputs,
    // so halfway is 5.5.
    const struct
    {
        float position, panned_left, panned_right, faded_left, faded_right;
    } cases[] = {{0.f, 1.f, 10.f, 1.f, 1.f}, {1.f, 0.f, 11.f, 10.f, 10.f}, {0.5f, 0.5f, 10.5f, 5.5f, 5.5f}};
    BlockLinearInterpolator ramp;
    for (const auto& c : cases) {
        float l[4], r[4];
        ramp.restart_at(c.position);
        ramp.pan_2_blocks(left, right, l, r, 1);
        EXPECT_FLOAT_EQ(l[2], c.panned_left);
        EXPECT_FLOAT_EQ(r[2], c.panned_right);
        ramp.fade_2_blocks_to(left, right, left, right, l, r, 1);
        EXPECT_FLOAT_EQ(l[2], c.faded_left);
        EXPECT_FLOAT_EQ(r[2], c.faded_right);
        // This call adds to what the fade left in l and r, so the expected sums build on the faded
        // values and the order of the calls matters.
        ramp.mac_2_blocks_to(left, right, l, r, 1);
        EXPECT_FLOAT_EQ(l[2], c.faded_left + c.position);
        EXPECT_FLOAT_EQ(r[2], c.faded_right + 10.f * c.position);
    }
    float l[4], r[4];
    // Negative positions move sound the other way: at -1 the left channel holds 1 + 10 and the
    // right one nothing.
    ramp.restart_at(-1.f);
    ramp.pan_2_blocks(left, right, l, r, 1);
    EXPECT_FLOAT_EQ(l[0], 11.f);
    EXPECT_FLOAT_EQ(r[0], 0.f);
}

// One wave after the other, switched after so many samples.
template <class First, class Second>
std::vector<float> switched_sound(int at, First first, Second second,
                                  void (StepFade::*expect)() = &StepFade::expect_another)
{
    // One fade lives through the whole sound, because it has to know the old wave when the switch
    // comes.
    StepFade fade;
    std::vector<float> sound;
    // Starting at this negative offset makes a block begin exactly at the switch. With blocks of
    // 32 and a switch at 5000 the first start is 8 - 32 = -24. Samples before 0 are silent
    // padding, so an index into the result runs up to one block ahead of the sample number.
    for (int start = at % BLOCK_SIZE - BLOCK_SIZE; start < at + 8000; start += BLOCK_SIZE) {
        float block[BLOCK_SIZE];
        for (int i = 0; i < BLOCK_SIZE; ++i)
            block[i] = start + i < 0 ? 0.f : float(start < at ? first(start + i) : second(start + i));
        // The announcement has to come before the first block of the second wave is processed.
        if (start == at) (fade.*expect)();
        fade.process(block, nullptr, BLOCK_SIZE);
        sound.insert(sound.end(), block, block + BLOCK_SIZE);
    }
    return sound;
}
double steepest(const std::vector<float>& sound)
{
    // Finds the largest leap between neighbouring samples, which is how a click shows. Fewer than
    // two samples give 0.
    double steep = 0.;
    for (std::size_t i = 1; i < sound.size(); ++i)
        steep = std::max(steep, std::fabs(double(sound[i]) - sound[i - 1]));
    return steep;
}

TEST(StepFade, LeadsFromWaveToWave)
{
    const auto sine = [](int i) { return std::sin(0.02 * i); };
    const auto half_waves = [](int i) { return std::max(0., std::sin(0.02 * i)); }; // silent half of the time
    const auto sawtooth = [](int i) { return 1. - std::fmod(i / 150.5, 2.); };
    const auto steady = [](int) { return -0.8; };
    const auto nothing = [](int) { return 0.; };
    // A sine of 0.02 radians for each sample never moves by more than 0.02. The limit allows that
    // slope twice, once for the old wave and once for the new, while a bare switch from a sine to
    // -0.8 could leap by 1.8.
    const double both_slopes = 0.02 + 0.02;
    // The 400 places cover more than a full cycle of the sines (314 samples) and of the sawtooth
    // (301), so the switch meets them in all phases.
    for (int at = 5000; at < 5400; ++at) {
        EXPECT_LT(steepest(switched_sound(at, half_waves, steady)), both_slopes) << at;
        EXPECT_LT(steepest(switched_sound(at, sine, half_waves)), both_slopes) << at;
        EXPECT_LT(steepest(switched_sound(at, sine, nothing)), both_slopes) << at;
        // An edge of the old wave right before the switch is no way to go on.
        for (const float x : switched_sound(at, sawtooth, sine)) ASSERT_LT(std::fabs(x), 1.3f) << at;
        for (const float x : switched_sound(at, sawtooth, sawtooth)) ASSERT_LT(std::fabs(x), 1.3f) << at;
    }
    // A switch announced out of silence is smoothed as well, unlike the one after an end below.
    EXPECT_LT(steepest(switched_sound(9000, nothing, steady)), both_slopes);
    // What begins after an end does so at once.
    EXPECT_EQ(steepest(switched_sound(9000, nothing, steady, &StepFade::expect_end)), 0.8f);
    // The new sine must reach its full height soon after the end. The 400 samples searched hold a
    // whole cycle of 314, and the -0.1 before it can't pass 0.9 by itself.
    const auto soft = [](int) { return -0.1; };
    const auto sound = switched_sound(5000, soft, sine, &StepFade::expect_end);
    EXPECT_GT(*std::max_element(sound.begin() + 5000, sound.begin() + 5400), 0.9f);
}

TEST(Noise, ColourMovesEnergyBetweenBassAndTreble)
{
    // Energy of the steps between samples against that of the samples: 2 for white noise.
    auto treble = [](float colour, double& power) {
        // The same seed for each colour means that the results differ by the colour alone.
        MinimalStandard random(7);
        float out = 0.f, first = 0.f, last = 0.f;
        double steps = 0.;
        power = 0.;
        for (int i = 0; i < 200000; ++i) {
            const float x = correlated_noise_step_fn(out, first, colour, [&] { return random.next_pm1(); });
            // The ratio is 2 - 2r, where r is the correlation of neighbouring samples: near 0 for
            // pure bass, 2 for white noise and near 4 when neighbours alternate in sign.
            steps += (x - last) * (x - last);
            power += x * x / 200000.;
            last = x;
        }
        return steps / 200000. / power;
    };
    // Written by each call of treble, so a check of the power belongs directly after the call it
    // is about. Uniform noise between -1 and 1 has a power of 1/3.
    double power;
    EXPECT_NEAR(treble(0.f, power), 2., 0.02);
    EXPECT_NEAR(power, 1. / 3., 0.005);
    EXPECT_LT(treble(-1.f, power), 0.1);
    EXPECT_GT(power, 0.05); // about as loud
    EXPECT_GT(treble(1.f, power), 3.9);
    EXPECT_GT(power, 0.05);
    EXPECT_LT(treble(-0.5f, power), 1.);
}

TEST(Noise, RandomSources)
{
    seed_rand15(5);
    // Both extremes start outside the range of the source, so the first draw replaces them.
    int first[3], lowest = 40000, highest = -1;
    double mean = 0.;
    for (int i = 0; i < 100000; ++i) {
        const int r = rand15();
        if (i < 3) first[i] = r;
        lowest = std::min(lowest, r);
        highest = std::max(highest, r);
        mean += r / 100000.;
    }
    EXPECT_GE(lowest, 0);
    EXPECT_LE(highest, 32767);
    EXPECT_GT(highest, 32700);
    // The middle of 0 to 32767 is 16383.5. The mean of 100,000 even draws strays by about 30, so
    // 150 leaves five times that.
    EXPECT_NEAR(mean, 16383.5, 150.);
    seed_rand15(5);
    for (int r : first) EXPECT_EQ(rand15(), r);

    MinimalStandard minimal(1); // the sequence that its definition gives: 10,000 steps lead here
    std::uint32_t last = 0;
    for (int i = 0; i < 10000; ++i) last = minimal.next();
    EXPECT_EQ(last, 399268537u);
    // The largest state of this generator. Results have to stay below 1 even here, where rounding
    // to float could reach it.
    EXPECT_LT(MinimalStandard(2147483646u).next_01(), 1.f);
}

// One unit of the walk has to mean about one unit of the noise that drives it.
TEST(Noise, DriftWandersSlowlyAroundZero)
{
    seed_rand15(1);
    DriftNoise drift;
    double power = 0., fastest = 0.;
    float last = 0.f;
    // The walk is slow, so a short run would see too few of its swings for a steady mean.
    const int steps = 4000000;
    for (int i = 0; i < steps; ++i) {
        const float x = drift.step();
        power += double(x) * x / steps;
        fastest = std::max(fastest, double(std::fabs(x - last)));
        last = x;
    }
    EXPECT_NEAR(std::sqrt(power), 0.41, 0.15);
    // The largest single step stays under a hundredth of the usual level, which makes this a drift
    // and not a hiss.
    EXPECT_LT(fastest, 0.0035);
}

// At sine and cosine of +-0.6 and +-0.8 in each quarter of the cycle.
TEST(SineShapes, EveryShapeInEveryQuarter)
{
    // One row for each shape and one column for each quarter. The fifth row is the sine of the
    // doubled angle, 2 * 0.6 * 0.8 = 0.96, silent in the second half of the cycle.
    const float expected[sine_shape_count][4] = {
        {0.6f, 0.6f, -0.6f, -0.6f},     {0.2f, 0.2f, -0.2f, -0.2f},     {0.6f, 0.6f, 0.f, 0.f},
        {0.2f, 0.2f, 0.f, 0.f},         {0.96f, -0.96f, 0.f, 0.f},      {0.72f, -0.72f, 0.f, 0.f},
        {0.96f, 0.96f, 0.f, 0.f},       {0.72f, 0.72f, 0.f, 0.f},       {0.2f, 0.2f, -1.f, -1.f},
        {0.f, 0.6f, 0.f, -0.6f},        {0.6f, 0.f, -0.6f, 0.f},        {-0.6f, -0.6f, -1.f, -1.f},
        {0.96f, 0.96f, -0.96f, -0.96f}, {0.96f, 0.f, -0.96f, 0.f},      {0.28f, 0.28f, 0.f, 0.f},
        {0.4f, 0.f, 0.f, -0.4f},        {0.4f, 0.f, 0.f, -0.2f},        {0.4f, 0.4f, -0.4f, -0.4f},
        {0.96f, -0.8f, -0.8f, 0.96f},   {0.96f, 0.5376f, -0.6f, -0.6f}, {0.6f, 1.f, -0.6f, -1.f},
        {1.f, 0.6f, -1.f, -0.6f},       {0.6f, 0.f, 0.f, -0.6f},        {0.f, 0.6f, -0.6f, 0.f},
        {0.4f, 0.4f, -0.6f, -0.6f},     {0.96f, -0.48f, 0.f, 0.f},      {0.6f, 0.6f, 0.f, -0.6f},
        {0.96f, -0.48f, 0.32f, -0.24f}};
    const float sine[4] = {0.6f, 0.6f, -0.6f, -0.6f}, cosine[4] = {0.8f, -0.8f, -0.8f, 0.8f};
    for (int shape = 0; shape < sine_shape_count; ++shape)
        for (int quarter = 0; quarter < 4; ++quarter)
            EXPECT_NEAR(shape_from_sin_cos(sine[quarter], cosine[quarter], shape), expected[shape][quarter],
                        1e-6f)
                << shape << " " << quarter;
    // The shapes are numbered 0 to 27, so 28 is the first number past the end. Unknown shapes are
    // silent.
    for (int unknown : {-1, 28, 100}) EXPECT_EQ(shape_from_sin_cos(0.6f, 0.8f, unknown), 0.f);
    // With a sine of exactly 0, shape 1 gives 1 minus the cosine: 1 - 1 = 0 and 1 + 1 = 2.
    EXPECT_EQ(shape_from_sin_cos(0.f, 1.f, 1), 0.f);
    EXPECT_EQ(shape_from_sin_cos(0.f, -1.f, 1), 2.f);
}

TEST(UnisonSpread, IsEvenAndBalanced)
{
    // From two voices on, these left gains are multiples of 2 / (voices - 1): the second of four
    // gets 2 * 2/3 = 4/3, and the second of sixteen gets 14 * 2/15 = 1.8667. A single voice has a
    // gain of 1, and the entry after it is expected to hold 1 too.
    const struct
    {
        int voices;
        float left_of_first, left_of_second;
    } cases[] = {{1, 1.f, 1.f}, {2, 0.f, 2.f}, {3, 0.f, 1.f}, {4, 0.f, 4.f / 3.f}, {16, 0.f, 1.8666667f}};
    for (const auto& c : cases) {
        UnisonSpread spread;
        spread.set_voices(c.voices);
        EXPECT_FLOAT_EQ(spread.gain_left[0], c.left_of_first);
        EXPECT_FLOAT_EQ(spread.gain_left[1], c.left_of_second);
        float left = 0.f, right = 0.f, detune = 0.f;
        for (int i = 0; i < spread.voices; ++i) {
            left += spread.gain_left[i];
            right += spread.gain_right[i];
            detune += spread.detune(i);
        }
        // Equal sums keep the stereo image in the middle, and detunings that cancel keep the chord
        // of voices on its note.
        EXPECT_NEAR(left, right, 1e-5f) << c.voices;
        EXPECT_NEAR(detune, 0.f, 1e-5f) << c.voices;
        // The attenuation is 1 / sqrt(voices), so 0.5 for four voices: the power of unrelated
        // voices adds up to that of one.
        EXPECT_NEAR(spread.attenuation * spread.attenuation * float(c.voices), 1.f, 1e-6f);
    }
    UnisonSpread spread;
    // Counts outside 1 to 16 are brought to the nearer end.
    spread.set_voices(1000);
    EXPECT_EQ(spread.voices, 16);
    spread.set_voices(-1);
    EXPECT_EQ(spread.voices, 1);
}
}
