/*
 * Checks two effects that multiply the input with an oscillator, by the partials they leave and
 * the pitches they give. Most tests play once to let the effect settle and measure a second play
 * of one second, in which whole numbers of hertz complete whole cycles and don't blur into each
 * other. The glide test is the exception: it looks at the very first blocks after a change.
 */
#include "../support/effect_player.h"

#include <gtest/gtest.h>

namespace
{
constexpr double rate = 48000.;

auto sine(double hertz, double level)
{
    return [=](int, std::size_t i) {
        return level * std::sin(2. * std::numbers::pi * hertz / rate * double(i));
    };
}
}

namespace ring
{
enum
{
    frequency = 1,
    detune,
    voices,
    bias,
    linear_region
};
}

// Diodes that bend over the whole range multiply: what is left are the sum and the difference.
TEST(RingModulator, PutsSideBandsInPlaceOfInputAndCarrier)
{
    using namespace ring;
    const double input = 300., carrier = 880., level = 0.1;
    EffectPlayer player(fxt_ring_modulator, {{frequency, 81.f}, {bias, 0.f}, {linear_region, 1.f}});
    player.play(200, sine(input, level));
    player.play(1500, sine(input, level));
    EXPECT_EQ(player.left, player.right);
    // 300 and 880 Hz give 580 and 1180 Hz, each with 0.075 for an input of 0.1.
    for (const double side_band : {carrier - input, carrier + input})
        EXPECT_NEAR(partial(player.left, side_band, rate).amplitude, 0.75 * level, 0.03 * level);
    for (const double gone : {input, carrier, 2. * carrier})
        EXPECT_LT(partial(player.left, gone, rate).amplitude, 0.001 * level);

    // Two voices: one on each side, as far above and below as the detuning says.
    player.set(voices, 2.f);
    player.set(detune, 0.5f);
    player.play(200, sine(input, level));
    player.play(1500, sine(input, level));
    // Half a semitone each way moves 880 Hz to about 905.8 on the left and 854.9 on the right, and
    // the upper side bands to 1205.8 and 1154.9.
    const double higher = carrier * std::exp2(0.5 / 12.), lower = carrier * std::exp2(-0.5 / 12.);
    EXPECT_NEAR(measure_frequency(player.left, higher + input, rate), higher + input, 0.02);
    EXPECT_NEAR(measure_frequency(player.right, lower + input, rate), lower + input, 0.02);

    player.slot.p[detune].absolute = true; // half a hertz
    player.play(200, sine(input, level));
    player.play(1500, sine(input, level));
    // The same 0.5 now counts in hertz, so 1180.5 Hz is expected. The search starts from the
    // undetuned side band.
    EXPECT_NEAR(measure_frequency(player.left, carrier + input, rate), carrier + 0.5 + input, 0.02);
}

// A constant input lets the carriers through, whose pitch is still almost the old one two blocks later.
TEST(RingModulator, GlidesToAnotherDetuning)
{
    const auto after = [](float new_detune) {
        EffectPlayer player(fxt_ring_modulator,
                            {{ring::frequency, 81.f}, {ring::detune, 0.f}, {ring::voices, 2.f}});
        const auto constant = [](int, std::size_t) { return 0.5; };
        player.play(300, constant);
        player.set(ring::detune, new_detune);
        player.play(2, constant);
        return player.left;
    };
    const std::vector<float> resting = after(0.f), leaping = after(1.f);
    float way = 0.f;
    for (std::size_t i = 0; i < resting.size(); ++i) way = std::max(way, std::abs(leaping[i] - resting[i]));
    // A leap by a semitone, 52 Hz here, would put a carrier 0.07 of a cycle ahead after the 64
    // samples, a difference of up to about 0.44 of its height. Staying below 0.2 takes a glide.
    // The player whose detuning stays at 0 gives the reference.
    EXPECT_LT(way, 0.2f * peak(resting));
}

TEST(Treemonster, SingsAlongWithTheInput)
{
    enum
    {
        threshold,
        speed,
        pitch = 4,
        ring_modulation
    };
    for (const double hertz : {82.4, 440., 1318.5})
        for (const float interval : {0.f, 7.f, -12.f}) {
            EffectPlayer player(
                fxt_treemonster,
                {{threshold, -96.f}, {speed, 1.f}, {pitch, interval}, {ring_modulation, 0.f}});
            player.play(1500, sine(hertz, 0.5));
            player.play(1500, sine(hertz, 0.5));
            const double expected = hertz * std::exp2(interval / 12.);
            for (const auto* side : {&player.left, &player.right}) {
                const double cents = 1200. * std::log2(measure_frequency(*side, expected, rate) / expected);
                EXPECT_NEAR(cents, 0., 3.) << hertz << " " << interval;
            }
            EXPECT_NEAR(partial(player.left, expected, rate).amplitude, 0.5, 0.1);
        }

    // Multiplied by itself, a sine is twice as high.
    EffectPlayer player(fxt_treemonster, {{threshold, -96.f}, {speed, 1.f}, {ring_modulation, 1.f}});
    player.play(1500, sine(480., 0.5));
    player.play(1500, sine(480., 0.5));
    // A sine of 0.5 times a full-scale one of the same pitch leaves half of 0.5 at twice the
    // frequency, and a constant, but nothing at 480 Hz.
    EXPECT_NEAR(partial(player.left, 960., rate).amplitude, 0.25, 0.01);
    EXPECT_LT(partial(player.left, 480., rate).amplitude, 0.001);
}

TEST(Treemonster, HearsTheSameSoundsAtHighRates)
{
    for (const float samplerate : {48000.f, 192000.f}) {
        EffectPlayer player(fxt_treemonster, {{3, 60.f}, {5, 0.f}}, samplerate);
        // The sine above is tied to 48 kHz, so this one takes the rate of the player to stay at
        // 1000 Hz.
        const auto tone = [=](int, std::size_t i) {
            return 0.5 * std::sin(2. * std::numbers::pi * 1000. * double(i) / samplerate);
        };
        // One second at either rate: 1500 blocks at 48 kHz, 6000 at 192 kHz.
        player.play(int(samplerate) / BLOCK_SIZE, tone);
        player.play(int(samplerate) / BLOCK_SIZE, tone);
        EXPECT_NEAR(measure_frequency(player.left, 1000., samplerate), 1000., 5.) << samplerate;
    }
}
