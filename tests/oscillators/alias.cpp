/*
 * Plays the alias oscillator and checks what comes out against known numbers. Some tests measure
 * frequency, level and partials of a longer sound, while others turn one slow cycle into 256 bytes
 * through bytes_of_cycle, so that an expected value can be written down for a place in the wave.
 * Starting the player again begins a new recording and playing adds to the present one, which is
 * why tests that compare two runs call start in between. Settings and memory that the oscillator
 * reads are changed directly in the player's slot and patch.
 */
#include "../support/oscillator_player.h"
#include "common/oscillators/alias_waves.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

namespace
{
enum Knob
{
    shape,
    wrap,
    mask,
    threshold,
    bitcrush
};

// What is heard while the phase's top byte goes from 0 to 255, a sample for each.
std::vector<int> bytes_of_cycle(OscillatorPlayer& player)
{
    // At 96000 samples a second 375 Hz would move the phase by exactly one 256th for each sample.
    // The extra 0.3 Hz keeps rounding from leaving the phase just short of the next byte, and over
    // 256 samples it adds up to about a fifth of a byte, too little to skip one.
    const float pitch = float(69. + 12. * std::log2(375.3 / 440.));
    player.start(pitch);
    player.play(pitch, 256 / BLOCK_SIZE_OVERSAMPLED);
    std::vector<int> bytes;
    // Silence becomes 127, and the output range of about -0.5 to 0.5 fills a byte: 0.5 x 255
    // rounds to 128 and gives 255, while -127/255 gives 0.
    for (const float x : player.left) bytes.push_back(int(std::lround(x * 255.f)) + 127);
    return bytes;
}

TEST(Alias, HasPitchLevelAndSpectrumOfItsWaves)
{
    // The level is the rms with any constant part included. That is why both ramps have 0.2887:
    // the full one runs from -0.5 to 0.5, the one that turns back runs from -0.5 to 0 and down
    // again, and both come to 0.5 divided by the root of 3. The harmonics tell them apart, with
    // 1/pi against 2/pi².
    const struct
    {
        const char* name;
        float type;
        double level, harmonics[4];
        float top = 0.5f;
    } waves[] = {
        {"sine", aw_sine, 0.3536, {0.5, 0., 0., 0.}},
        {"ramp up", aw_ramp, 0.2887, {0.3183, 0.1592, 0.1061, 0.0796}, 1.f},
        {"and down", aw_ramp, 0.2887, {0.2026, 0., 0.0225, 0.}},
        {"pulse", aw_pulse, 0.5, {0.6366, 0., 0.2122, 0.}},
        {"TX 2", aw_tx2, 0.2381, {0.3183, 0., 0.1061, 0.}},
        {"TX 3", aw_tx2 + 1, 0.25, {0.25, 0.1061, 0., 0.0212}},
        {"TX 4", aw_tx2 + 2, 0.1684, {0.1592, 0.1061, 0.0531, 0.0212}},
        {"TX 5", aw_tx2 + 3, 0.25, {0.2122, 0.25, 0.1273, 0.}},
        {"TX 6", aw_tx2 + 4, 0.1684, {0.1243, 0.1592, 0.0952, 0.}},
        {"TX 7", aw_tx2 + 5, 0.25, {0.2122, 0., 0.1273, 0.1061}},
        {"TX 8", aw_tx8, 0.1684, {0.1243, 0., 0.0952, 0.1061}},
        {"additive", aw_additive, 0.1740, {0.1953, 0.0977, 0.0645, 0.0488}},
    };
    for (const auto& wave : waves)
        for (const double rate : {44100., 48000., 96000.}) {
            OscillatorPlayer player({wave.name, ot_alias, {{shape, wave.type}, {threshold, wave.top}}});
            player.context.set_samplerate(float(rate));
            // Output comes at twice the context's sample rate, so this many blocks make half a
            // second at each rate.
            player.play(69.f, int(rate / BLOCK_SIZE_OVERSAMPLED));
            const double hertz = measure_frequency(player.left, 440., 2. * rate), level = rms(player.left);
            EXPECT_NEAR(hertz, 440., 0.001) << wave.name << " " << rate;
            EXPECT_NEAR(level, wave.level, 0.004) << wave.name << " " << rate;
            for (int n = 1; n <= 4; ++n) {
                const double amplitude = partial(player.left, 440. * n, 2. * rate).amplitude;
                EXPECT_NEAR(amplitude, wave.harmonics[n - 1], 0.003) << wave.name << " " << rate << " " << n;
            }
        }
}

TEST(Alias, BendsTheWayThroughTheWave)
{
    // The bytes follow from the place. With a wrap of 1/15 the wave is run through twice, so 200
    // becomes 400 - 256 = 144, and a wrap of 1 gives 16 turns. A mask of 0.0627 is 15 of 255 and
    // flips the low four bits, so 200 becomes 199, which the falling half of the ramp turns into
    // 56. Two bits leave steps of a quarter, cut towards silence: 190 falls to 127 and 60 rises to
    // 63. A shape number past the last wave is silent.
    const struct
    {
        Sound sound;
        int place, byte;
    } cases[] = {
        {{"sine", ot_alias}, 0, 124},
        {{"sine", ot_alias}, 62, 0},
        {{"sine", ot_alias}, 191, 255},
        {{"sine from its middle", ot_alias, {{threshold, 0.f}}}, 1, 130},
        {{"masked sine", ot_alias, {{mask, 1.f}}}, 0, 127},
        {{"masked sine", ot_alias, {{mask, 1.f}}}, 64, 255},
        {{"masked by a modulator below 0", ot_alias, {{mask, -0.1f}}}, 64, 255},
        {{"TX 2", ot_alias, {{shape, aw_tx2}}}, 255 - 191, 0},
        {{"TX 2", ot_alias, {{shape, aw_tx2}}}, 255 - 224, 92},
        {{"TX 5", ot_alias, {{shape, aw_tx2 + 3}}}, 255 - 96, 0},
        {{"TX 8", ot_alias, {{shape, aw_tx8}}}, 255 - 96, 252},
        {{"ramp", ot_alias, {{shape, aw_ramp}, {threshold, 1.f}}}, 200, 200},
        {{"ramp up and down", ot_alias, {{shape, aw_ramp}}}, 127, 127},
        {{"ramp up and down", ot_alias, {{shape, aw_ramp}}}, 200, 55},
        {{"ramp twice", ot_alias, {{shape, aw_ramp}, {threshold, 1.f}, {wrap, 1.f / 15.f}}}, 200, 144},
        {{"masked ramp", ot_alias, {{shape, aw_ramp}, {mask, 0.0627f}}}, 200, 255 - (200 ^ 15)},
        {{"ramp masked below", ot_alias, {{shape, aw_ramp}, {mask, 0.0627f, 1}}}, 100, 100 ^ 15},
        {{"ramp masked below", ot_alias, {{shape, aw_ramp}, {mask, 0.0627f, 1}}}, 200, 55},
        {{"pulse", ot_alias, {{shape, aw_pulse}}}, 127, 0},
        {{"pulse", ot_alias, {{shape, aw_pulse}}}, 128, 255},
        {{"16 pulses", ot_alias, {{shape, aw_pulse}, {wrap, 1.f}}}, 7, 0},
        {{"16 pulses", ot_alias, {{shape, aw_pulse}, {wrap, 1.f}}}, 9, 255},
        {{"2 bits", ot_alias, {{shape, aw_ramp}, {threshold, 1.f}, {bitcrush, 2.f}}}, 190, 127},
        {{"2 bits", ot_alias, {{shape, aw_ramp}, {threshold, 1.f}, {bitcrush, 2.f}}}, 192, 191},
        {{"2 bits", ot_alias, {{shape, aw_ramp}, {threshold, 1.f}, {bitcrush, 2.f}}}, 60, 63},
        {{"of a later version", ot_alias, {{shape, n_alias_waves}}}, 60, 127},
    };
    for (const auto& c : cases) {
        OscillatorPlayer player(c.sound);
        EXPECT_EQ(bytes_of_cycle(player)[c.place], c.byte) << c.sound.name << " at " << c.place;
    }
}

TEST(Alias, MakesNoiseThatChangesAtTheThreshold)
{
    // The distance is the number of places for which a random value is held: 8 at a threshold of
    // 0, 127 in the middle and 255 at the top.
    const struct
    {
        float threshold;
        int distance;
    } cases[] = {{0.f, 8}, {0.5f, 127}, {1.f, 255}};
    for (const auto& c : cases) {
        OscillatorPlayer player({"", ot_alias, {{shape, aw_noise}, {threshold, c.threshold}}});
        int changes = 0;
        for (int note = 0; note < 20; ++note) {
            const auto bytes = bytes_of_cycle(player);
            for (int place = 1; place < 256; ++place) {
                if (bytes[place] == bytes[place - 1]) continue;
                ++changes;
                ASSERT_EQ(place % c.distance, 0) << c.threshold;
            }
        }
        // Two random values in a row can be equal by chance and then show no change, so a few may
        // be absent. At a distance of 127 there are two changes in a cycle, 40 in 20 notes, and
        // more than 36 are asked for.
        EXPECT_GT(changes, 18 * (255 / c.distance)) << c.threshold;
    }
}

// A steady push of 0.016 x 0.1 cycles for each sample.
TEST(Alias, IsPushedByAnotherOscillator)
{
    alignas(16) float source[BLOCK_SIZE_OVERSAMPLED];
    std::fill_n(source, BLOCK_SIZE_OVERSAMPLED, 0.1f);
    for (const int type : {aw_sine, aw_pulse}) {
        OscillatorPlayer player({"", ot_alias, {{shape, float(type)}}});
        player.fm_source = source;
        player.fm_depth = 0.1f;
        player.play(69.f, 1500);
        // The push is the same for each sample whatever the note, so it adds a fixed number of
        // hertz instead of a ratio: 0.0016 cycles per sample times the samples per second.
        const double expected = 440. + 0.0016 * OscillatorPlayer::rate;
        EXPECT_NEAR(measure_frequency(player.left, expected), expected, 0.01);
    }
}

TEST(Alias, AddsHarmonics)
{
    OscillatorPlayer player({"", ot_alias, {{shape, aw_additive}}});
    // Clears all amplitudes first, so that harmonics left out of the list are silent. The bytes
    // are reversed because this wave is read from its end to its beginning.
    const auto wave = [&](std::initializer_list<float> amplitudes) {
        std::fill_n(player.slot.extra.values, alias_harmonics, 0.f);
        std::copy(amplitudes.begin(), amplitudes.end(), player.slot.extra.values);
        auto bytes = bytes_of_cycle(player);
        std::ranges::reverse(bytes);
        return bytes;
    };
    EXPECT_EQ(bytes_of_cycle(player)[255 - 3], 171); // a sawtooth until somebody draws another
    // Amplitudes count in proportion to their sum, so 0.3 and 1 give the same peak. The first
    // harmonic peaks at a quarter of 256, the second at a quarter of 128, where the negative sign
    // turns it below 127.
    for (const float loud : {0.3f, 1.f}) {
        EXPECT_EQ(wave({loud})[64], 190);
        EXPECT_EQ(wave({0.f, -loud})[32], 63);
    }
    // A value that is not finite counts as 0, and an empty list gives silence, though there is no
    // sum to divide by.
    EXPECT_EQ(wave({0.5f, std::numeric_limits<float>::quiet_NaN(), INFINITY}), wave({0.5f}));
    EXPECT_EQ(wave({}), std::vector<int>(256, 127));

    // Sounding notes follow within 21 blocks.
    player.slot.extra.values[0] = 1.f;
    player.play(69.f, 17);
    // The recording still holds the silent cycle from before, so this covers that cycle and the 17
    // blocks after it.
    EXPECT_EQ(rms(player.left), 0.);
    player.play(69.f, 8);
    EXPECT_GT(rms(player.left), 0.01);
}

TEST(Alias, PlaysWhatLiesInMemory)
{
    OscillatorPlayer player({"", ot_alias, {{shape, aw_sequence_memory}}});
    OvrinPatch& patch = player.context.get_patch();
    // Reversing puts the bytes in the order of their addresses, so an index into the result is an
    // offset into the memory that is read.
    const auto read = [&](int type) {
        player.set_int(shape, type);
        auto bytes = bytes_of_cycle(player);
        std::ranges::reverse(bytes);
        return bytes;
    };
    patch.stepsequences[0][0].steps[1] = 1.f; // 0x3F800000
    patch.stepsequences[0][1].trigmask = 0xAB;
    const auto steps = read(aw_sequence_memory);
    // The second step takes bytes 4 to 7 with its lowest byte first, so 0x80 and 0x3F come last. A
    // whole sequence takes 88 bytes, with its trigmask 80 bytes in.
    EXPECT_EQ(steps[6], 0x80);
    EXPECT_EQ(steps[7], 0x3F);
    EXPECT_EQ(steps[88 + 80], 0xAB);

    // Values are four bytes wide, so number 63 fills bytes 252 to 255 and its highest byte, 0x12,
    // is the last one heard.
    patch.scene_values(0)[63].i = 0x12345678;
    EXPECT_EQ(read(aw_scene_memory)[255], 0x12);
    patch.daw_extra_state.tuningContents = std::string(300, '!');
    EXPECT_EQ(read(aw_project_memory)[255], '!');
    const auto before = read(aw_oscillator_memory);
    player.set(wrap, 0.001f);
    EXPECT_NE(read(aw_oscillator_memory), before);

    std::fill_n(player.context.audio_in[0], BLOCK_SIZE_OVERSAMPLED, 0.25f);
    std::fill_n(player.context.audio_in[1], BLOCK_SIZE_OVERSAMPLED, -0.25f);
    const auto input = read(aw_audio_input);
    // The two channels take turns byte by byte, so neighbours lie on opposite sides of silence.
    EXPECT_EQ(input[100], 63);
    EXPECT_EQ(input[101], 192);
}

// It reads what it has just written, so it never comes to rest, and yet plays the same each time.
TEST(Alias, FeedsOnItsOwnMemory)
{
    for (const int voices : {1, 7}) {
        OscillatorPlayer player({"", ot_alias, {{shape, aw_own_memory}}});
        player.set_int(6, voices);
        player.stereo = true;
        player.play(50.f, 500);
        const std::vector<float> first = player.left;
        EXPECT_LT(*std::ranges::max_element(first), 1.5f);
        const std::vector<float> end(first.end() - 6400, first.end());
        EXPECT_GT(rms(end), 0.05);
        // The second run matches sample for sample only if a start also resets the memory that the
        // first run has written.
        player.start(50.f);
        player.play(50.f, 500);
        EXPECT_EQ(player.left, first);
        EXPECT_GT(rms(player.right), 0.05);
    }
}

TEST(Alias, OrdersItsMenu)
{
    const OscillatorPlayer player(ot_alias);
    const auto* menu = dynamic_cast<const ParameterDiscreteIndexRemapper*>(player.slot.p[shape].user_data);
    ASSERT_TRUE(menu);
    std::string text;
    // Waves outside a submenu have an empty group, which leaves a bare slash before their names.
    for (const auto& [wave, group] : menu->total_order()) text += group + "/" + menu->name(wave) + " ";
    EXPECT_EQ(text,
              "/Sine /Ramp /Pulse /Noise /Additive /Audio In Quadrant Shaping/TX 2 Quadrant Shaping/TX 3 "
              "Quadrant Shaping/TX 4 Quadrant Shaping/TX 5 Quadrant Shaping/TX 6 Quadrant Shaping/TX 7 "
              "Quadrant Shaping/TX 8 Memory From.../This Alias Instance Memory From.../Oscillator Data "
              "Memory From.../Step Sequencer Data Memory From.../Scene Data Memory From.../DAW Chunk Data ");
}
}
