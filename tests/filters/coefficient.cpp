/*
 * Checks the numbers that FilterCoefficientMaker hands to the filters, mostly on combs, whose
 * first coefficient is simply a delay in samples. A maker keeps state between blocks: it starts at
 * its target and from then on glides, with coeff_delta as the step for each sample. The tests add
 * these steps themselves, as a filter would. The others measure a running comb by its echo and ask
 * for the functions of known and unknown types.
 */
#include "filter_under_test.h"

#include "common/parameters/filter_types.h"

#include <gtest/gtest.h>

#include <utility>

namespace
{
// The delay that a comb is set to, in samples.
float comb_delay(const TuningState& tuning, float cutoff, bool retune, bool correctly_tuned = true,
                 int subtype = 0)
{
    // A new maker doesn't glide, so its first coefficient is the target itself.
    FilterCoefficientMaker maker;
    maker.correctly_tuned_comb_filter = correctly_tuned;
    maker.make_coefficients(cutoff, 0.f, filter_comb_positive, subtype, tuning, retune);
    return maker.coeff[0];
}
}

TEST(Coefficients, GlideAFifthOfTheWayEachBlock)
{
    const TuningState tuning;
    FilterCoefficientMaker maker;
    const auto play_block = [&](float cutoff) {
        maker.make_coefficients(cutoff, 0.f, filter_comb_positive, 0, tuning, false);
        const float start = maker.coeff[0];
        // Moves the coefficient to the end of the block, where the next one starts. The value
        // returned is that from before the move.
        maker.coeff[0] += BLOCK_SIZE_OVERSAMPLED * maker.coeff_delta[0];
        return start;
    };
    // Cutoff 0 is 440 Hz, a delay of about 200.45 samples at 88200. An octave up halves it.
    const float a = 88200.f / 440.f, b = 0.5f * a;
    EXPECT_NEAR(play_block(0.f), a, 0.01f) << "a voice starts where it is set";
    play_block(12.f);
    EXPECT_NEAR(maker.coeff[0], 0.8f * a + 0.2f * b, 0.01f);
    // The second block covers a fifth of what is left: 0.8 * (0.8a + 0.2b) + 0.2b = 0.64a + 0.36b,
    // or about 164.4 samples.
    play_block(12.f);
    EXPECT_NEAR(maker.coeff[0], 0.64f * a + 0.36f * b, 0.01f);

    // After a reset the next cutoff is taken at once, as by a new voice.
    maker.reset();
    EXPECT_NEAR(play_block(12.f), b, 0.01f);
    maker.make_coefficients(0.f, 0.f, filter_type_count, 0, tuning, false); // no such filter: nothing changes
    EXPECT_NEAR(maker.coeff[0], b, 0.01f);
}

TEST(Coefficients, CombsAreInTuneUnlessAnOldPatchWantsThemSharp)
{
    const TuningState tuning;
    EXPECT_NEAR(comb_delay(tuning, 0.f, false), 88200.f / 440.f, 0.01f);
    // Six samples less raise the pitch from 440 to about 453.6 Hz.
    EXPECT_NEAR(comb_delay(tuning, 0.f, false, false), 88200.f / 440.f - 6.f, 0.01f);
    // The extremes stop at limits. 100 semitones down would take about 64650 samples, and 100 up
    // less than one.
    EXPECT_EQ(comb_delay(tuning, -100.f, false), 2036.f);
    EXPECT_EQ(comb_delay(tuning, -200.f, false, true, comb_long), 131060.f);
    EXPECT_EQ(comb_delay(tuning, 100.f, false), 12.f);
}

TEST(Combs, ReachEquallyLowAtEachRate)
{
    TuningState tuning;
    for (const float rate : {44100.f, 48000.f, 96000.f, 192000.f}) {
        tuning.set_rate(rate);
        FilterUnderTest comb(tuning, filter_comb_positive, 1);
        comb.settle(-36.f, 0.5f); // 55 Hz
        int loudest = 0;
        float peak = 0.f;
        // At twice the rate this lasts 25 ms. The echo of 55 Hz comes after 18.2 ms and a second
        // one would come after 36.4, so only the first is found.
        for (int i = 0; i < int(rate / 20.f); ++i)
            if (const float out = comb(i == 0 ? 1.f : 0.f).first(); out > peak) {
                peak = out;
                loudest = i;
            }
        // The tolerance is 20 microseconds, less than two samples at the lowest rate.
        EXPECT_NEAR(double(loudest) / (2. * rate), 1. / 55., 2e-5) << rate;
    }
}

TEST(Coefficients, FollowTheScaleWhereAsked)
{
    TuningState tuning;
    tuning.set_tuning_application_mode(TuningState::after_modulation);
    tuning.apply_keyboard_mapping(Tunings::mapping_for_note_frequency(69, 69, 880.));

    tuning.set_tuning_application_mode(TuningState::at_midi_input);
    EXPECT_NEAR(comb_delay(tuning, 0.f, true), 88200.f / 440.f, 0.01f) << "notes arrive tuned";
    tuning.set_tuning_application_mode(TuningState::after_modulation);
    // The mapping puts A at 880 Hz, so a retuned comb is half as long. Without retuning the next
    // one ignores the scale.
    EXPECT_NEAR(comb_delay(tuning, 0.f, true), 88200.f / 880.f, 0.01f);
    EXPECT_NEAR(comb_delay(tuning, 0.f, false), 88200.f / 440.f, 0.01f);
}

// A sound may go on for hours while all its controls rest.
TEST(Coefficients, FollowTheTuningWhileTheirCutoffRests)
{
    TuningState tuning;
    tuning.set_tuning_application_mode(TuningState::after_modulation);
    FilterCoefficientMaker lowpass, comb;
    const auto settled = [&](FilterCoefficientMaker& maker, int type) {
        // After 100 blocks 0.8 to the power of 100 is left of the distance, which is practically
        // nothing.
        for (int block = 0; block < 100; ++block) {
            maker.make_coefficients(0.f, 0.f, type, 0, tuning, false);
            maker.coeff[0] += BLOCK_SIZE_OVERSAMPLED * maker.coeff_delta[0];
        }
        return maker.coeff[0];
    };
    const float standard = settled(lowpass, filter_lp_kestrix_12);
    // Only the tuning changes while the cutoff stays at 0, so a maker that looked just for a new
    // cutoff would keep the old coefficients.
    tuning.apply_keyboard_mapping(Tunings::mapping_for_note_frequency(69, 69, 880.));
    EXPECT_GT(settled(lowpass, filter_lp_kestrix_12), 1.5f * standard);
    tuning.init_standard_tuning();
    EXPECT_NEAR(settled(lowpass, filter_lp_kestrix_12), standard, 1e-5f);

    const float correct = settled(comb, filter_comb_positive);
    // The same maker goes on, so the flag too must take effect while the cutoff rests.
    comb.correctly_tuned_comb_filter = false;
    EXPECT_NEAR(settled(comb, filter_comb_positive), correct - 6.f, 0.01f);
}

// The holes of the table: hosts and old patches may ask for them.
TEST(FilterUnits, UnknownTypesAreNoFilter)
{
    // The first three types don't exist. The last two do, but not with these subtypes.
    for (const auto& [type, subtype] : {std::pair{0, 0},
                                        {filter_type_count, 0},
                                        {-1, 0},
                                        {int(filter_bp_12), 3},
                                        {int(filter_lp_vintage_ladder), 4}})
        EXPECT_EQ(get_filter_unit_function(type, subtype), nullptr) << type << ", " << subtype;
    for (const auto& [type, subtype] : all_filters())
        EXPECT_NE(get_filter_unit_function(type, subtype), nullptr) << type << ", " << subtype;
}
