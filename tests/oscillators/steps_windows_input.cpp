/*
 * Tests the classic, wavetable, sample-and-hold, window and audio input oscillators, and what
 * create_oscillator does with a type it cannot play. Most tests set up an OscillatorPlayer, play
 * one or more notes and measure the samples gathered in player.left. Several change a note, table
 * or knob between calls to play(), since the state that a sounding oscillator keeps is what they
 * are after. The tests of old patches only compare the slot's parameters before and after
 * declare_oscillator.
 */
#include "../support/oscillator_player.h"

#include <gtest/gtest.h>

#include <algorithm>

// The oscillators made of steps, and the side chain.

namespace
{
// Positions in slot.p that the oscillators tested with several voices have in common.
constexpr int unison_detune = 5, unison_voices = 6;

// A steady source of a half at full depth makes the notes half as fast again.
TEST(StepOscillators, AreModulatedInFrequency)
{
    alignas(16) float steady[BLOCK_SIZE_OVERSAMPLED];
    std::fill_n(steady, BLOCK_SIZE_OVERSAMPLED, 0.5f);
    // Each entry holds a name for messages, the type and pairs of knob position and value.
    const Sound sounds[] = {{"classic pulse", ot_classic, {{0, -1.f}}},
                            {"wavetable", ot_wavetable},
                            {"noise that swings", ot_sample_hold, {{0, 1.f}}}};
    for (const Sound& sound : sounds) {
        OscillatorPlayer player(sound);
        player.fm_source = steady;
        player.fm_depth = 1.f;
        player.play(69.f, 600);
        // Frequency grows in proportion to source times depth: 440 * (1 + 0.5 * 1) = 660 Hz.
        EXPECT_NEAR(measure_frequency(player.left, 660.), 660., 0.01) << sound.name;
    }
}

// Voices that are detuned in hertz keep their distance from C3 to C6.
TEST(UnisonVoices, AreDetunedInHertz)
{
    const Sound sounds[] = {{"classic", ot_classic},
                            {"wavetable", ot_wavetable},
                            {"noise that swings", ot_sample_hold, {{0, 1.f}}},
                            {"open window", ot_window, {{2, 8}}}};
    for (const Sound& sound : sounds)
        for (const float note : {48.f, 84.f}) {
            OscillatorPlayer player(sound);
            player.slot.p[unison_detune].absolute = true;
            player.set(unison_detune, 0.5f);
            player.set_int(unison_voices, 2);
            player.stereo = true;
            player.play(note, 3000);
            // The left side must lie 4 Hz above the note at both ends. That is about 52 cents at
            // C3 but less than 7 at C6, so a detuning in semitones could not pass twice.
            EXPECT_NEAR(measure_frequency(player.left, frequency_of(note) + 4.) - frequency_of(note), 4., 0.1)
                << sound.name << " " << note;
        }
}

// Sounds are stored with it: where voices are detuned in hertz, sync ends at ten times the note.
TEST(StepOscillators, SyncHasAnEndInHertz)
{
    for (const bool in_hertz : {false, true}) {
        // A sync of 48 semitones is four octaves, or 16 times the note, well beyond the end at ten
        // times.
        OscillatorPlayer player(Sound{"noise that swings", ot_sample_hold, {{0, 1.f}, {4, 48.f}}});
        player.slot.p[unison_detune].absolute = in_hertz;
        player.play(48.f, 3000);
        const auto level = [&](double multiple) {
            return partial(player.left, multiple * frequency_of(48.f), OscillatorPlayer::rate).amplitude;
        };
        // Whichever multiple is stronger shows where sync really stands: the tenth if it was held
        // back, the sixteenth if not. Comparing with in_hertz checks both directions.
        EXPECT_EQ(level(10.) > level(16.), in_hertz) << level(10.) << " " << level(16.);
    }
}

// Far below all notes a detuning in hertz is endless semitones:
// voices must come back from there, and at once.
TEST(ClassicOscillator, ComesBackFromBelowAllNotes)
{
    // The low notes are far down: -59 is about 0.27 Hz, so a voice tuned some hertz lower has no
    // positive frequency left.
    const struct
    {
        float sync, width_2;
        int voices;
        float high, low;
    } cases[] = {{29.f, 0.5f, 14, 52.f, -59.f}, {60.f, 0.3f, 2, 64.f, -12.f}};
    for (const auto& c : cases) {
        OscillatorPlayer player(
            Sound{"classic in sync", ot_classic, {{2, c.width_2}, {4, c.sync}, {unison_detune, 1.f}}});
        player.slot.p[unison_detune].absolute = player.slot.p[unison_detune].extend_range = true;
        player.set_int(unison_voices, c.voices);
        // Lengths from 20 to 26 blocks make the changes meet the waves at different places. The
        // last round, 299, is odd and so ends on the low note, from which the voices have to
        // return below.
        for (int i = 0; i < 300; ++i) player.play(i % 2 ? c.low : c.high, 20 + i % 7);
        for (const float x : player.left) ASSERT_LT(std::fabs(x), 5.f);
        player.left.clear();
        player.play(c.high, 1000);
        // Only samples after the return count here, because the vector was cleared. A voice still
        // waiting for a step that is endlessly far off would leave it silent.
        EXPECT_GT(rms(player.left), 0.1) << c.sync;
    }
}

// A synced wave is steep: a legato leap must not leave it far beside its middle.
TEST(ClassicOscillator, StaysInPlaceWhenTheNoteLeaps)
{
    for (const auto& [from, to] : {std::pair{84.f, 48.f}, {48.f, 84.f}, {60.f, 108.f}})
        for (const int blocks : {100, 103, 107}) {
            OscillatorPlayer player(Sound{"classic in sync", ot_classic, {{4, 60.f}}});
            player.play(from, blocks);
            player.play(to, 50);
            // Includes the samples before the leap, so the wave must stay within 0.8 on the first
            // note as well.
            for (const float x : player.left) ASSERT_LT(std::fabs(x), 0.8f) << from << " to " << to;
        }
}

// Each side falls between its steps as much as it rises in them.
TEST(ClassicOscillator, LiesInTheMiddleOnBothSides)
{
    for (const float sync : {0.f, 19.f}) {
        OscillatorPlayer player(Sound{"classic", ot_classic, {{4, sync}, {unison_detune, 0.5f}}});
        player.set_int(unison_voices, 5);
        player.stereo = true;
        player.play(48.f, 1500);
        // The voices are spread over both sides, so each side is checked alone: opposite offsets
        // would cancel in a sum.
        for (const std::vector<float>& side : {player.left, player.right}) {
            double mean = 0.;
            for (const float x : side) mean += x / double(side.size());
            EXPECT_LT(std::fabs(mean), 0.02 * rms(side)) << sync;
        }
    }
}

TEST(WavetableOscillator, FollowsItsTableUnderASoundingNote)
{
    const OscillatorPlayer::Shape sine = [](double x) { return std::sin(2. * M_PI * x); };
    OscillatorPlayer player(ot_wavetable);
    player.set(0, 1.f);
    // Empties the table. The note must start and run on in exact silence, then pick up the tables
    // that arrive below without being started again.
    player.slot.wt.copy_from({});
    player.play(69.f, 10);
    EXPECT_EQ(rms(player.left), 0.); // as long as there is none

    // Tables are swapped every 7 blocks, with sizes going up and down to a single sample. A
    // reading position kept from a large table has to remain valid in a small one. With 1 or 2
    // samples the sine is met only at its zeros, so these tables are practically silent.
    for (const int size : {1024, 4096, 64, 2, 1, 1024}) {
        std::vector<float> samples;
        for (int i = 0; i < 2 * size; ++i) samples.push_back(float(sine(double(i) / size)));
        // The header states the size of one table and that there are 2, which has to agree with
        // the 2 * size samples pushed above.
        player.slot.wt.build_from_data(std::as_bytes(std::span(samples)),
                                       {{'v', 'a', 'w', 't'}, std::uint32_t(size), 2, 0}, false);
        player.play(69.f, 7);
    }
    // Covers all the swaps, where reading past a table or a leftover step could show as a peak.
    // Afterwards the vector is cleared to measure the last table alone.
    for (const float x : player.left) ASSERT_LT(std::fabs(x), 1.5f);
    player.left.clear();
    player.play(69.f, 300);
    EXPECT_NEAR(partial(player.left, 440.).amplitude, 1., 0.01);
}

// Each cycle of the sawtooth begins with a jump, and lasts as long as the last one.
TEST(WavetableOscillator, KeepsItsPitchWhileTheFormantMoves)
{
    OscillatorPlayer player(ot_wavetable);
    player.set(0, 0.5f);
    for (int block = 0; block < 200; ++block) {
        // Moves between 0 and 12 and starts at 0. One swing takes about 126 blocks, so the 200
        // blocks hold both rising and falling stretches.
        player.set(3, 6.f - 6.f * std::cos(0.05f * float(block)));
        player.play(48.f, 1);
    }
    std::vector<int> starts;
    // A jump counts as a rise of more than 0.9 within three samples. Neighbouring samples see the
    // same jump, so the next 100 are passed over; a cycle of C3 is far longer, about 734 samples
    // at 96000 a second.
    for (int i = 100; i < int(player.left.size()); ++i)
        if (player.left[i] - player.left[i - 3] > 0.9f && (starts.empty() || i > starts.back() + 100))
            starts.push_back(i);
    ASSERT_GT(starts.size(), 10u);
    for (size_t i = 1; i < starts.size(); ++i)
        EXPECT_NEAR(starts[i] - starts[i - 1], OscillatorPlayer::rate / frequency_of(48.), 1.1);
}

// The slices of a sample come one after the other, as often as there are voices; seven times is for ever.
TEST(WavetableOscillator, PlaysTheSlicesOfASample)
{
    const OscillatorPlayer::Shape low = [](double x) { return 0.2 * std::sin(2. * M_PI * x); };
    const OscillatorPlayer::Shape high = [](double x) { return 0.8 * std::sin(2. * M_PI * x); };
    const struct
    {
        // The sample ends after this many cycles. For the endless case it is merely the length of
        // the rendering, 20 cycles.
        int voices, cycles;
    } cases[] = {{1, 4}, {2, 9}, {7, 20}};
    for (const auto& c : cases) {
        OscillatorPlayer player(ot_wavetable);
        OscillatorPlayer::build(player.slot.wt, {low, low, high, low}, WavetableHeader::one_shot_sample);
        player.set_int(unison_voices, c.voices);
        const double cycle = OscillatorPlayer::rate / frequency_of(69.);
        player.play(69.f, int(20. * cycle) / BLOCK_SIZE_OVERSAMPLED);
        auto peak_in_cycle = [&](int number) {
            // Looks at one cycle's length, 6 samples late, so that the passage from the slice
            // before does not count.
            const auto start = player.left.begin() + std::ptrdiff_t(number * cycle) + 6;
            return *std::max_element(start, start + std::ptrdiff_t(cycle));
        };
        EXPECT_NEAR(peak_in_cycle(0), 0.2f, 0.02f);
        // The third of the four slices is the loud one, so the peak in cycle 2 proves that they
        // come in order.
        EXPECT_NEAR(peak_in_cycle(2), 0.8f, 0.05f);
        EXPECT_GT(peak_in_cycle(c.cycles - 2), 0.15f) << c.voices;
        // Leaves out the endless case, which has no silence to find and whose cycle 21 would lie
        // beyond the rendered samples.
        if (c.cycles < 18) {
            EXPECT_LT(peak_in_cycle(c.cycles + 1), 0.02f) << c.voices;
        }
    }
}

TEST(AudioInputOscillator, BalancesAndMixes)
{
    const struct
    {
        int scene;
        // Channel c scales left by 1 - c and right by 1 + c, then the gain in dB applies: 0.5 and
        // 6 dB make 0.1 * 0.5 * 2 = 0.1 and 0.2 * 1.5 * 2 = 0.6. Mix blends the two sources: at
        // 0.5, left is (0.1 + 0.4) / 2 = 0.25. Mono is the sum of both sides.
        float channel, gain, scene_a_channel, scene_a_gain, mix;
        float left, right, mono;
    } cases[] = {
        {0, 0.f, 0.f, 0.f, 0.f, 0.f, 0.1f, 0.2f, 0.3f},  {0, -1.f, 0.f, 0.f, 0.f, 0.f, 0.2f, 0.f, 0.2f},
        {0, 0.5f, 6.f, 0.f, 0.f, 0.f, 0.1f, 0.6f, 0.7f}, {1, 0.f, 0.f, 0.f, 0.f, 0.f, 0.1f, 0.2f, 0.3f},
        {1, 0.f, 0.f, 0.f, 0.f, 1.f, 0.4f, 0.8f, 1.2f},  {1, 0.f, 0.f, 0.f, 0.f, 0.5f, 0.25f, 0.5f, 0.75f},
        {1, 0.f, 0.f, 1.f, -6.f, 1.f, 0.f, 0.8f, 0.8f},
    };
    for (const auto& c : cases)
        for (const bool stereo : {true, false}) {
            OscillatorPlayer player(ot_audio_input);
            SoundContext& context = player.context;
            // This slot lies in the patch, in the scene under test, and is not the player's own.
            // Its type has to be set before it is declared with defaults.
            OscillatorStorage& slot = context.get_patch().scene[c.scene].osc[0];
            slot.type.value.i = ot_audio_input;
            declare_oscillator(slot, {.set_defaults = true});
            const float settings[] = {c.channel, c.gain, c.scene_a_channel, c.scene_a_gain, c.mix};
            // The oscillator gets its settings from the values handed to create_oscillator, so
            // they are written there, at each parameter's scene_index, and not into the slot.
            for (int i = 0; i < 5; ++i) player.values[slot.p[i].scene_index].f = settings[i];
            std::fill_n(context.audio_in[0], BLOCK_SIZE_OVERSAMPLED, 0.1f);
            std::fill_n(context.audio_in[1], BLOCK_SIZE_OVERSAMPLED, 0.2f);
            std::fill_n(context.audio_other_scene[0], BLOCK_SIZE_OVERSAMPLED, 0.4f);
            std::fill_n(context.audio_other_scene[1], BLOCK_SIZE_OVERSAMPLED, 0.8f);

            const auto input = create_oscillator(ot_audio_input, &context, &slot, player.values);
            EXPECT_EQ(context.active_audio_input_oscillators, 1);
            input->init(60.f);
            input->render_block(60.f, 0.f, stereo);
            // The inputs are constant over the block, so the first sample is enough. In mono the
            // left output carries the sum.
            EXPECT_NEAR(input->output_left[0], stereo ? c.left : c.mono, 0.005f) << c.channel << " " << c.mix;
            if (stereo) {
                EXPECT_NEAR(input->output_right[0], c.right, 0.005f) << c.channel << " " << c.mix;
            }
        }
}

// Before there were cuts, nothing was cut.
TEST(OldPatches, HaveNoCuts)
{
    const struct
    {
        // The last two numbers are the positions of the cuts, which differ from type to type.
        int type, low_cut, high_cut;
    } types[] = {{ot_sample_hold, 2, 3}, {ot_audio_input, 5, 6}, {ot_window, 3, 4}};
    for (const auto& t : types)
        for (const int revision : {12, 13}) {
            OscillatorPlayer player(t.type);
            Parameter &low = player.slot.p[t.low_cut], &high = player.slot.p[t.high_cut];
            low.deactivated = high.deactivated = false;
            // Active cuts at 0 are what a wrong upgrade would leave. From revision 12 they must
            // come out switched off and moved to the ends of their ranges, where they would cut
            // least; from 13 they stay.
            low.value.f = high.value.f = 0.f;
            declare_oscillator(player.slot, {.upgrade_from_revision = revision});
            EXPECT_EQ(low.deactivated && high.deactivated, revision == 12) << t.type;
            EXPECT_EQ(low.value.f == low.min_value.f && high.value.f == high.max_value.f, revision == 12)
                << t.type;
        }
}

TEST(OldPatches, StartSingleGrainsFromTheBeginning)
{
    for (const int revision : {15, 16})
        for (const int voices : {1, 2}) {
            OscillatorPlayer player(ot_window);
            player.slot.retrigger.value.b = false;
            player.set_int(unison_voices, voices);
            declare_oscillator(player.slot, {.upgrade_from_revision = revision});
            // Of the four combinations only revision 15 with one voice switches retrigger on. Two
            // voices or a later revision keep the false set above.
            EXPECT_EQ(player.slot.retrigger.value.b, revision == 15 && voices == 1);
        }
}

TEST(WindowOscillator, FinishesAGrainBeforeItChanges)
{
    OscillatorPlayer steady(ot_window), changing(ot_window);
    const int cycle = int(OscillatorPlayer::rate / frequency_of(48.));
    steady.play(48.f, 20);
    changing.play(48.f, 1);
    // Both knobs move after one block, in the middle of the first grain. The first cycle must
    // still equal the steady one bit for bit, and the change has to show an eighth into the next.
    changing.set(1, 12.f);
    changing.set(0, 1.f);
    changing.play(48.f, 19);
    EXPECT_TRUE(std::equal(steady.left.begin(), steady.left.begin() + cycle, changing.left.begin()));
    EXPECT_GT(std::fabs(steady.left[cycle + cycle / 8] - changing.left[cycle + cycle / 8]), 0.05f);
}

// A plain sample comes in slices, which high notes read in halved copies.
TEST(WindowOscillator, PlaysSamplesOnAllKeys)
{
    const OscillatorPlayer::Shape sine = [](double x) { return std::sin(2. * M_PI * x); };
    // Covers six octaves, from 65 Hz to 4186 Hz. Full amplitude within 2 percent is asked
    // everywhere, so neither the joins between slices nor the halved copies may cost level.
    for (const float note : {36.f, 60.f, 84.f, 108.f}) {
        OscillatorPlayer player(Sound{"open window", ot_window, {{2, 8}}});
        OscillatorPlayer::build(player.slot.wt, {sine, sine}, WavetableHeader::one_shot_sample);
        player.play(note, 500);
        EXPECT_NEAR(partial(player.left, frequency_of(note)).amplitude, 1., 0.02) << note;
    }
}

// Types of later versions, and windows that are missing.
TEST(CreateOscillator, PlaysASineWhereItHasNothingBetter)
{
    for (const int type : {-1, int(n_osc_types), int(ot_window)}) {
        OscillatorPlayer player(ot_sine);
        player.context.window_wavetable.copy_from({});
        // The type is replaced after the player has declared its slot as a sine, so only the
        // creation of the note sees the odd value. For ot_window it is the emptied window table
        // that forces the sine.
        player.slot.type.value.i = type;
        player.play(69.f, 100);
        EXPECT_NEAR(partial(player.left, 440.).amplitude, 1., 0.01) << type;
    }
}
}
