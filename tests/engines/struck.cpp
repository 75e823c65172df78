/*
 * Renders the noise, string, body and drum engines through EnginePlayer and judges the recorded
 * samples. The struck engines get strike() or a rise of trigger before they are heard, while the
 * noise engine plays on its own. Recordings grow with each play(), so last() cuts out the stretch
 * that counts. Its level then comes from rms(), one partial from amplitude(), and pitch from
 * measure_frequency().
 */
#include "../support/engine_player.h"

#include <gtest/gtest.h>

// Engines 8 to 15: noise, strings, bodies and drums.

namespace
{
// The values are the engine numbers that EnginePlayer takes, counted up from 9: string is 11 and
// hi_hat 15. Changing the order changes which engine is tested.
enum Number
{
    noise = 9,
    particles,
    string,
    body,
    bass_drum,
    snare_drum,
    hi_hat
};

// 1200 * log2(441.174 / 440) is about 4.6 cents.
const double sharp = 441.174 / 440.; // as the engines play

double amplitude(const std::vector<float>& signal, double frequency)
{
    return partial(signal, frequency, EnginePlayer::rate).amplitude;
}

// The signal must hold at least this many seconds, as the start is found by counting back from the
// end.
std::vector<float> last(const std::vector<float>& signal, double seconds)
{
    return {signal.end() - std::ptrdiff_t(seconds * EnginePlayer::rate), signal.end()};
}

TEST(StruckEngines, WaitForTheStrikeAndRingAsLongAsTheyShould)
{
    for (const int engine : {string, body, bass_drum, snare_drum, hi_hat}) {
        // Each call makes a new player, so no earlier ringing adds to the level. The seconds count
        // from 0.05 s after the strike: with 0.4 the last tenth runs from 0.35 to 0.45 s.
        const auto level_after = [&](float morph, double seconds) {
            EnginePlayer player(engine, 48.f);
            player.patch.morph = morph;
            player.strike();
            EXPECT_LT(rms(player.out), 1e-4) << engine;
            player.play(0.05);
            EXPECT_GT(rms(player.out), 0.01) << engine;
            player.play(seconds);
            return rms(last(player.out, 0.1));
        };
        EXPECT_GT(level_after(0.7f, 0.4), 2. * level_after(0.3f, 0.4)) << engine;
        EXPECT_LT(level_after(0.2f, 3.), 1e-3) << engine;
    }
}

// Low ones are a little sharp. The lowest takes fewer samples than the engine.
TEST(StringEngine, IsAlmostInTune)
{
    const struct
    {
        float harmonics, note;
        // Measured against the pitch that is already sharp: 16.5 for note 28 means about 21.1
        // cents above equal temperament.
        double cents;
    } cases[] = {{0.25f, 28.f, 16.5}, {0.25f, 40.f, 10.7}, {0.25f, 64.f, -4.3},
                 {0.25f, 88.f, 1.3},  {0.f, 52.f, 6.3},    {0.6f, 52.f, -0.6}};
    for (const auto& c : cases) {
        EnginePlayer player(string, c.note);
        player.patch.harmonics = c.harmonics;
        player.patch.morph = 0.8f;
        player.strike();
        // Only the last second is measured, which leaves out the first 0.2 s with the noise of the
        // strike.
        player.play(1.2);
        const double note = sharp * frequency_of(c.note);
        const double heard = measure_frequency(last(player.out, 1.), note, EnginePlayer::rate);
        EXPECT_NEAR(1200. * std::log2(heard / note), c.cents, 0.5) << c.harmonics << " " << c.note;
    }
}

TEST(StringEngine, LastNotesRingOn)
{
    EnginePlayer player(string, 57.f);
    player.patch.harmonics = 0.25f;
    player.patch.morph = 0.8f;
    player.patch.trigger_connected = true;
    for (const float note : {57.f, 64.f, 73.f}) {
        // Trigger has to fall for a moment, as only its next rise strikes the string again.
        player.patch.trigger = false;
        player.play(0.001);
        player.patch.trigger = true;
        player.patch.note = note;
        player.play(0.2);
    }
    player.play(0.5);
    const auto end = last(player.out, 0.5);
    for (const double note : {57., 64., 73.})
        EXPECT_GT(amplitude(end, sharp * frequency_of(note)), 0.003) << note;
    // Note 60 wasn't played. A limit ten times lower shows that the three above are really strings
    // and not a spread of noise.
    EXPECT_LT(amplitude(end, sharp * frequency_of(60.)), 0.0003);
}

TEST(ModalEngine, IsMadeOfDifferentMaterials)
{
    const struct
    {
        float harmonics;
        double lowest, second; // the third partial is always where a string has it
    } cases[] = {{0.f, 1.1373, 2.1324}, {0.27f, 1., 2.}, {0.7f, 0.7089, 1.7119}};
    for (const auto& c : cases) {
        EnginePlayer player(body, 57.f);
        player.patch.harmonics = c.harmonics;
        player.patch.timbre = player.patch.morph = 0.7f;
        player.strike();
        player.play(0.7);
        const auto ringing = last(player.out, 0.6);
        const double note = sharp * frequency_of(57.);
        for (const double multiple : {c.lowest, c.second, 3.})
            EXPECT_NEAR(measure_frequency(ringing, multiple * note, EnginePlayer::rate) / note, multiple,
                        0.0005)
                << c.harmonics;
    }
}

TEST(NoiseEngine, PassesLowOrHighFrequencies)
{
    // For a sine of frequency f this is 2 * sin(pi * f / rate), so it grows with pitch, and
    // dividing by the level cancels the volume.
    const auto steepness = [](float harmonics) { // of the sound's slope, against its level
        EnginePlayer player(noise, 72.f);
        player.patch.harmonics = harmonics;
        player.patch.timbre = 1.f;
        player.patch.morph = 0.2f;
        player.play(1.);
        std::vector<float> slope;
        for (size_t i = 1; i < player.out.size(); ++i) slope.push_back(player.out[i] - player.out[i - 1]);
        return rms(slope) / rms(player.out);
    };
    EXPECT_LT(1.5 * steepness(0.f), steepness(0.5f));
    EXPECT_LT(1.5 * steepness(0.5f), steepness(1.f));
}
}
