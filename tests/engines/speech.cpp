/*
 * Checks the speech engine from its stored data up to its sound. The word tests decode the coded
 * banks, and a small hand-written stream, into frames and compare these with known values. The
 * sound tests choose a kind of speech by `harmonics` and a vowel or word by `morph`, play, and
 * measure partials, level or offset. Most of them call `forget` between two calls of `play`, so
 * that a measurement covers only the stretch after it.
 */
#include "../support/engine_player.h"

#include "common/oscillators/engines/speech_data.h"
#include "common/oscillators/engines/speech_words.h"

#include <gtest/gtest.h>

#include <numeric>

// Engine 7.

namespace
{
using namespace quenna;

constexpr int speech = 7;
constexpr float filters = 0.f, sines = 1.f / 6.f, vowels_of_speaker = 1.f / 3.f; // Harmonics
// The word banks lie above the three other kinds: bank 0 gives (2 + 1 / 1.375) / 6, about 0.455,
// and bank 4 about 0.939.
constexpr float words(int bank)
{
    return (2.f + float(bank + 1) / 1.375f) / 6.f;
}

struct SpeechPlayer : EnginePlayer
{
    SpeechPlayer(float harmonics, float morph) : EnginePlayer(speech, 45.f)
    {
        patch.harmonics = harmonics;
        patch.morph = morph;
    }
};

// Of all partials of the note between two frequencies.
double level_between(const std::vector<float>& signal, double low, double high, double note)
{
    double power = 0.;
    // Starts at the first multiple of the note at or above `low` and stops short of `high`: for
    // 110 Hz, the band from 200 to 400 holds 220 and 330. Squares are added, so the result is a
    // level by power.
    for (double f = note * std::ceil(low / note); f < high; f += note) {
        const double a = partial(signal, f, EnginePlayer::rate).amplitude;
        power += a * a;
    }
    return std::sqrt(power);
}

TEST(SpokenWords, FillTheirBanks)
{
    const struct
    {
        size_t bytes, frames;
        int words;
    } expected[word_banks] = {
        {1233, 229, 7}, {900, 229, 11}, {1552, 524, 26}, {2524, 604, 26}, {4802, 926, 22}};
    for (int bank = 0; bank < word_banks; ++bank) {
        const SpokenWords& words = spoken_words(bank);
        EXPECT_EQ(coded_words[bank].size(), expected[bank].bytes) << bank;
        EXPECT_EQ(words.frames.size(), expected[bank].frames) << bank;
        // Has to hold before the loop, which uses the count to index `starts`.
        ASSERT_EQ(words.count(), expected[bank].words) << bank;
        for (int word = 0; word < words.count(); ++word) {
            // `starts` has one more entry than there are words, so the last word also finds its
            // end in the entry after its own.
            const SpeechFrame& last = words.frames[words.starts[word + 1] - 1];
            EXPECT_EQ(last.voice + last.whisper, 0.f) << bank << ", " << word; // it lasts until the next word
        }
    }
}

// Writes fields as words are stored.
std::vector<std::uint8_t> coded(std::initializer_list<std::pair<int, int>> fields)
{
    std::vector<std::uint8_t> bytes;
    int place = 0;
    for (auto [value, bits] : fields)
        while (bits-- > 0) {
            // A new byte begins at each eighth bit, the very first included, so `back()` below
            // always has a byte to write to.
            if (place % 8 == 0) bytes.push_back(0);
            // The loop condition has already lowered `bits`, so the highest bit of a field goes
            // first, while each byte fills from its lowest bit up. The field {14, 4} sends 1, 1,
            // 1, 0 and leaves 7 in an empty byte.
            bytes.back() |= std::uint8_t((value >> bits & 1) << place++ % 8);
        }
    return bytes;
}

TEST(SpokenWords, FramesKeepWhatIsNotSent)
{
    const std::pair<int, int> silence = {0, 4}, end = {15, 4};
    // A frame is a 4-bit level, a 1-bit flag to keep the throat, a 6-bit pitch and then the
    // reflections: ten for a voice, four when the pitch is 0. Silence and end are a level alone.
    // The first word takes 98 bits, so six zeros fill it up to 104, which is 13 bytes.
    const auto bytes = coded({
        {14, 4}, {0, 1}, {9, 6}, {31, 5}, {0, 5}, {1, 4},  {2, 4}, {3, 4},
        {4, 4},  {5, 4}, {6, 3}, {7, 3},  {1, 3},                          // voice
        silence, {8, 4}, {0, 1}, {0, 6},  {0, 5}, {31, 5}, {0, 4}, {0, 4}, // whisper
        {8, 4},  {1, 1}, {1, 6},                                           // voice in the same throat
        end,     {0, 6},                                                   // up to the next byte
        {14, 4}, {1, 1}, {1, 6}, end,     {0, 1},                          // another word
        {14, 4}, {0, 1}, {1, 6}, {31, 5},                                  // one that is cut off
    });
    const SpokenWords words = decode_words(bytes);
    // Frames 0 to 3 are the first word and frame 4 is the second. The word that is cut off keeps
    // its start but adds no frame, hence the repeated 5.
    EXPECT_EQ(words.starts, (std::vector{0, 4, 5, 5}));
    ASSERT_EQ(words.frames.size(), 5u);
    const SpeechFrame &voice = words.frames[0], &pause = words.frames[1], &whisper = words.frames[2],
                      &same = words.frames[3], &other = words.frames[4];
    EXPECT_EQ(voice.voice, 161.f / 256.f);
    EXPECT_EQ(voice.reflections[0], 27968.f / 32768.f);
    EXPECT_EQ(voice.reflections[9], -33.f / 128.f);
    EXPECT_EQ(pause.voice + pause.whisper, 0.f);
    EXPECT_EQ(pause.reflections[0], voice.reflections[0]);
    EXPECT_EQ(whisper.voice, 0.f);
    EXPECT_EQ(whisper.whisper, 20.f / 256.f);
    EXPECT_EQ(whisper.reflections[1], 32384.f / 32768.f);
    // Whispers send only the first four reflections, so the fifth is still that of the voice two
    // frames earlier.
    EXPECT_EQ(whisper.reflections[4], voice.reflections[4]);
    EXPECT_EQ(same.voice, 20.f / 256.f);
    EXPECT_EQ(same.reflections[1], whisper.reflections[1]);
    // Its flag asks to keep the throat, but a new word starts from zero and takes nothing over
    // from the word before.
    EXPECT_EQ(other.reflections[1], 0.f);
}

TEST(Speech, HasItsFormants)
{
    struct Band
    {
        double low, high; // Hz
    };
    const Band lowest = {200, 400}, low = {400, 560}, middle = {560, 1130}, high = {1600, 3200};
    // For words, `morph` points to the middle of a word's share of bank 0, which has seven: mi, at
    // index 2, is at 2.5 / 7, and la, at index 5, at 5.5 / 7.
    const struct
    {
        const char* name;
        float harmonics, morph;
        Band loud, quiet;
        double difference; // dB
    } cases[] = {
        {"sung a", filters, 0.f, middle, lowest, 24.},
        {"sung i", filters, 0.5f, lowest, middle, 6.},
        {"a of sines", sines, 0.f, middle, low, 9.},
        {"i of sines", sines, 1.f, {3200, 4500}, middle, 12.},
        {"spoken vowel", vowels_of_speaker, 0.f, middle, lowest, 20.},
        {"another", vowels_of_speaker, 0.5f, lowest, middle, 12.},
        {"la", words(0), 5.5f / 7.f, middle, high, 20.},
        {"la, against mi", words(0), 5.5f / 7.f, middle, lowest, 12.},
        {"mi", words(0), 2.5f / 7.f, lowest, middle, 12.},
        {"mi, against la", words(0), 2.5f / 7.f, high, {1000, 1600}, 6.},
    };
    for (const auto& c : cases) {
        SpeechPlayer player(c.harmonics, c.morph);
        // Only the word cases are struck; the vowels sound without it.
        if (c.harmonics >= words(0)) player.strike();
        player.play(0.4);
        player.forget();
        player.play(0.2);
        // 110 Hz is key 45, the note that `SpeechPlayer` passes on: 440 / 2^((69 - 45) / 12).
        const auto level = [&](Band band) { return level_between(player.out, band.low, band.high, 110.); };
        EXPECT_GT(decibels(level(c.loud) / level(c.quiet)), c.difference) << c.name;
    }
}

TEST(Speech, SpeaksAWordForEachStrike)
{
    const struct
    {
        float timbre;
        double octaves; // how much longer frames last: a large throat speaks slowly
    } throats[] = {{0.f, 1.5}, {0.5f, 0.}, {1.f, -1.5}};
    for (const auto& throat : throats) {
        SpeechPlayer player(words(1), 0.f);
        player.patch.timbre = throat.timbre;
        // `morph` 0 takes the first word, and as that starts at frame 0, `starts[1]` is its number
        // of frames. One frame lasts 25 ms at timbre 0.5, about 71 ms at 0 and about 9 ms at 1.
        const double word = 0.025 * std::exp2(throat.octaves) * spoken_words(1).starts[1];
        for (int strike = 0; strike < 2; ++strike) {
            player.strike();
            player.forget();
            player.play(0.0003);
            EXPECT_LT(rms(player.out), 0.001) << "nothing comes before the word";
            player.play(0.8 * word);
            EXPECT_GT(rms(player.out), 0.05);
            // Brings the time since the strike to about 1.1 words, past the end with some margin,
            // before silence is measured.
            player.play(0.3 * word);
            player.forget();
            player.play(0.1);
            EXPECT_LT(rms(player.out), 0.001) << "though the key is held";
        }
    }
}

// Each pulse is cut off by the next one there.
TEST(Speech, HighNotesHaveNoOffset)
{
    for (const float note : {72.f, 96.f}) {
        SpeechPlayer player(words(1), 0.35f);
        player.patch.note = note;
        player.patch.timbre = 0.f;
        player.play(0.5);
        // The start value `0.` makes the sum a double; a plain 0 would cut it to a whole number at
        // each sample.
        const double offset =
            std::accumulate(player.out.begin(), player.out.end(), 0.) / double(player.out.size());
        EXPECT_NEAR(offset, 0., 0.05) << note;
    }
}

TEST(Speech, StruckNotesBeginWithAConsonant)
{
    SpeechPlayer player(filters, 0.f);
    player.patch.note = 69.f;
    player.patch.lpg_response = player.patch.lpg_decay = 1.f;
    player.strike();
    player.play(0.005);
    // Each call plays 40 ms further, so the two results belong to different times: about 5 to 45
    // ms after the strike, then 65 to 105 ms. A steady tone at 440 Hz has no partial near 220 Hz,
    // and dividing by the level makes the share independent of loudness.
    const auto octave_below = [&] {
        player.forget();
        player.play(0.04);
        return partial(player.out, 220.6, EnginePlayer::rate).amplitude / rms(player.out);
    };
    EXPECT_GT(octave_below(), 0.05);
    player.play(0.02);
    EXPECT_LT(octave_below(), 0.01);
}
}
