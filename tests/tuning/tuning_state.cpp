/*
 * Checks how TuningState turns notes into pitches: where a scale applies, what a failed change
 * leaves behind, how an MTS master replaces the own tuning, and how one thread reads while another
 * makes changes. note_to_pitch gives a ratio to note 0, which hertz turns into a frequency. The
 * tests with a master share the global tuning_service, so each sets up what it relies on first.
 */
#include "common/tuning/tuning_state.h"
#include "service/service.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

namespace
{
const Tunings::Scale just = Tunings::parse_scl_text("Just\n7\n9/8\n5/4\n4/3\n3/2\n5/3\n15/8\n2/1\n");
const Tunings::KeyboardMapping a432 = Tunings::mapping_for_note_frequency(60, 69, 432.);
// Its degrees go up to 11 and its octave is degree 12, so it fits a scale of 12 notes but not the
// 7 of just.
const Tunings::KeyboardMapping white_keys =
    Tunings::parse_kbm_text("7\n0\n127\n60\n60\n261.62556530059874\n12\n0\n2\n4\n5\n7\n9\n11\n");

double hertz(const TuningState& tuning, float note)
{
    return tuning.note_to_pitch(note) * midi_0_frequency;
}
}

TEST(TuningState, TheModeSaysWhereAScaleApplies)
{
    TuningState tuning;
    EXPECT_NEAR(hertz(tuning, 64.f), 329.6276, 1e-3);
    tuning.apply_scale(just);

    EXPECT_NEAR(hertz(tuning, 64.f), 329.6276, 1e-3); // at the keys: voices ask for the retuned note
    // Key 64 is four steps above 60, and the fourth step of just is 3/2: 261.6256 * 1.5 =
    // 392.4383.
    EXPECT_NEAR(hertz(tuning, tuning.retuned_note(64.f)), 392.4383, 1e-3);
    // Key 59 is 15/16 of key 60, or 1.11731 semitones lower; half a key down gives half of that.
    EXPECT_NEAR(tuning.retuned_note(59.5f), 60.f - 1.11731f / 2.f, 1e-4);
    EXPECT_EQ(tuning.tuning_centre().note, 60.f);

    tuning.set_tuning_application_mode(TuningState::after_modulation);
    EXPECT_NEAR(hertz(tuning, 64.f), 392.4383, 1e-3);
    tuning.apply_keyboard_mapping(a432);
    EXPECT_NEAR(hertz(tuning, 69.f), 432., 1e-3);
    EXPECT_EQ(tuning.tuning_centre().note, 69.f);
    EXPECT_FLOAT_EQ(tuning.note_to_pitch(69.f) / tuning.tuning_centre().pitch, 1.f);
    EXPECT_NEAR(tuning.note_to_pitch_ignoring_tuning(12.f), 2.f, 1e-5);

    tuning.set_samplerate(96000.f);
    EXPECT_NEAR(hertz(tuning, 69.f), 432., 1e-3);
    EXPECT_EQ(tuning.notes_in_scale(), 7);
}

TEST(TuningState, StandardFlagsFollowWhatIsReset)
{
    TuningState tuning;
    const auto flags = [&] {
        return std::array<bool, 3>{tuning.is_standard_scale, tuning.is_standard_mapping,
                                   tuning.is_standard_tuning};
    };
    using Flags = std::array<bool, 3>;
    tuning.apply_keyboard_mapping(a432);
    EXPECT_EQ(flags(), (Flags{true, false, false}));
    tuning.apply_scale(just);

    // Bypass shows the standard tuning without forgetting the own one, so the second toggle has to
    // bring back both scale and mapping.
    tuning.toggle_tuning_bypass();
    EXPECT_EQ(flags(), (Flags{true, true, true}));
    EXPECT_EQ(tuning.current_tuning()->scale.note_count, 12);
    tuning.toggle_tuning_bypass();
    EXPECT_EQ(flags(), (Flags{false, false, false}));
    EXPECT_EQ(tuning.current_tuning()->scale.description, "Just");
    EXPECT_EQ(tuning.current_tuning()->mapping.reference_frequency, 432.);

    tuning.reset_keyboard_mapping();
    EXPECT_EQ(flags(), (Flags{false, true, false}));
    tuning.reset_scale();
    EXPECT_EQ(flags(), (Flags{true, true, true}));
}

TEST(TuningState, AScaleThatDoesNotFitTheMappingChangesNothing)
{
    TuningState tuning;
    tuning.apply_keyboard_mapping(white_keys);
    const auto before = tuning.current_tuning();
    EXPECT_THROW(tuning.apply_scale(just), Tunings::TuningError);
    EXPECT_EQ(tuning.current_tuning(), before);
    EXPECT_TRUE(tuning.is_standard_scale);

    // A mapping for a larger scale goes with it.
    std::string large = "24\n";
    // The dot marks cents: the steps run from 50. to 1200., the octave.
    for (int step = 1; step <= 24; ++step) large += std::to_string(step * 50) + ".\n";
    tuning.reset_keyboard_mapping();
    tuning.apply_scale(Tunings::parse_scl_text("Quarter tones\n" + large));
    tuning.apply_keyboard_mapping(Tunings::parse_kbm_text("2\n0\n127\n60\n60\n440\n24\n0\n12\n"));
    // This mapping needs degree 24, which the standard scale lacks, so resetting the scale has to
    // bring back the standard mapping too.
    tuning.reset_scale();
    EXPECT_TRUE(tuning.is_standard_tuning);
}

TEST(TuningState, AMasterTakesThePlaceOfTheOwnTuning)
{
    tuning_service.master = false;
    for (int key = 0; key < 128; ++key) {
        tuning_service.hertz[key] =
            440. * std::exp2((key - 69) / 12.) * (key == 60 ? std::exp2(0.25 / 12.) : 1.);
        tuning_service.hertz_of_channel_3[key] = 2. * tuning_service.hertz[key];
    }
    tuning_service.unheard_key = 61;

    TuningState tuning;
    tuning.apply_keyboard_mapping(a432);
    tuning.set_tuning_application_mode(TuningState::after_modulation);
    tuning.connect_to_mts();
    EXPECT_EQ(tuning_service.clients, 1);
    // Without a master the client answers neutrally, although the table and the unheard key are
    // already filled in.
    EXPECT_FALSE(tuning.mts_connected);
    EXPECT_FALSE(tuning.mts_client.should_filter(61, 0));
    EXPECT_EQ(tuning.mts_client.retuning(60, 0), 0.f);
    EXPECT_EQ(tuning.mts_client.scale_name(), "12-TET");
    EXPECT_NEAR(hertz(tuning, 69.f), 432., 1e-3);

    tuning_service.master = true;
    // Ends as the number of the poll that first returned true. The limit of 2000 stops the loop if
    // none does.
    int steps = 1;
    while (!tuning.poll_mts() && steps < 2000) ++steps;
    EXPECT_EQ(steps, 1024);
    EXPECT_TRUE(tuning.mts_connected);
    EXPECT_TRUE(tuning.mts_client.should_filter(61, 0));
    EXPECT_FALSE(tuning.mts_client.should_filter(61, 3));
    EXPECT_NEAR(tuning.mts_client.retuning(60, 0), 0.25f, 1e-5);
    EXPECT_NEAR(tuning.mts_client.retuning(62, 3), 12.f, 1e-5);
    EXPECT_EQ(tuning.mts_client.scale_name(), "Slendro");
    EXPECT_NEAR(hertz(tuning, 69.f), 440., 1e-3);
    // The centre is the untuned note 60, 2^(60 / 12) = 32, and no longer note 69 of the own
    // mapping.
    EXPECT_EQ(tuning.tuning_centre().pitch, 32.f);

    tuning.disconnect_from_mts();
    EXPECT_EQ(tuning_service.clients, 0);
    EXPECT_NEAR(hertz(tuning, 69.f), 432., 1e-3);
}

TEST(TuningStateThreads, NotesPlayOnWhileEverythingChanges)
{
    tuning_service.master = true;
    tuning_service.hertz.fill(440.);
    TuningState tuning;
    tuning.set_tuning_application_mode(TuningState::after_modulation);
    std::atomic<bool> done{false};
    float lowest = 1e9f, highest = 0.f;
    std::thread audio([&] {
        while (!done) {
            tuning.poll_mts();
            // These calls may see different tunings. If retuned_note gives 69, the lookup is note
            // 69 with the centre at 60, about 53.8 for 440 Hz, or note 60 with the centre at 69,
            // about 31.4 for A at 432 Hz. Either way the pitch stays between the limits of 25 and
            // 60.
            const float pitch =
                tuning.note_to_pitch(tuning.retuned_note(69.f) - tuning.tuning_centre().note + 60.f);
            lowest = std::min(lowest, pitch);
            highest = std::max(highest, pitch);
            if (tuning.mts_connected) tuning.mts_client.retuning(69, 0);
        }
    });
    for (int change = 0; change < 300; ++change) {
        tuning.apply_keyboard_mapping(a432);
        tuning.connect_to_mts();
        tuning.toggle_tuning_bypass();
        tuning.disconnect_from_mts();
        tuning.toggle_tuning_bypass();
        tuning.init_standard_tuning();
    }
    done = true;
    // lowest and highest are plain floats written by the audio thread, so they may be read only
    // after the join.
    audio.join();
    EXPECT_GT(lowest, 25.f);
    EXPECT_LT(highest, 60.f);
}
