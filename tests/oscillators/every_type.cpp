/*
 * Runs the same checks over many oscillator types: tuning, harmonics, aliases, unison, wild
 * modulation, jumping settings, retriggering and drift. A test takes a Sound, which names a type
 * and the settings that differ from its defaults, builds a fresh OscillatorPlayer from it, plays
 * some blocks and measures the recorded channels. Playing adds to the recording and a start begins
 * a new one, so a change made between two calls of play leaves a seam that can be examined. The
 * settings are numbered, and a number means different things for different types.
 */
#include "../support/oscillator_player.h"

#include <gtest/gtest.h>

#include <algorithm>

// What all types have in common, in tables with a row for each sound.

namespace
{
constexpr int unison_detune = 5, unison_voices = 6; // where all types have them

std::string describe(const Sound& sound, double number)
{
    return std::string(sound.name) + " " + std::to_string(number);
}

TEST(EveryOscillator, IsInTune)
{
    const Sound sounds[] = {
        {"classic", ot_classic}, {"classic in sync", ot_classic, {{4, 7.3f}}},
        {"sine", ot_sine},       {"old sine", ot_sine, {{2, 0}}},
        {"modern", ot_modern},   {"FM2", ot_fm2, {{0, 0.3f}, {6, 0.3f}}},
        {"FM3", ot_fm3},         {"alias", ot_alias},
    };
    for (const Sound& sound : sounds)
        for (const float note : {24.f, 45.5f, 69.f, 96.f, 120.f}) {
            OscillatorPlayer player(sound);
            player.play(note, 1500);
            const double frequency = measure_frequency(player.left, frequency_of(note));
            // The difference is in cents, 1200 to the octave, so one bound fits low and high notes
            // alike. A hundredth of a cent is about 0.0025 Hz at 440 Hz.
            EXPECT_NEAR(1200. * std::log2(frequency / frequency_of(note)), 0., 0.01) << describe(sound, note);
        }
}

TEST(EveryOscillator, HasTheHarmonicsOfItsWave)
{
    const double pi = M_PI;
    // The number counts in multiples of 440 Hz, so 0.5 is an octave below the note. Amplitudes
    // come from Fourier series: a sawtooth of height 1 has 1/(pi n), and a pulse of width d has
    // 2/(pi n) times sin(pi n d). For a width of 0.25 that is sqrt(2)/pi at n = 1, 1/pi at n = 2
    // and nothing at n = 4. Between two tables the mean is expected: a sine with 1 and a sawtooth
    // with 2/pi give 0.5 + 1/pi.
    const struct
    {
        Sound sound;
        double number, amplitude;
    } harmonics[] = {
        {{"classic sawtooth", ot_classic}, 1, 1. / pi},
        {{"classic sawtooth", ot_classic}, 4, 0.25 / pi},
        {{"classic pulse", ot_classic, {{0, -1.f}, {1, 0.25f}}}, 1, std::sqrt(2.) / pi},
        {{"classic pulse", ot_classic, {{0, -1.f}, {1, 0.25f}}}, 2, 1. / pi},
        {{"classic pulse", ot_classic, {{0, -1.f}, {1, 0.25f}}}, 4, 0.},
        {{"classic octave", ot_classic, {{0, 1.f}}}, 1, 0.},
        {{"classic octave", ot_classic, {{0, 1.f}}}, 2, 1. / pi},
        {{"classic sub square", ot_classic, {{3, 1.f}}}, 0.5, 2. / pi},
        {{"classic sub square", ot_classic, {{3, 1.f}}}, 1, 0.},
        {{"classic with uneven pulses", ot_classic, {{0, -1.f}, {2, 0.25f}}}, 0.5, std::sqrt(2.) / pi},
        {{"wavetable sine", ot_wavetable}, 1, 1.},
        {{"wavetable sine", ot_wavetable}, 2, 0.},
        {{"wavetable sawtooth", ot_wavetable, {{0, 0.5f}}}, 3, 2. / (3. * pi)},
        {{"between two tables", ot_wavetable, {{0, 0.25f}}}, 1, 0.5 + 1. / pi},
        {{"last wavetable", ot_wavetable, {{0, 1.f}}}, 3, 4. / (3. * pi)},
        {{"wavetable an octave up", ot_wavetable, {{3, 12.f}}}, 1, 4. / (3. * pi)},
        {{"wavetable an octave up", ot_wavetable, {{3, 12.f}}}, 2, 0.5},
        {{"saturated wavetable", ot_wavetable, {{0, 0.5f}, {2, 1.f}}}, 1, 1.2602},
        {{"wavetable skewed up", ot_wavetable, {{1, 0.5f}}}, 2, 0.125},
        {{"window open", ot_window, {{2, 8}}}, 1, 1.},
        {{"window open", ot_window, {{0, 0.5f}, {2, 8}}}, 3, 2. / (3. * pi)},
        {{"window open, an octave up", ot_window, {{1, 12.f}, {2, 8}}}, 2, 1.},
        {{"triangular window", ot_window}, 1, 0.5},
        {{"triangular window", ot_window}, 2, 16. / (9. * pi * pi)},
        {{"noise that swings", ot_sample_hold, {{0, 1.f}}}, 1, 2. / pi},
        {{"noise that swings", ot_sample_hold, {{0, 1.f}, {1, 0.25f}}}, 2, 1. / pi},
        {{"sine", ot_sine}, 1, 1.},
        {{"sine", ot_sine}, 2, 0.},
        {{"sine", ot_sine}, 3, 0.},
        {{"half sine", ot_sine, {{0, 2}}}, 1, 0.5},
        {{"half sine", ot_sine, {{0, 2}}}, 2, 2. / (3. * pi)},
        {{"half sine", ot_sine, {{0, 2}}}, 3, 0.},
        {{"square less sine", ot_sine, {{0, 17}}}, 1, 4. / pi - 1.},
        {{"square less sine", ot_sine, {{0, 17}}}, 3, 4. / (3. * pi)},
        {{"modern sawtooth", ot_modern, {{0, 1.f}}}, 1, 1. / pi},
        {{"modern sawtooth", ot_modern, {{0, 1.f}}}, 10, 0.1 / pi},
        {{"modern square pulse", ot_modern, {{0, 0.f}, {1, 1.f}}}, 1, 2. / pi},
        {{"modern square pulse", ot_modern, {{0, 0.f}, {1, 1.f}}}, 2, 0.},
        {{"modern quarter pulse", ot_modern, {{0, 0.f}, {1, 1.f}, {3, 0.25f}}}, 2, 1. / pi},
        {{"modern quarter pulse", ot_modern, {{0, 0.f}, {1, 1.f}, {3, 0.25f}}}, 4, 0.},
        {{"modern triangle", ot_modern, {{0, 0.f}, {2, 1.f}}}, 1, 4. / (pi * pi)},
        {{"modern triangle", ot_modern, {{0, 0.f}, {2, 1.f}}}, 3, 4. / (9. * pi * pi)},
        {{"modern square", ot_modern, {{0, 0.f}, {2, 1.f, 1}}}, 5, 0.4 / pi},
        {{"modern parabolic sine", ot_modern, {{0, 0.f}, {2, 1.f, 2}}}, 1, 16. / (pi * pi * pi)},
        {{"modern parabolic sine", ot_modern, {{0, 0.f}, {2, 1.f, 2}}}, 3, 16. / (27. * pi * pi * pi)},
        {{"modern sub square", ot_modern, {{0, 0.f}, {2, 1.f, 1024 + 1}}}, 0.5, 2. / pi},
        {{"modern sub square", ot_modern, {{0, 0.f}, {2, 1.f, 1024 + 1}}}, 1, 0.},
        {{"modern of a later version", ot_modern, {{0, 1.f}, {2, 1.f, 9}}}, 1, 0.},
    };
    // In the modern rows a third number in a setting picks the wave: 1 is the square and 2 the
    // parabolic sine. Adding 1024 puts it an octave lower, so the sub square has a partial at 0.5
    // and none at 1. With the unknown number 9 nothing may be heard at the fundamental, although
    // the sawtooth is turned up.
    for (const auto& h : harmonics) {
        OscillatorPlayer player(h.sound);
        player.play(69.f, 600);
        player.left.erase(player.left.begin(),
                          player.left.begin() + 6400); // the notes of some begin with a thump
        // The fixed part of the tolerance serves the rows that expect 0, where one percent would
        // allow nothing. For 1/pi the two together allow about 0.0033.
        EXPECT_NEAR(partial(player.left, h.number * 440.).amplitude, h.amplitude, 1e-4 + 0.01 * h.amplitude)
            << describe(h.sound, h.number);
    }
}

// The highest alias below 20 kHz against the fundamental.
double worst_alias(const std::vector<float>& signal, double frequency)
{
    const double rate = OscillatorPlayer::rate;
    double worst = 0.;
    // Begins with the first harmonic above half the rate, since those below it are not folded, and
    // stops at three times the rate.
    for (int n = int(rate / 2. / frequency) + 1; n * frequency < 3. * rate; ++n) {
        // Folds the harmonic back to where it is heard. At 96000 samples a second one at 100000 Hz
        // appears at 4000 Hz, and one at 92000 Hz does too, because the sign is dropped.
        const double alias = std::fabs(std::remainder(n * frequency, rate));
        const double from_harmonic = std::fabs(std::remainder(alias, frequency));
        // An alias within 8 Hz of a true harmonic is skipped, as the harmonic itself would be
        // measured in its place.
        if (alias < 20000. && from_harmonic > 8.) worst = std::max(worst, partial(signal, alias).amplitude);
    }
    return decibels(worst / partial(signal, frequency).amplitude);
}

TEST(EveryOscillator, KeepsAliasesDown)
{
    const struct
    {
        Sound sound;
        double limits[4]; // dB at C1, C3, C5 and C7, a little off
    } cases[] = {
        {{"classic sawtooth", ot_classic}, {-85., -85., -85., -85.}},
        {{"wavetable sawtooth", ot_wavetable, {{0, 0.5f}}}, {-60., -60., -60., -60.}},
        {{"window over a sawtooth", ot_window, {{0, 0.5f}, {2, 1}}}, {-60., -60., -60., -60.}},
        {{"modern sawtooth", ot_modern}, {-90., -77., -65., -54.}},
    };
    // The order matches the four limits of each row. Notes exactly in tune could put aliases on
    // top of harmonics, where worst_alias does not look.
    const float notes[] = {24.f, 48.2f, 72.f, 96.5f};
    for (const auto& c : cases)
        for (int i = 0; i < 4; ++i) {
            OscillatorPlayer player(c.sound);
            player.play(notes[i], 600);
            const double alias = worst_alias(player.left, frequency_of(notes[i]));
            EXPECT_LT(alias, c.limits[i]) << describe(c.sound, notes[i]);
            // Writes the measured value into the test report even when the test passes, so a slow
            // loss of quality can be seen before a limit is reached.
            RecordProperty(std::string(c.sound.name) + " " + std::to_string(int(notes[i])),
                           std::to_string(alias));
        }
}

TEST(EveryOscillator, KeepsLevelAndBalanceInUnison)
{
    const Sound sounds[] = {
        {"classic", ot_classic},
        {"wavetable", ot_wavetable},
        {"window", ot_window, {{2, 8}}},
        {"noise that swings", ot_sample_hold, {{0, 1.f}}},
        {"sine", ot_sine},
        {"sine with feedback", ot_sine, {{1, 0.2f}}},
        {"modern", ot_modern},
    };
    for (const Sound& sound : sounds) {
        double alone = 0.;
        for (const int voices : {1, 2, 5, 16}) {
            OscillatorPlayer player(sound);
            // The voices then begin at phases that differ from start to start, as
            // StartsAlikeWhenItRetriggers shows, so the bounds below have to leave room for
            // chance.
            player.slot.retrigger.value.b = false;
            player.stereo = true;
            player.set_int(unison_voices, voices);
            player.set(unison_detune, 0.3f);
            player.play(69.f, 3000);
            const double left = rms(player.left), right = rms(player.right);
            // One voice has to stay first in the list, because the larger numbers are measured
            // against its level.
            if (voices == 1) alone = left;
            EXPECT_NEAR(decibels(left / right), 0., voices > 2 ? 1.5 : 0.1) << describe(sound, voices);
            // The power of both channels is averaged and compared with the single voice: if left
            // and right are each as loud as that voice, the result is 0 dB. Balance between the
            // channels is the business of the line above.
            EXPECT_NEAR(decibels(std::hypot(left, right) / std::sqrt(2.) / alone), 0., voices > 2 ? 2.5 : 3.2)
                << describe(sound, voices);
            // The outer voices lie at the ends of the spread.
            if (voices == 2) {
                // With two voices each channel holds just one of them, so its frequency can be
                // measured alone. A detune of 0.3 puts them 0.3 semitones to either side of 69,
                // the lower one on the right.
                EXPECT_NEAR(measure_frequency(player.right, frequency_of(68.7)), frequency_of(68.7), 0.01);
                EXPECT_NEAR(measure_frequency(player.left, frequency_of(69.3)), frequency_of(69.3), 0.01);
            }
        }
    }
}

// Whatever the modulator sends, the next clean block is clean again.
TEST(EveryOscillator, SurvivesEveryModulationAndPitch)
{
    // The limits follow from how loud a type can get: the alias waves reach about 0.5 and the
    // sines 1, each with a little room, while sync and saturation need more.
    const struct
    {
        Sound sound;
        float limit;
    } cases[] = {
        {{"classic in sync", ot_classic, {{4, 40.f}}}, 50.f},
        {{"bent wavetable", ot_wavetable, {{1, 1.f}, {2, 1.f}, {3, 60.f}, {4, -1.f}}}, 3.f},
        {{"window", ot_window, {{1, 60.f}}}, 1.5f},
        {{"noise in sync", ot_sample_hold, {{0, 1.f}, {4, 40.f}}}, 3.f},
        {{"sine with feedback", ot_sine, {{1, 4.f}}}, 1.01f},
        {{"old sine", ot_sine, {{1, 4.f}, {2, 0}}}, 1.01f},
        {{"modern in sync", ot_modern, {{4, 40.f}}}, 1.01f},
        {{"FM2", ot_fm2, {{0, 1.f}, {6, 1.f}}}, 1.01f},
        {{"FM3", ot_fm3, {{0, 1.f}, {1, 32.f}, {4, 1.f}, {5, 70.f}, {6, -1.f}}}, 1.01f},
        {{"string", ot_string}, 1.1f},
        {{"alias", ot_alias, {{1, 1.f}, {4, 3.f}}}, 0.51f},
    };
    // One buffer serves all cases and is filled anew, so the pointer that the player holds stays
    // valid while the values behind it change.
    alignas(16) float source[BLOCK_SIZE_OVERSAMPLED];
    for (const auto& c : cases)
        for (const float pitch : {-400.f, 60.f, 300.f})
            for (const float value : {NAN, INFINITY, -1e30f, 1e9f}) {
                OscillatorPlayer player(c.sound);
                player.fm_source = source;
                player.fm_depth = 1.f;
                std::fill_n(source, BLOCK_SIZE_OVERSAMPLED, value);
                player.play(pitch, 2);
                // The source turns harmless here while the oscillator keeps its phases and
                // feedback. A NaN stored in one of them would show up again in the following
                // blocks.
                std::fill_n(source, BLOCK_SIZE_OVERSAMPLED, 0.1f);
                player.play(pitch, 2);
                // A NaN fails this as well, since a comparison with it is false.
                for (const float x : player.left)
                    ASSERT_LT(std::fabs(x), c.limit) << describe(c.sound, pitch) << " " << value;
            }
}

// Of smooth waves: far above their own curves where something steps.
double sharpest_corner(const std::vector<float>& x, size_t from)
{
    double sharpest = 0.;
    // Takes the fourth difference, with weights 1, -4, 6, -4, 1. A step of height h gives up to
    // 3h, so 0.1 shows as 0.3. A sine at note 50 gives only about 1e-8 of its amplitude at 96000
    // samples a second. The loop begins four samples late because it looks back that far.
    for (size_t i = from + 4; i < x.size(); ++i)
        sharpest = std::max(
            sharpest, std::fabs(x[i] - 4. * x[i - 1] + 6. * x[i - 2] - 4. * x[i - 3] + double(x[i - 4])));
    return sharpest;
}

TEST(EveryOscillator, DoesNotClickWhenASettingJumps)
{
    // Replaces the tables with a single cosine, which stands at 1 where a sine stands at 0.
    // Without a crossfade the swap would therefore be a clear step at most places of the wave.
    const auto change_table = [](OscillatorPlayer& player) {
        const OscillatorPlayer::Shape cosine = [](double x) { return std::cos(2. * std::numbers::pi * x); };
        OscillatorPlayer::build(player.slot.wt, {cosine});
    };
    const struct
    {
        Sound sound;
        // A plain function pointer, so the lambdas in the rows cannot capture anything and get
        // what they need from the player.
        void (*change)(OscillatorPlayer&);
    } cases[] = {
        {{"sine, another shape", ot_sine, {{0, 12}}}, [](auto& player) { player.set_int(0, 0); }},
        {{"sine, the other feedback", ot_sine, {{1, 1.f}}}, [](auto& player) { player.set(1, -1.f); }},
        {{"sine, the new behavior", ot_sine, {{1, 1.f}, {2, 0}}}, [](auto& player) { player.set_int(2, 1); }},
        {{"FM3, the other feedback", ot_fm3, {{6, -1.f}}}, [](auto& player) { player.set(6, 1.f); }},
        {{"sine, low cut on", ot_sine, {{3, 0.f}}},
         [](auto& player) { player.slot.p[3].deactivated = false; }},
        {{"window, high cut on", ot_window, {{2, 8}, {4, 0.f}}},
         [](auto& player) { player.slot.p[4].deactivated = false; }},
        {{"window, another wavetable", ot_window, {{2, 1}}}, change_table},
        {{"wavetable, another one", ot_wavetable}, change_table},
        {{"window, another window", ot_window, {{2, 1}}}, [](auto& player) { player.set_int(2, 8); }},
        {{"alias, another wave", ot_alias, {{0, 10}}}, [](auto& player) { player.set_int(0, 0); }},
        {{"modern, another wave", ot_modern, {{0, 0.f}, {2, 1.f}}},
         [](auto& player) { player.slot.p[2].deform_type = 1024 + 2; }},
        {{"string, no more exciter", ot_string, {{0, 9}, {1, 0.8f}}},
         [](auto& player) { player.set_int(0, 2); }},
        {{"string, struck, then kept moving", ot_string, {{0, 2}}},
         [](auto& player) { player.set_int(0, 9); }},
    };
    for (const auto& c : cases)
        for (const int blocks : {200, 203, 207}) { // at different places of the wave
            OscillatorPlayer player(c.sound);
            player.play(50.f, blocks);
            // Four samples before the end of the old sound, so the first difference taken is for
            // the first new sample and reaches back over the seam.
            const size_t changed = player.left.size() - 4;
            c.change(player);
            player.play(50.f, 50);
            // This lets a step of about 0.02 pass, far below the jump that these settings would
            // make without smoothing.
            EXPECT_LT(sharpest_corner(player.left, changed), 0.06) << describe(c.sound, blocks);
        }
}

TEST(EveryOscillator, BecomesWideWithoutAClick)
{
    const Sound sounds[] = {
        {"sine", ot_sine, {{4, 0.f}}}, {"string", ot_string, {{0, 2}}}, {"wavetable", ot_wavetable}};
    for (const Sound& sound : sounds) {
        OscillatorPlayer player(sound);
        player.context.get_patch().character.value.i = 0; // warm
        if (sound.type == ot_sine) player.slot.p[4].deactivated = false;
        player.play(50.f, 200);
        // While the player was mono, the left channel was what both ears heard, so it serves as
        // the past of the right one. Joining the two puts the switch to stereo in the middle of
        // the signal.
        std::vector<float> right = player.left;
        player.stereo = true;
        player.play(50.f, 50);
        right.insert(right.end(), player.right.begin(), player.right.end());
        // Skips the beginning of the note and starts shortly before the switch, so the attack
        // cannot be mistaken for a click.
        EXPECT_LT(sharpest_corner(right, 12000), 0.01) << sound.name;
    }
}

TEST(EveryOscillator, StartsAlikeWhenItRetriggers)
{
    const Sound sounds[] = {
        {"classic", ot_classic},
        {"wavetable", ot_wavetable},
        {"sine", ot_sine},
        {"modern", ot_modern},
        {"FM2", ot_fm2},
        {"FM3", ot_fm3},
        {"string", ot_string, {{0, 2}}},
        {"alias", ot_alias},
    };
    for (const Sound& sound : sounds)
        for (const bool retrigger : {true, false}) {
            OscillatorPlayer player(sound);
            player.slot.retrigger.value.b = retrigger;
            player.set_int(unison_voices, 3);
            player.start(60.f);
            player.play(60.f, 10);
            const std::vector<float> first = player.left;
            player.start(60.f);
            player.play(60.f, 10);
            // Works in both directions: with retrigger the two runs must agree in every sample,
            // and without it they must differ, or the setting would have no effect.
            EXPECT_EQ(player.left == first, retrigger) << sound.name;
        }
}

// With a drift of 1 a voice starts up to 16 cents above its pitch and wanders from there.
TEST(EveryOscillator, Drifts)
{
    const Sound sounds[] = {{"classic", ot_classic},
                            {"wavetable", ot_wavetable},
                            {"window", ot_window, {{2, 8}}},
                            {"noise that swings", ot_sample_hold, {{0, 1.f}}},
                            {"sine", ot_sine},
                            {"modern", ot_modern},
                            {"FM3", ot_fm3},
                            {"string", ot_string, {{0, 2}, {5, -1.f}}},
                            {"alias", ot_alias}};
    for (const Sound& sound : sounds) {
        // Start far outside what can be measured, so the first note replaces both.
        double lowest = 1e9, highest = -1e9;
        OscillatorPlayer player(sound);
        player.drift = 1.f;
        // Drift is random, so one note says little. Over a dozen the extremes must stay near the
        // expected range, and they must also lie more than 4 cents apart, which an oscillator that
        // ignores drift would fail.
        for (int note = 0; note < 12; ++note) {
            player.start(69.f);
            player.oscillator->init(69.f, false, true);
            player.play(69.f, 300);
            const double cents = 1200. * std::log2(measure_frequency(player.left, 440.) / 440.);
            lowest = std::min(lowest, cents);
            highest = std::max(highest, cents);
        }
        EXPECT_GT(lowest, -6.) << sound.name;
        EXPECT_LT(highest, 22.) << sound.name;
        EXPECT_GT(highest - lowest, 4.) << sound.name;
    }
}
}
