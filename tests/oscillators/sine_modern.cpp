/*
 * Tests the sine and the modern oscillator by rendering notes and comparing them with a formula, a
 * measured spectrum or a second rendering. Knobs are set on an OscillatorPlayer first, play() then
 * appends samples to player.left, and tests that need only the later part clear it in between.
 * Further tests render nothing: they look at the parameters after an upgrade from an old revision,
 * or at a parameter's label.
 */
#include "../support/oscillator_player.h"
#include "common/oscillators/modern_oscillator.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
// Positions in slot.p for the sine. The next enum numbers the same positions for the modern
// oscillator, so 3 is low_cut in one and width in the other; take care to use the names that
// belong to the type being played.
enum Sine
{
    shape,
    feedback,
    behavior,
    low_cut,
    high_cut
};
enum Modern
{
    saw,
    pulse,
    third_wave,
    width,
    sync
};
enum Both
{
    unison_detune = 5,
    unison_voices
};

// Runs over the length of a, so b must be at least as long. Two empty vectors give 0.
float peak_difference(const std::vector<float>& a, const std::vector<float>& b)
{
    float largest = 0.f;
    for (std::size_t i = 0; i < a.size(); ++i) largest = std::max(largest, std::abs(a[i] - b[i]));
    return largest;
}

// Every sample turns its predecessor's value into phase: by itself, or squared for negative amounts.
TEST(SineOscillator, FeedsBack)
{
    // All three cases come to a strength of 0.7: the extended range makes 4 * 0.175 = 0.7, and the
    // sign only chooses between the plain and the squared value.
    for (const auto& [amount, is_extended] : {std::pair{0.7f, false}, {-0.7f, false}, {0.175f, true}}) {
        OscillatorPlayer player(ot_sine);
        player.set(feedback, amount);
        player.slot.p[feedback].extend_range = is_extended; // four times as far
        player.play(60.f, 20);
        double last = 0.;
        for (size_t i = 0; i < player.left.size(); ++i) {
            const double fed_back = 0.7 * (amount < 0.f ? last * last : last);
            // The phase is computed afresh from i, so the feedback shifts only this sample and
            // does not add up. What carries over is the last output, which starts at 0.
            last = std::sin(2. * M_PI * frequency_of(60.) / OscillatorPlayer::rate * double(i) + fed_back);
            ASSERT_NEAR(player.left[i], last, 1e-3) << i;
        }
    }
}

TEST(SineAndModern, AreModulatedInPhase)
{
    // A steady source moves the phase by 16 cycles times the cube of the depth: here by a quarter.
    alignas(16) float steady[BLOCK_SIZE_OVERSAMPLED];
    std::fill_n(steady, BLOCK_SIZE_OVERSAMPLED, 1.f);
    for (const int type : {ot_sine, ot_modern}) {
        OscillatorPlayer plain(type), modulated(type);
        modulated.fm_source = steady;
        modulated.fm_depth = 0.25f;
        plain.play(69.f, 300);
        modulated.play(69.f, 300);
        const double shift = partial(modulated.left, 440.).phase - partial(plain.left, 440.).phase;
        // Phases are known only up to whole turns. The remainder brings the shift to the nearest
        // one: a difference of -0.75 cycles counts as 0.25.
        EXPECT_NEAR(std::remainder(shift / (2. * M_PI), 1.), 0.25, 1e-3) << type;
    }
    // In the old behaviour it adds up from sample to sample, so the pitch rises.
    OscillatorPlayer old(ot_sine);
    old.set_int(behavior, 0);
    old.fm_source = steady;
    old.fm_depth = 0.01f;
    old.play(69.f, 600);
    // Here the depth counts directly as radians per sample, without the cube. At 96000 samples a
    // second, 0.01 adds 0.01 / (2 pi) * 96000, about 153 Hz, to the 440.
    const double expected = 440. + 0.01 / (2. * M_PI) * OscillatorPlayer::rate;
    EXPECT_NEAR(measure_frequency(old.left, expected), expected, 0.01);
}

TEST(SineOscillator, OldSoundsRunBackwardsWithoutModulation)
{
    for (const int new_behavior : {0, 1}) {
        OscillatorPlayer player(ot_sine);
        player.set_int(shape, 4);
        player.set_int(behavior, new_behavior);
        player.play(60.f, 1);
        // Sample 20 lies early in the first cycle of middle C, where the direction shows clearly.
        // The factor turns the old behaviour's negative value round, so one limit serves both
        // cases.
        EXPECT_GT(player.left[20] * (new_behavior ? 1.f : -1.f), 0.1f);
    }
}

// Voices that start together would begin with a click as loud as all of them.
TEST(SineOscillator, UnisonFadesIn)
{
    for (const int new_behavior : {0, 1}) {
        OscillatorPlayer player(ot_sine);
        player.set_int(shape, 17); // begins at full level
        player.set_int(behavior, new_behavior);
        player.set_int(unison_voices, 4);
        player.play(36.f, 2);
        // The level grows from 0.5 to 1.4 within 70 samples. The loop below makes sure that it
        // does so gradually, as a voice that came in at full level would make a step of more than
        // 0.05.
        EXPECT_NEAR(player.left[0], 0.5f, 0.01f);
        EXPECT_NEAR(player.left[70], 1.4f, 0.02f); // all four
        for (size_t i = 1; i < player.left.size(); ++i)
            ASSERT_LT(std::fabs(player.left[i] - player.left[i - 1]), 0.05f);
    }
}

TEST(SineOscillator, Cuts)
{
    // The levels fit cuts counted in semitones from note 69 with a slope of 12 dB per octave. A
    // low cut at 24 lies at note 93, four octaves above note 45, which makes -48 dB. In the 0 dB
    // cases the note is two or three octaves on the passing side.
    const struct
    {
        int cut;
        float semitones, note;
        double level;
    } cases[] = {{low_cut, 24.f, 45.f, -48.},
                 {low_cut, -24.f, 69.f, 0.},
                 {high_cut, -24.f, 93.f, -48.},
                 {high_cut, 36.f, 69.f, 0.}};
    for (const bool stereo : {false, true})
        for (const auto& c : cases) {
            OscillatorPlayer player(ot_sine);
            player.stereo = stereo;
            // A cut has no effect while it is deactivated, so setting its value alone would not be
            // enough.
            player.slot.p[c.cut].deactivated = false;
            player.set(c.cut, c.semitones);
            player.start(c.note);
            player.play(c.note, 100);
            // The first 100 blocks are thrown away so that the filter's settling does not enter
            // the level.
            player.left.clear();
            player.right.clear();
            player.play(c.note, 200);
            // A full sine has an rms of 0.707, so the factor of sqrt(2) makes it 0 dB.
            EXPECT_NEAR(decibels(rms(player.left) * std::sqrt(2.)), c.level, 1.5)
                << c.cut << " " << c.semitones;
            if (stereo) {
                EXPECT_FLOAT_EQ(player.left.back(), player.right.back());
            }
        }
}

TEST(SineOscillator, HasNoThumpWhenTheLowCutFalls)
{
    OscillatorPlayer player(ot_sine);
    player.slot.p[low_cut].deactivated = false;
    player.set(low_cut, 50.f);
    player.play(45.f, 100);
    // The cut drops by 110 semitones under the sounding note. Nothing is cleared, so the limit
    // below covers the time before, during and after the drop.
    player.set(low_cut, -60.f);
    player.play(45.f, 200);
    for (const float x : player.left) ASSERT_LT(std::fabs(x), 1.5f);
}

// With sync the tone starts anew with every second cycle of the note: only multiples of half its frequency.
TEST(ModernOscillator, SyncsToTheNote)
{
    for (const float interval : {7.f, 19.3f}) {
        OscillatorPlayer player(ot_modern);
        player.set(sync, interval);
        player.play(69.f, 300);
        double power = 0.;
        // A partial of amplitude a has the power a * a / 2. If the multiples of 220 Hz together
        // hold as much as the whole signal, nothing is left for frequencies in between.
        for (int n = 1; n < 200; ++n) power += std::pow(partial(player.left, 220. * n).amplitude, 2.) / 2.;
        EXPECT_NEAR(std::sqrt(power) / rms(player.left), 1., 0.01) << interval;

        // The strongest partial lies near the tone's own pitch.
        int strongest = 1;
        for (int n = 2; n < 40; ++n)
            if (partial(player.left, 220. * n).amplitude > partial(player.left, 220. * strongest).amplitude)
                strongest = n;
        // Partials lie 220 Hz apart, so the nearest can miss the pitch by up to 110. For 7
        // semitones, 660 Hz meets 659; for 19.3, the nearest to 1342 Hz is 1320.
        EXPECT_NEAR(220. * strongest, frequency_of(69. + interval), 120.);
    }
}

TEST(SineOscillator, BringsOldPatchesUpToDate)
{
    const struct
    {
        // Shapes are renumbered up to revision 12: 4 becomes 0 in revision 9 and 1 in 10 and 11,
        // while in 12 shape 19 stays and 20 becomes 0. Feedback is dropped before 11, both cuts
        // are switched off before 13, and retrigger is forced on in the older rows but left alone
        // in 16.
        int revision, old_shape, shape;
        float feedback;
        int behavior, feedback_type;
        bool cuts_active, retrigger;
    } cases[] = {
        {9, 4, 0, 0.f, 0, ct_percent_extend_four, false, true},
        {10, 4, 1, 0.f, 0, ct_percent_extend_four, false, true},
        {11, 4, 1, 0.25f, 1, ct_percent_extend_four, false, true},
        {12, 19, 19, 0.25f, 1, ct_percent_extend_four, false, true},
        {12, 20, 0, 0.25f, 1, ct_percent_extend_four, false, true},
        {13, 4, 4, 0.25f, 1, ct_percent_bipolar_extend_four, true, true},
        {16, 4, 4, 0.25f, 1, ct_percent_bipolar_extend_four, true, false},
    };
    for (const auto& c : cases) {
        OscillatorPlayer player(ot_sine);
        player.set_int(shape, c.old_shape);
        player.set(feedback, 0.25f);
        player.slot.p[low_cut].deactivated = player.slot.p[high_cut].deactivated = false;
        // Feedback, cuts and retrigger are given values that the upgrade has to change for old
        // revisions, so a missing step shows. This must come before declare_oscillator, which
        // works on what it finds in the slot.
        player.slot.retrigger.value.b = false;
        declare_oscillator(player.slot, {.upgrade_from_revision = c.revision});
        const Parameter* p = player.slot.p;
        EXPECT_EQ(p[shape].value.i, c.shape) << c.revision;
        EXPECT_EQ(p[feedback].value.f, c.feedback) << c.revision;
        EXPECT_EQ(p[feedback].control_type, c.feedback_type) << c.revision;
        EXPECT_EQ(p[behavior].value.i, c.behavior) << c.revision;
        EXPECT_EQ(!p[low_cut].deactivated, c.cuts_active) << c.revision;
        EXPECT_EQ(!p[high_cut].deactivated, c.cuts_active) << c.revision;
        EXPECT_EQ(player.slot.retrigger.value.b, c.retrigger) << c.revision;
    }
}

TEST(SineOscillator, GetsBrighterWithThePatchUnlessThatIsOld)
{
    const auto treble = [](bool has_character) {
        OscillatorPlayer player(ot_sine);
        // The character is bright in both runs, and only the flag differs. Without it note 120
        // keeps the 0.707 of a plain sine; with it the level must rise by at least 1 dB.
        player.context.get_patch().character.value.i = 2; // bright
        player.context.get_patch().sines_have_character = has_character;
        player.play(120.f, 300);
        return rms(player.left);
    };
    EXPECT_NEAR(treble(false), std::sqrt(0.5), 0.01);
    EXPECT_GT(treble(true), 0.8);
}

TEST(ModernOscillator, TheSubOscillatorMayIgnoreSync)
{
    const auto render = [](float semitones, int mode) {
        OscillatorPlayer player(ot_modern);
        // With the sawtooth at 0 and the third wave at 1, the sub-oscillator is what the
        // comparison hears. The first check shows that sync changes it at all, without which the
        // second would prove nothing.
        player.set(saw, 0.f);
        player.set(third_wave, 1.f);
        player.set(sync, semitones);
        player.slot.p[third_wave].deform_type = ModernOscillator::sub_oscillator | mode;
        player.play(60.f, 20);
        return player.left;
    };
    const std::vector<float> plain = render(0.f, 0);
    EXPECT_GT(peak_difference(render(7.f, 0), plain), 0.1f);
    EXPECT_LT(peak_difference(render(7.f, ModernOscillator::sub_ignores_sync), plain), 1e-4f);
}

TEST(ModernOscillator, ThirdWaveIsNamedAfterItsMode)
{
    OscillatorPlayer player(ot_modern);
    // The low bits choose the wave. Adding 1024 appends "Sub" to the name, while 2048 must leave
    // it as it is.
    const std::pair<int, const char*> names[] = {
        {0, "Triangle"}, {1, "Square"}, {2, "Sine"}, {1024 + 1, "Square Sub"}, {2048 + 2, "Sine"}};
    for (const auto& [mode_word, name] : names) {
        player.slot.p[third_wave].deform_type = mode_word;
        EXPECT_EQ(player.slot.p[third_wave].get_label(), name);
    }
}
}
