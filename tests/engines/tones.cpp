/*
 * Listens to the pitched engines while they hold a steady note. Rows of Controls go through
 * play(), which returns the main sound at index 0 and the second at index 1, and amplitude() then
 * looks at single frequencies in them. The tests for clicks keep a player of their own, because
 * they compare stretches of one continuous sound. There forget() drops the recording between
 * stretches while the engine plays on.
 */
#include "../support/engine_player.h"

#include <gtest/gtest.h>

#include <array>

// Engines 0 to 6.

namespace
{
// The values are the engine numbers, from 0 to 6, so the order matters.
enum Number
{
    waveforms,
    waveshaper,
    fm,
    formants,
    harmonic,
    wavetable,
    chords
};

const double concert_a = 441.174; // as the engines play it

double amplitude(const std::vector<float>& signal, double frequency)
{
    return partial(signal, frequency, EnginePlayer::rate).amplitude;
}

struct Controls
{
    int engine;
    float harmonics, timbre, morph;
};

// Both sounds, after the first moments.
std::array<std::vector<float>, 2> play(const Controls& controls, float note)
{
    EnginePlayer player(controls.engine, note);
    player.patch.harmonics = controls.harmonics;
    player.patch.timbre = controls.timbre;
    player.patch.morph = controls.morph;
    // The first tenth of a second is played and then forgotten, so that what happens at the start
    // doesn't blur the spectrum.
    player.play(0.1);
    player.forget();
    player.play(0.5);
    return {player.out, player.aux};
}

// What isn't a harmonic of the note is an alias. The note is chosen so that they fall on
// quarters between harmonics.
TEST(Tones, HaveFewAliases)
{
    // A limit that no ratio here comes near, which leaves that sound unchecked.
    constexpr double any = 99.;
    const struct
    {
        const char* name;
        Controls controls;
        double limits[2]; // dB below 10 kHz, of main and second sound
    } cases[] = {
        {"triangle", {waveforms, 0.5f, 0.f, 0.2f}, {-80., any}},
        {"square and sawtooth", {waveforms, 0.5f, 0.5f, 0.47f}, {-60., any}},
        {"notch", {waveforms, 0.75f, 0.3f, 0.7f}, {-54., -50.}},
        {"sync", {waveforms, 0.75f, 0.7f, 0.3f}, {-50., -44.}},
        {"waveshaper", {waveshaper, 0.6f, 0.2f, 0.5f}, {-59., -60.}},
        {"formants", {formants, 0.6f, 0.7f, 0.8f}, {-60., -35.}},
        {"partials", {harmonic, 0.5f, 0.5f, 0.3f}, {-75., -75.}},
        {"wavetable", {wavetable, 0.f, 0.9f, 0.3f}, {-50., any}},
        {"organ", {chords, 0.f, 0.4f, 0.1f}, {-44., -43.}},
        {"chord of waves", {chords, 0.f, 0.4f, 0.8f}, {-75., -75.}},
    };
    // A harmonic h folds back at the rate to h - 54.25 times the note: the 55th lands on 0.75, the
    // 54th on 0.25. With a whole number instead of 54.25 the aliases would hide under the
    // harmonics.
    const double note = EnginePlayer::rate / 54.25;
    for (const auto& c : cases) {
        // Chords sound lower by this factor. Dividing by it asks for a note about 3.5 cents
        // higher, so that the sound falls on the chosen frequency again.
        const double sharp = c.controls.engine == chords ? 0.998 : 1.;
        const auto sounds = play(c.controls, float(69. + 12. * std::log2(note / sharp / concert_a)));
        for (int second = 0; second < 2; ++second) {
            double alias = 0., loudest = 0.;
            // The last one is 44, which is 11 times the note or about a fifth of the rate.
            for (int quarter = 1; quarter < 45; ++quarter) {
                // The reference picks which maximum is raised: quarter 8 is the second harmonic
                // and counts as loudest, quarter 7 is 1.75 times the note and counts as alias.
                double& highest = quarter % 4 == 0 ? loudest : alias;
                highest = std::max(highest, amplitude(sounds[second], 0.25 * quarter * note));
            }
            // Relative to the loudest harmonic, so the engine's volume doesn't matter: -60 dB
            // allows an alias a thousandth as large.
            EXPECT_LT(decibels(alias / loudest), c.limits[second]) << c.name << ", sound " << second;
        }
    }
}

TEST(Tones, HaveThePartialsThatTheirControlsAskFor)
{
    // The ratio of an interval: 7 semitones give about 1.498.
    const auto semitones = [](double n) { return std::exp2(n / 12.); };
    const struct
    {
        const char* name;
        Controls controls;
        bool second;
        // With the modulator at 8 times the note, for example, the sidebands are at 8 - 1 = 7 and
        // 8 + 1 = 9, while 8 itself stays silent.
        std::vector<double> heard, missing; // multiples of the note
    } cases[] = {
        {"two octaves down", {waveforms, 0.f, 0.f, 0.2f}, false, {0.25}, {0.35}},
        {"a fifth up", {waveforms, 0.625f, 0.f, 0.2f}, false, {semitones(7.)}, {1., 2.}},
        {"two octaves up", {waveforms, 1.f, 0.f, 0.2f}, false, {4.}, {1., 3.}},
        {"sine beside the waveshaper", {waveshaper, 0.5f, 0.f, 0.5f}, true, {1.}, {2., 3.}},
        {"modulator three octaves up", {fm, 1.f, 0.3f, 0.5f}, false, {1., 7., 9.}, {2., 3., 8.}},
        {"lowest partial", {harmonic, 0.f, 0.f, 1.f}, false, {1.}, {2., 3.}},
        {"highest partial", {harmonic, 0.f, 1.f, 1.f}, false, {24.}, {1., 12., 22.}},
        {"organ pipes",
         {harmonic, 0.f, 0.5f, 0.f},
         true,
         {1., 2., 3., 4., 6., 8., 10., 12.},
         {5., 7., 9., 11.}},
        {"first wave", {wavetable, 0.f, 0.f, 0.f}, false, {1.}, {2., 3.}},
        {"row of squares", {wavetable, 0.f, 1.f, 1.f / 7.f}, false, {1., 3., 5.}, {2., 4.}},
        {"major chord",
         {chords, 1.f, 0.4f, 0.46f},
         false,
         {1., semitones(4.), semitones(7.), 2.},
         {0.5, semitones(3.)}},
        {"its root", {chords, 1.f, 0.4f, 0.46f}, true, {1.}, {semitones(4.), semitones(7.)}},
    };
    for (const auto& c : cases) {
        const auto sound = play(c.controls, 57.f)[c.second];
        // Note 57 is an octave below 69, hence half of concert_a.
        const double note = concert_a / 2. * (c.controls.engine == chords ? 0.998 : 1.);
        // The limits for heard and missing partials are a factor of ten apart, so one that is only
        // faintly there fails in either list.
        for (const double multiple : c.heard)
            EXPECT_GT(amplitude(sound, multiple * note), 0.03) << c.name << " " << multiple;
        for (const double multiple : c.missing)
            EXPECT_LT(amplitude(sound, multiple * note), 0.003) << c.name << " " << multiple;
    }
}

TEST(TwoOperatorFm, FeedbackGrowsFromNothing)
{
    // Just beside the middle there is as good as none, and the loop that computes it must sound
    // like the one without.
    const auto without = play({fm, 0.5f, 0.5f, 0.5f}, 57.f)[0],
               with = play({fm, 0.5f, 0.5f, 0.5001f}, 57.f)[0];
    // Samples can be compared one by one because both players start afresh and play the same note
    // for the same time. ASSERT ends the test at the first difference instead of reporting
    // thousands.
    for (size_t i = 0; i < with.size(); ++i) ASSERT_NEAR(with[i], without[i], 1e-3) << i;
}

// Two halves of a cycle must not drift apart: every few seconds one would end in the wrong place.
TEST(Tones, PhaseDistortionNeverClicks)
{
    EnginePlayer player(formants, 48.f);
    player.patch.harmonics = 0.1f;
    player.patch.timbre = 0.2f;
    player.patch.morph = 0.45f;
    // The largest step between neighbouring samples of the second sound. A click shows as a step
    // larger than those of the wave itself.
    const auto steepest = [&](double seconds) {
        player.forget();
        player.play(seconds);
        float step = 0.f;
        for (std::size_t i = 1; i < player.aux.size(); ++i)
            step = std::max(step, std::fabs(player.aux[i] - player.aux[i - 1]));
        return step;
    };
    // The result is dropped on purpose; the call only lets time pass before the usual steepness is
    // taken.
    steepest(0.5); // everything has come to rest
    const float usual = steepest(1.);
    // Goes on from the same player without a new start, as a drift needs time to add up.
    EXPECT_LT(steepest(40.), 1.1f * usual);
}

// Another engine may take over while a note sounds.
TEST(Tones, WavesBeginWithoutAClick)
{
    for (const Controls& c : {Controls{wavetable, 0.2f, 0.4f, 0.2f}, Controls{chords, 0.2f, 0.4f, 0.8f}}) {
        EnginePlayer player(c.engine, 48.f);
        player.patch.harmonics = c.harmonics;
        player.patch.timbre = c.timbre;
        player.patch.morph = c.morph;
        const auto loudest = [&](double seconds) {
            player.forget();
            player.play(seconds);
            float peak = 0.f;
            for (const float x : player.out) peak = std::max(peak, std::fabs(x));
            return peak;
        };
        // Must be measured before the longer stretch, since both come from the same running
        // player. At note 48 a cycle lasts about 7.6 ms, so 2 ms are its first quarter.
        const float start = loudest(0.002);
        EXPECT_LT(start, 1.1f * loudest(1.)) << "engine " << c.engine;
    }
}
}
