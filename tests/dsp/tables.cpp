/*
 * Compares fast approximations and lookup tables with the standard library or with formulas that
 * give the same value. Approximations are listed with their range and permitted error, and one
 * loop scans them all. The table tests read at known places: ends, middles, rows next to each
 * other. Rate tables are objects with their own sample rate and tuning, so their tests also check
 * which calls change the pitch and which leave it alone.
 */
#include "common/dsp/approximations.h"
#include "common/dsp/rate_tables.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{
using Function = double (*)(double);

struct Approximation
{
    const char* name;
    float (*fast)(float);
    Function exact;
    double from, to;
    // An absolute limit suits sines, which pass through 0; a relative one shows errors in tiny or
    // huge results. That is why the small sines have an entry of their own.
    double error;
    bool relative;
};

const double two_pi = 2. * M_PI;

const Approximation approximations[] = {
    {"sin", fast_sin, std::sin, -8000., 8000., 1.3e-7, false},
    {"cos", fast_cos, std::cos, -8000., 8000., 1.3e-7, false},
    {"sin of a cycle", fast_sin_2pi, [](double x) { return std::sin(two_pi * x); }, -40., 40., 1.7e-7, false},
    {"cos of a cycle", fast_cos_2pi, [](double x) { return std::cos(two_pi * x); }, -40., 40., 1.7e-7, false},
    {"small sin", fast_sin, std::sin, 1e-7, 1e-3, 2e-7, true},
    {"exp2", fast_exp2, std::exp2, -126., 127., 1.5e-7, true},
    {"exp", fast_exp, std::exp, -87., 88., 2e-7, true},
    {"log2", fast_log2, std::log2, 1e-6, 4., 3e-7, true},
    {"tanh", fast_tanh, std::tanh, -20., 20., 3.5e-7, true},
    {"small tanh", fast_tanh, std::tanh, 1e-7, 1e-3, 3.5e-7, true},
};

TEST(Approximations, StayWithinTheirErrors)
{
    for (const auto& a : approximations) {
        double worst = 0.;
        for (int i = 0; i <= 200000; ++i) {
            // Rounded to float before the exact value is taken, so the rounding of the input
            // doesn't count as an error of the function.
            const float x = float(a.from + (a.to - a.from) * i / 200000.);
            const double exact = a.exact(x);
            const double error = std::fabs(a.fast(x) - exact);
            // An exact result of 0 has no relative error, so the plain difference is used there.
            worst = std::max(worst, a.relative && exact != 0. ? error / std::fabs(exact) : error);
        }
        EXPECT_LT(worst, a.error) << a.name;
    }
}

TEST(Approximations, SineAndCosineAtOnceAgreeWithTheLibrary)
{
    for (float x = -30.f; x < 30.f; x += 0.01f) {
        // Both results come as four lanes, of which the first is compared.
        f4 sine, cosine;
        fast_sin_cos(x, sine, cosine);
        ASSERT_NEAR(sine.first(), std::sin(double(x)), 1.3e-7) << x;
        ASSERT_NEAR(cosine.first(), std::cos(double(x)), 1.3e-7) << x;
        fast_sin_cos_2pi(x, sine, cosine);
        ASSERT_NEAR(sine.first(), std::sin(two_pi * x), 1.3e-7) << x;
        ASSERT_NEAR(cosine.first(), std::cos(two_pi * x), 1.3e-7) << x;
    }
}

TEST(Approximations, BadInputNeverComesOutAgain)
{
    // A single NaN or infinity would stay in a filter's feedback for good, so these functions have
    // to give a finite number whatever comes in.
    for (const float x : {NAN, INFINITY, -INFINITY}) {
        EXPECT_TRUE(std::isfinite(fast_tanh(x)));
        EXPECT_TRUE(std::isfinite(fast_exp2(x)));
        EXPECT_TRUE(std::isfinite(fast_exp(x)));
        EXPECT_TRUE(std::isfinite(soft_clip(x)));
    }
}

TEST(Tables, DecibelsAndGlides)
{
    EXPECT_EQ(db_to_linear(0.f), 1.f);
    for (float db = -96.f; db < 48.f; db += 0.37f)
        ASSERT_NEAR(20. * std::log10(db_to_linear(db)), db, 0.02) << db;

    // Both curves run from 0 to 1; one starts fast, the other slowly.
    EXPECT_NEAR(portamento_curve_log(0.f), 0.f, 1e-3);
    EXPECT_NEAR(portamento_curve_log(1.f), 1.f, 1e-3);
    EXPECT_NEAR(portamento_curve_exp(0.f), 0.f, 1e-3);
    EXPECT_NEAR(portamento_curve_exp(1.f), 1.f, 1e-3);
    // The first curve fits log(1 + 10x) / log(11), which is 0.747 in the middle. The second is the
    // same curve turned around, 1 - 0.747 = 0.253.
    EXPECT_NEAR(portamento_curve_log(0.5f), std::log(6.) / std::log(11.), 2e-3);
    EXPECT_NEAR(portamento_curve_exp(0.5f), 1. - std::log(6.) / std::log(11.), 2e-3);
}

TEST(Tables, WaveshapersPassThroughZeroAndEndAtFullScale)
{
    // Starts at 1: type 0 is not held to passing through zero, only to the ends checked below.
    for (int type = 1; type < 6; ++type) EXPECT_NEAR(lookup_waveshape(type, 0.f), 0.f, 1e-6) << type;
    for (int type = 0; type < 6; ++type) {
        for (const float beyond : {16.f, 100.f, INFINITY}) {
            EXPECT_EQ(lookup_waveshape(type, beyond), 1.f);
            EXPECT_EQ(lookup_waveshape(type, -beyond), -1.f);
        }
    }
    EXPECT_NEAR(lookup_waveshape(1, 0.8f), std::tanh(0.8), 1e-3);
    EXPECT_NEAR(lookup_waveshape(2, -0.8f), -0.79, 0.02); // almost straight, then hard
    EXPECT_NEAR(lookup_waveshape(2, 1.5f), 1., 0.01);
    EXPECT_NEAR(lookup_waveshape(3, 2.f), 0.501, 1e-3); // less room above than below
    EXPECT_NEAR(lookup_waveshape(3, -2.f), -1.726, 1e-3);
    EXPECT_NEAR(lookup_waveshape(4, 8.f), 1., 1e-4);
}

// A sine read between its samples is the sine at that place: taps, order and fraction are right.
TEST(Tables, WindowedSincReadsBetweenSamples)
{
    // 256 steps between two samples and one closing row, a whole sample further, so that the last
    // step has a row to lead to.
    for (int row = 0; row < 257; ++row) {
        double step_sum = 0., delayed = 0., delayed_8 = 0.;
        for (int tap = 0; tap < 12; ++tap) {
            step_sum += sinc_table[row][tap];
            // The taps weigh the samples of a sine, so the sum is the sine at 5 + row / 256, for
            // example at 5.5 for row 128. The table of eight taps is centred at 3 and stores 1 as
            // 16384.
            delayed += sinc_table_delay[row][tap] * std::sin(0.5 * tap);
        }
        for (int tap = 0; tap < 8; ++tap) delayed_8 += sinc_table_16[row][tap] / 16384. * std::sin(0.5 * tap);
        ASSERT_NEAR(step_sum, 0.9995, 1e-4) << row;
        ASSERT_NEAR(delayed, std::sin(0.5 * (5. + row / 256.)), 0.01) << row;
        ASSERT_NEAR(delayed_8, std::sin(0.5 * (3. + row / 256.)), 0.01) << row;
    }
    // The deltas lead from one row to the next.
    for (int tap = 0; tap < 12; ++tap)
        EXPECT_NEAR(sinc_table[17][tap] + 65536.f * sinc_table[17][tap + 12], sinc_table[18][tap], 1e-6);
}

double cents(double ratio)
{
    // An octave, the ratio 2, has 1200 cents, so a semitone has 100.
    return 1200. * std::log2(ratio);
}

TEST(RateTables, NotesAreInTune)
{
    RateTables tables;
    for (float note = -60.f; note < 140.f; note += 0.173f) {
        // Note 0 has the ratio 1. The odd step of 0.173 lands between whole notes, where the
        // tables have to interpolate.
        ASSERT_NEAR(cents(tables.note_to_pitch(note)), 100. * note, 0.002) << note;
        ASSERT_NEAR(cents(tables.note_to_pitch_inverse(note)), -100. * note, 0.002) << note;
    }
    // Notes below the table are held at its lowest note, -256.
    EXPECT_EQ(tables.note_to_pitch(-300.f), tables.note_to_pitch(-256.f));
    EXPECT_TRUE(std::isfinite(tables.note_to_pitch(INFINITY)));
    EXPECT_TRUE(std::isfinite(tables.note_to_pitch(NAN)));
}

TEST(RateTables, AnotherTuningMovesOnlyWhatFollowsIt)
{
    std::array<double, RateTables::notes> quarter_tones;
    // Entry 256 is note 0. With 24 steps to the octave note 24 is one octave up, 1200 cents
    // instead of the usual 2400.
    for (int i = 0; i < RateTables::notes; ++i) quarter_tones[i] = std::exp2((i - 256) / 24.);

    RateTables tables;
    tables.set_pitches(quarter_tones);
    // Handing over a tuning changes nothing until the tables are told to follow it.
    EXPECT_NEAR(cents(tables.note_to_pitch(24.f)), 2400., 0.002);
    tables.follow_tuning(true);
    EXPECT_NEAR(cents(tables.note_to_pitch(24.f)), 1200., 0.002);
    EXPECT_NEAR(cents(tables.note_to_pitch_inverse(24.f)), -1200., 0.002);
    EXPECT_NEAR(cents(tables.note_to_pitch_ignoring_tuning(24.f)), 2400., 0.002);

    tables.set_rate(48000.f); // starts over in equal temperament
    EXPECT_NEAR(cents(tables.note_to_pitch(24.f)), 2400., 0.002);
    // Following again still gives 2400 cents, so the new rate has replaced the quarter tones and
    // not just stopped following them.
    tables.follow_tuning(true);
    EXPECT_NEAR(cents(tables.note_to_pitch(24.f)), 2400., 0.002);
}

TEST(RateTables, EveryInstanceHasItsOwnRate)
{
    RateTables slow, fast;
    slow.set_rate(44100.f);
    fast.set_rate(96000.f);
    for (const RateTables* tables : {&slow, &fast}) {
        const double rate = tables->samplerate;
        // An envelope stage of two seconds.
        EXPECT_NEAR(1. / tables->envelope_rate_linear_clamped(1.f) * 32. / rate, 2., 1e-4);
        float sine, cosine;
        tables->note_to_omega(12.f, sine, cosine);
        // The angle is that of 440 Hz, 2 pi * 440 / rate, written as pi * 880 / rate.
        EXPECT_NEAR(std::atan2(sine, cosine), M_PI * 880. / rate, 1e-6);
        tables->note_to_omega(120.f, sine, cosine); // far above half the rate
        // Beyond half the rate the angle is held at pi, whose cosine is -1, instead of folding
        // back to a lower frequency.
        EXPECT_NEAR(cosine, -1.f, 1e-6);
    }
    // Stages shorter than 2^-16 seconds still get faster, so the clamping doesn't set in before
    // that.
    EXPECT_GT(slow.envelope_rate_linear_clamped(-40.f), slow.envelope_rate_linear_clamped(-16.f));
}
}
