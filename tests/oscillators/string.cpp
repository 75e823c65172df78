/*
 * Plays single notes on the string oscillator and measures what comes out: pitch, loss per turn,
 * spectrum, and how the sound takes changes made while it rings. A test builds an OscillatorPlayer
 * from a Sound, sets controls in player.slot and plays blocks, which pile up in player.left for
 * measure_frequency, partial or rms to read. A further play() carries on the ringing note, while
 * start() strikes a new one. Clearing player.left between two play() calls keeps the earlier
 * blocks out of the next measurement.
 */
#include "../support/oscillator_player.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
// These are indexes into slot.p, so their order has to be that of the oscillator's parameters.
enum Knob
{
    exciter,
    exciter_level,
    decay_1,
    decay_2,
    detune,
    balance,
    stiffness
};
// Positions of the exciter control. The gaps, such as 6 and 8, are positions too: one test below
// runs from 0 to 15 and takes 7 as the border between bursts and constant exciters.
enum Exciter
{
    burst_noise,
    burst_pink_noise,
    burst_sine,
    burst_triangle,
    burst_ramp,
    burst_square,
    constant_noise = 7,
    constant_sine = 9,
    constant_square = 12,
    audio_in = 14
};
constexpr float string_1 = -1.f, string_2 = 1.f; // ends of the balance

// What the strings do, before both go through the soft saturation of the output.
std::vector<float> unsaturated(const std::vector<float>& output)
{
    // This undoes y = 1.5x - 0.5x^3. With x = 2 sin t, y becomes 3 sin t - 4 sin^3 t = sin 3t, so
    // t is asin(y) / 3. For example 0.6875 gives back 0.5, and 1 stays 1. The clamp keeps asin
    // from returning NaN for a sample that lies a rounding error above 1.
    std::vector<float> x(output);
    for (float& s : x) s = 2.f * std::sin(std::asin(std::clamp(s, -1.f, 1.f)) / 3.f);
    return x;
}

double cents(double frequency, double expected)
{
    // Positive when sharp: a semitone is 100 and a doubled frequency 1200.
    return 1200. * std::log2(frequency / expected);
}

TEST(StringOscillator, IsInTune)
{
    for (const double rate : {48000., 192000.})
        for (float note = 20.f; note < 106.f; note += 8.3f) {
            OscillatorPlayer player(Sound{"", ot_string, {{exciter, burst_sine}, {balance, string_1}}});
            player.context.set_samplerate(float(rate));
            // The number of blocks grows with the rate, 600 at 48000 Hz and 2400 at 192000 Hz, so
            // that both sounds last equally long. The output is oversampled twice, hence 2. * rate
            // in the measurement.
            player.play(note, int(rate / 80.));
            const double expected = frequency_of(note),
                         heard = measure_frequency(player.left, expected, 2. * rate);
            EXPECT_NEAR(cents(heard, expected), 0., 0.02) << note << " at " << rate;
        }
}

TEST(StringOscillator, TunesTheSecondString)
{
    // Detune counts in semitones, and the extended range makes it twelve times as wide, so -1 is
    // an octave down. Absolute detune adds 16 Hz for a value of 1: 0.5 leads to 228 Hz, and 1 with
    // both switches adds 12 * 16 = 192 Hz, which makes 412 Hz.
    const struct
    {
        float detune;
        bool extended, absolute;
        double frequency; // beside 220 Hz
    } cases[] = {
        {0.3f, false, false, 220. * std::exp2(0.3 / 12.)},
        {-1.f, true, false, 110.},
        {0.5f, false, true, 228.},
        {1.f, true, true, 412.},
        {-1.f, true, true, 28.},
    };
    for (const auto& c : cases) {
        OscillatorPlayer player(Sound{"", ot_string, {{exciter, burst_sine}, {balance, string_2}}});
        player.set(detune, c.detune);
        player.slot.p[detune].extend_range = c.extended;
        player.slot.p[detune].absolute = c.absolute;
        player.play(57.f, 1500);
        EXPECT_NEAR(cents(measure_frequency(player.left, c.frequency), c.frequency), 0., 0.02) << c.frequency;
    }
}

// The voice's pitch may differ from the oscillator's, which has its own octave.
TEST(StringOscillator, IsStruckAtThePitchThatItPlays)
{
    OscillatorPlayer player(Sound{"", ot_string, {{exciter, burst_sine}, {balance, string_1}}});
    // The note starts at 880 Hz and is played at 220 Hz. A burst with the length of the starting
    // pitch would put four cycles into the loop and leave next to nothing at 220 Hz, which the
    // check of the amplitude would catch.
    player.start(81.f);
    player.play(57.f, 100);
    EXPECT_NEAR(cents(measure_frequency(player.left, 220.), 220.), 0., 0.1);
    EXPECT_GT(partial(player.left, 220.).amplitude, 0.8);
}

TEST(StringOscillator, LosesWithEachTurnWhatTheDecaySays)
{
    // The gains lie on two straight lines that meet at a decay of 0.2: below it a turn gains 0.5
    // per unit of decay, above it 0.0625.
    const struct
    {
        float decay;
        double gain;
    } cases[] = {{0.f, 0.85}, {0.1f, 0.9}, {0.2f, 0.95}, {0.6f, 0.975}, {1.f, 1.}};
    for (const int string : {0, 1})
        for (const auto& c : cases) {
            // Without detune both strings turn at 220 Hz, so one length of a turn fits either of
            // them.
            OscillatorPlayer player(Sound{"", ot_string, {{exciter, burst_sine}, {detune, 0.f}}});
            player.set(balance, string ? string_2 : string_1);
            player.set(string ? decay_2 : decay_1, c.decay);
            player.play(57.f, 100);
            // Saturation flattens loud turns more than quiet ones and would make the loss look too
            // small.
            const auto sound = unsaturated(player.left);
            const auto turn = [&](int n) { // each of 436 samples
                const int length = int(OscillatorPlayer::rate / 220.);
                return rms({sound.begin() + n * length, sound.begin() + (n + 1) * length});
            };
            // Ten turns lie between the two levels, so the tenth root is the gain of one: 0.9
            // leaves 0.349 after ten turns, whose root is 0.9 again.
            EXPECT_NEAR(std::pow(turn(12) / turn(2), 0.1), c.gain, 0.002) << string << " " << c.decay;
        }
}

TEST(StringOscillator, IsStruckWithEachWave)
{
    const double pi = M_PI;
    // Fourier amplitudes of the first three harmonics for waves that reach from -1 to 1. The
    // triangle and the square have no even ones.
    const struct
    {
        float mode;
        double harmonics[3];
    } cases[] = {
        {burst_sine, {1., 0., 0.}},
        {burst_triangle, {8. / (pi * pi), 0., 8. / (9. * pi * pi)}},
        {burst_ramp, {2. / pi, 1. / pi, 2. / (3. * pi)}},
        {burst_square, {4. / pi, 0., 4. / (3. * pi)}},
    };
    for (const auto& c : cases) {
        // A decay of 1 loses nothing per turn, so the spectrum of the burst stays as it was struck
        // over the 40 blocks.
        OscillatorPlayer player(
            Sound{"", ot_string, {{exciter, c.mode}, {balance, string_1}, {decay_1, 1.f}}});
        player.play(57.f, 40);
        const auto sound = unsaturated(player.left);
        for (int n = 1; n <= 3; ++n)
            EXPECT_NEAR(partial(sound, n * 220.).amplitude, 0.707 * c.harmonics[n - 1], 0.02)
                << c.mode << " " << n;
    }
}

TEST(StringOscillator, RingsDownAfterABurstAndGoesOnWithAConstantExciter)
{
    for (int mode = 0; mode <= audio_in + 1; ++mode) {
        OscillatorPlayer player(
            Sound{"", ot_string, {{exciter, float(mode)}, {decay_1, 0.5f}, {decay_2, 0.5f}}});
        player.play(60.f, 100);
        const double at_first = rms(player.left);
        player.left.clear();
        player.play(60.f, 1000);
        player.left.clear();
        player.play(60.f, 100);
        const double later = rms(player.left);
        // Levels are never negative, so a sum of 0 means silence in both stretches.
        if (mode >= audio_in) // nothing comes in; and an exciter of a later version
            EXPECT_EQ(at_first + later, 0.) << mode;
        else {
            EXPECT_GT(at_first, 0.1) << mode;
            EXPECT_LT(at_first, 0.9) << mode;
            if (mode < constant_noise)
                EXPECT_LT(later, 0.002) << mode;
            else
                EXPECT_GT(later, 0.1) << mode;
        }
    }
}

// The input goes in unheard and comes out where the strings resonate.
TEST(StringOscillator, RingsWithTheAudioInput)
{
    double level[2];
    for (const int apart : {0, 1}) {
        OscillatorPlayer player(
            Sound{"", ot_string, {{exciter, audio_in}, {exciter_level, 0.5f}, {detune, 0.f}}});
        // One cycle takes 64 samples at 96000 Hz. The same block goes in again and again.
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) // 1500 Hz
            for (auto& channel : player.context.audio_in)
                channel[i] = float(0.3 * std::sin(2. * M_PI * i / 64.));
        // In the second round the strings are tuned to 1000 Hz. The input then lies midway between
        // their first two partials, where they answer least.
        const float note = float(69. + 12. * std::log2(1500. / (apart ? 1.5 : 1.) / 440.));
        player.play(note, 1);
        // A turn takes 64 or 96 samples, so at sample 10 nothing has come round yet and a sound
        // here would be the input itself.
        EXPECT_EQ(player.left[10], 0.f);
        player.play(note, 500);
        player.left.clear();
        player.play(note, 100);
        level[apart] = rms(player.left);
    }
    EXPECT_GT(level[0], 0.2);
    EXPECT_LT(level[1], 0.1 * level[0]);
}

// A source of 1 makes them longer by e^(3/16) at a depth of 1.
TEST(StringOscillator, BendsWithModulation)
{
    alignas(16) float source[BLOCK_SIZE_OVERSAMPLED];
    for (const float value : {-1.f, 0.f, 1.f}) {
        std::fill_n(source, BLOCK_SIZE_OVERSAMPLED, value);
        OscillatorPlayer player(Sound{"", ot_string, {{exciter, burst_sine}, {balance, string_1}}});
        player.fm_source = source;
        player.fm_depth = 1.f;
        player.play(69.f, 50);
        player.left.clear();
        player.play(69.f, 200);
        // Longer strings sound lower: a source of 1 stretches them 1.206 times and gives 364.8 Hz,
        // a source of -1 gives 530.7 Hz.
        const double expected = 440. * std::exp(-3. / 16. * value);
        EXPECT_NEAR(cents(measure_frequency(player.left, expected), expected), 0., 0.5) << value;
    }
}

TEST(StringOscillator, LosesTrebleOrBassByItsStiffness)
{
    auto treble = [](float amount) {
        OscillatorPlayer player(
            Sound{"", ot_string, {{exciter, burst_ramp}, {balance, string_1}, {stiffness, amount}}});
        player.play(57.f, 200);
        // Stiffness shifts the partials, so the strongest one is searched for in steps of 5 Hz
        // instead of at multiples of 220 Hz.
        double low = 0., high = 0.; // whose partials are moved a little
        for (double f = 150.; f < 600.; f += 5.) low = std::max(low, partial(player.left, f).amplitude);
        for (double f = 1500.; f < 3000.; f += 5.) high = std::max(high, partial(player.left, f).amplitude);
        return decibels(high / low);
    };
    const double plain = treble(0.f);
    EXPECT_LT(treble(-0.8f), plain - 10.);
    EXPECT_GT(treble(0.6f), plain + 10.);
}

TEST(StringOscillator, NeverClicksWhenStiffnessChangesSides)
{
    OscillatorPlayer player(Sound{"", ot_string, {{exciter, burst_sine}, {decay_1, 1.f}, {decay_2, 1.f}}});
    player.start(33.f);
    for (int i = 0; i < 20; ++i) {
        // The sign turns over between stretches of one and the same note, with no new strike that
        // could hide a click.
        player.set(stiffness, i % 2 ? 0.05f : -0.05f);
        player.play(33.f, 30);
    }
    // The second difference stays tiny for a slow wave, while a jump of d shows up in it as about
    // d.
    float bend = 0.f; // of the wave from sample to sample: 2e-5 for a pure sine of 55 Hz
    for (size_t i = 2; i < player.left.size(); ++i)
        bend = std::max(bend, std::fabs(player.left[i] - 2.f * player.left[i - 1] + player.left[i - 2]));
    EXPECT_LT(bend, 2e-3f);
}

TEST(StringOscillator, RingsOnWhenStiffnessChangesSides)
{
    OscillatorPlayer player(
        Sound{"", ot_string, {{exciter, burst_ramp}, {stiffness, 0.5f}, {balance, string_1}}});
    for (const float amount : {0.5f, -0.5f, 0.5f}) {
        player.set(stiffness, amount);
        player.play(57.f, 50);
    }
    // The sections start at blocks 0, 50 and 100, so blocks 40, 90 and 140 open the last ten of
    // each, when the change has settled.
    const auto level_at = [&](int block) {
        const auto start = player.left.begin() + block * BLOCK_SIZE_OVERSAMPLED;
        return rms({start, start + 10 * BLOCK_SIZE_OVERSAMPLED});
    };
    EXPECT_GT(level_at(90), 0.7 * level_at(40));
    EXPECT_GT(level_at(140), 0.7 * level_at(40));
}

// The filter of a stiff string has bass in store. Letting that out at once would be a hundred times too loud.
TEST(StringOscillator, StaysAsLoudWhenStiffnessFalls)
{
    for (const int mode : {constant_noise, constant_square})
        for (const float note : {30.f, 48.f, 72.f}) {
            OscillatorPlayer player(Sound{"", ot_string, {{exciter, float(mode)}, {stiffness, 0.9f}}});
            // These blocks fill the filter at high stiffness before the change lets its store go.
            // The loop below checks both stretches.
            player.play(note, 70);
            player.set(stiffness, 0.f);
            player.play(note, 200);
            for (const float x : player.left) ASSERT_LT(std::fabs(x), 1.01f) << mode << " " << note;
        }
}

// The memory of a note still holds the last one. Even strings that are let loose at once must not find it.
TEST(StringOscillator, KnowsNothingOfTheNoteBefore)
{
    std::vector<float> first;
    for (const bool after_another : {false, true}) {
        OscillatorPlayer player(Sound{"", ot_string, {{exciter, burst_sine}}});
        if (after_another) {
            player.set_int(exciter, constant_noise);
            player.play(60.f, 600);
            player.set_int(exciter, burst_sine);
            player.oscillator.reset();
        }
        player.start(100.f);
        player.play(100.f, 2);
        // Falling by 90 semitones makes the strings about 181 times as long, so they reach far
        // back into memory that this note has not yet filled.
        player.play(10.f, 100);
        // The sounds must match sample for sample. This relies on start() emptying player.left,
        // which would otherwise still begin with the 600 blocks of noise.
        if (after_another)
            EXPECT_EQ(player.left, first);
        else
            first = player.left;
    }
}
}
