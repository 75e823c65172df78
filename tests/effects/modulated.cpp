#include "common/base/random.h"
#include "common/effects/shared/effect_lfo.h"
#include "echoes.h"

#include <gtest/gtest.h>

namespace
{
double level_at(const std::vector<float>& samples, double hertz)
{
    return partial(samples, hertz, 48000.).amplitude;
}

// From the answer to a click that came as the first sample.
double gain_at(const std::vector<float>& answer, double hertz)
{
    const std::complex<double> step = std::polar(1., -2. * std::numbers::pi * hertz / 48000.);
    std::complex<double> now = 1., sum = 0.;
    for (const float x : answer) {
        sum += double(x) * now;
        now *= step;
    }
    return std::abs(sum);
}
}

TEST(EffectLfo, ShapesTurnWithoutAStep)
{
    const struct
    {
        int shape;
        float phase, value;
    } cases[] = {
        {EffectLfo::sine, 0.25f, 1.f},     {EffectLfo::sine, 0.5f, 0.f},
        {EffectLfo::triangle, 0.f, 1.f},   {EffectLfo::triangle, 0.5f, -1.f},
        {EffectLfo::sawtooth, 0.49f, 0.f}, {EffectLfo::sawtooth, 0.98f, 1.f},
        {EffectLfo::sawtooth, 0.99f, 0.f}, {EffectLfo::square, 0.49f, 1.f},
        {EffectLfo::square, 0.5f, 0.f},    {EffectLfo::square, 0.75f, -1.f},
        {EffectLfo::square, 0.99f, 0.f},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(EffectLfo::wave(c.shape, c.phase), c.value, 1e-4) << c.shape << " " << c.phase;
}

// A new value for each cycle, held by one and slowly approached by the other; standing still, for each of
// sixteen places.
TEST(EffectLfo, RandomShapesMoveOncePerCycle)
{
    for (const int shape : {EffectLfo::sample_and_hold, EffectLfo::noise}) {
        EffectLfo lfo;
        int steps = 0;
        float lowest = 1.f, highest = -1.f;
        for (int i = 0; i < 10000; ++i) { // a hundred cycles
            const float before = lfo.output.target;
            lfo.process_block(shape, 0.01f, 1.f, 0.f);
            steps += std::abs(lfo.output.target - before) > 0.05f;
            lowest = std::min(lowest, lfo.output.target);
            highest = std::max(highest, lfo.output.target);
        }
        EXPECT_GT(highest - lowest, 0.6f);
        if (shape == EffectLfo::sample_and_hold)
            EXPECT_NEAR(steps, 95, 8);
        else
            EXPECT_EQ(steps, 0);
    }
    EffectLfo standing;
    const auto at = [&](float place) {
        standing.process_block(EffectLfo::sample_and_hold, 0.f, 1.f, place);
        return standing.output.target;
    };
    const float here = at(0.3f);
    EXPECT_EQ(at(0.31f), here);
    EXPECT_NE(at(0.33f), here);
}

// One stage takes away the frequency at its centre, and each further one another.
TEST(Phaser, HasANotchForEachStage)
{
    for (const int stages : {1, 2, 5, 16}) {
        // Feedback, depth, mix, count, spread
        EffectPlayer player(fxt_phaser, {{1, 0.f}, {4, 0.f}, {6, 0.5f}, {8, float(stages)}, {9, 0.2f}});
        player.play(200, click());
        if (stages == 1) {
            EXPECT_LT(gain_at(player.left, 440. * std::exp2(0.125)), 0.02);
        }

        int notches = 0;
        double before = 1., last = 1.;
        for (double hertz = 10.; hertz < 23900.; hertz *= 1.004) {
            const double gain = gain_at(player.left, hertz);
            notches += last < before && last < gain && last < 0.1;
            before = last;
            last = gain;
        }
        EXPECT_EQ(notches, stages);
    }
}

TEST(Phaser, SweepsBothSidesApart)
{
    // One stage, with the wave standing at its top on the left and at its bottom on the right
    EffectPlayer player(fxt_phaser, {{3, -7.f}, {4, 0.5f}, {5, 1.f}, {6, 0.5f}, {8, 1.f}});
    player.slot.p[3].deactivated = true;
    player.play_silence(200);
    const std::size_t start = player.played;
    player.play(200, [=](int, std::size_t i) { return i == start ? 1. : 0.; });
    EXPECT_LT(gain_at(player.left, 440. * std::exp2(1.125)), 0.02);
    EXPECT_LT(gain_at(player.right, 440. * std::exp2(-0.875)), 0.02);
}

// A square wave moves its notches 50 times a second, and most of what comes out goes in again.
TEST(Phaser, HoldsItsLevelWhileTheSweepLeaps)
{
    // Feedback, sharpness, rate, depth, mix, count, waveform
    EffectPlayer player(fxt_phaser,
                        {{1, 1.f}, {2, -1.f}, {3, 5.7f}, {4, 1.f}, {6, 1.f}, {8, 12.f}, {10, 1.f}});
    MinimalStandard random(1);
    player.play(6000, [&](int, std::size_t) { return 0.5 * random.next_pm1(); });
    EXPECT_LT(std::max(peak(player.left), peak(player.right)), 8.f);
}

// Also while modulation asks for more feedback than there is.
TEST(Phaser, FallsSilentAfterTheNotes)
{
    for (const float feedback : {-1.4f, 1.4f}) {
        EffectPlayer player(fxt_phaser);
        player.set(1, feedback);
        player.play(1500, sine(440.));
        player.play_silence(3000);
        player.play_silence(300);
        EXPECT_LT(peak(player.left), 1e-3f);
    }
}

// Combs two samples below the notes asked for; an arpeggio plays them one after the other.
TEST(Flanger, CombsAreTunedToNotes)
{
    const auto echo_time = [](int octave) { return 1. / (220. * (1 << octave)) + 2. / 48000.; };
    // Mode, depth, count, base pitch, spacing, width (0 dB leaves a third of it), mix
    const std::vector<Sound::Setting> settings = {{0, 1},    {1, 0},    {2, 1.f},    {3, 0.f}, {4, 3.f},
                                                  {5, 57.f}, {6, 12.f}, {9, 9.542f}, {10, 1.f}};
    EffectPlayer player(fxt_flanger, settings);
    player.play(100, click());
    const auto echoes = find_echoes(player.left, 0.05f, 0.0005);
    ASSERT_EQ(echoes.size(), 3u);
    for (int k = 0; k < 3; ++k) EXPECT_NEAR(echoes[2 - k].seconds, echo_time(k), 1.2e-5) << k;

    EffectPlayer arpeggio(fxt_flanger, settings);
    arpeggio.set(0, 3);
    for (int k = 0; k < 4; ++k) {
        // Two combs a second, each in the middle of its time
        arpeggio.play_silence(k == 0 ? 375 : 750 - 100);
        const std::size_t start = arpeggio.played;
        arpeggio.play(100, [=](int, std::size_t i) { return i == start ? 1. : 0.; });
        const auto heard = find_echoes(arpeggio.left, 0.05f, 0.0005);
        ASSERT_EQ(heard.size(), 1u) << k;
        EXPECT_NEAR(heard[0].seconds, echo_time(k), 1.2e-5) << k;
    }
}

// Combs that stand still give back more than they take.
TEST(Flanger, FallsSilentAfterTheNotes)
{
    for (int mode = 0; mode < 4; ++mode)
        for (int shape = 0; shape < 6; ++shape) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << ", shape " << shape);
            EffectPlayer player(fxt_flanger, {{0, float(mode)}, {1, float(shape)}, {3, 0.3f}, {7, 1.f}});
            player.play(1500, sine(440.));
            const double while_playing = decibels(rms(player.left));
            player.play_silence(3000);
            player.play_silence(300);
            EXPECT_LT(decibels(rms(player.left) + 1e-9), while_playing - 60.);
            EXPECT_EQ(player.effect->ringout_blocks(), 32 * 48000 / BLOCK_SIZE);
        }
}

// Time, depth, feedback
TEST(Chorus, FallsSilentAfterTheNotes)
{
    for (const float time : {-11.f, -6.f, -3.f}) {
        EffectPlayer player(fxt_chorus, {{0, time}, {2, 0.f}, {3, 1.f}});
        player.play(1500, sine(440.));
        const double while_playing = decibels(rms(player.left));
        player.play_silence(3000);
        player.play_silence(300);
        EXPECT_LT(decibels(rms(player.left) + 1e-9), while_playing - 60.) << time;
    }
}

TEST(Freqshift, MovesFrequenciesByHertz)
{
    const struct
    {
        float left, right;
        bool extended;
        double left_hertz, right_hertz;
    } cases[] = {{1.f, 1.f, false, 10., 10.},
                 {-3.f, 0.5f, false, -30., -15.},
                 {0.5f, -1.f, true, 500., -500.},
                 {0.f, 1.f, false, 0., 0.}};
    for (const auto& c : cases) {
        EffectPlayer player(fxt_freqshift, {{0, c.left}, {1, c.right}});
        player.slot.p[0].extend_range = c.extended;
        player.play(1500, sine(2000.));
        player.play(1500, sine(2000.));
        EXPECT_NEAR(level_at(player.left, 2000. + c.left_hertz), 0.5, 0.02);
        EXPECT_NEAR(level_at(player.right, 2000. + c.right_hertz), 0.5, 0.02);
        if (c.left_hertz == 0.) continue;
        EXPECT_LT(level_at(player.left, 2000. - c.left_hertz), 0.001); // no mirror image
        EXPECT_LT(level_at(player.left, 2000.), 0.001);
    }
}

TEST(Freqshift, EchoesClimb)
{
    // 20 Hz up, a quarter of a second, feedback
    EffectPlayer player(fxt_freqshift, {{0, 2.f}, {2, -2.f}, {3, 0.9f}});
    player.play(375, [](int, std::size_t i) { return i < 9600 ? sine(1000.)(0, i) : 0.; });
    for (int echo = 1; echo <= 3; ++echo) {
        player.play(375, [](int, std::size_t) { return 0.; });
        const std::vector<float> middle(player.left.begin() + 2400, player.left.begin() + 7200);
        EXPECT_NEAR(measure_frequency(middle, 1000. + 20. * echo, 48000.), 1000. + 20. * echo, 0.5);
    }
}

// A tone from the horn comes and goes with it, and arrives sooner or later.
TEST(RotarySpeaker, HornTurnsAsSet)
{
    for (const float tempo : {1.f, 2.f}) {
        // 2 Hz at 120 beats a minute, no Doppler, tremolo
        EffectPlayer player(fxt_rotary, {{0, 1.f}, {1, 0.f}, {2, 1.f}, {6, 0.f}});
        player.slot.p[0].temposync = player.slot.p[4].deactivated = true;
        player.context.temposyncratio = tempo;
        player.play(150, sine(5000.));

        std::vector<double> levels;
        for (int i = 0; i < 500; ++i) { // one second
            player.play(3, sine(5000.));
            levels.push_back(level_at(player.left, 5000.));
        }
        int turns = 0;
        for (std::size_t i = 0; i < levels.size(); ++i)
            turns += levels[i] > 0.3 && levels[(i + 1) % levels.size()] <= 0.3;
        EXPECT_EQ(turns, int(2.f * tempo));
        EXPECT_NEAR(*std::max_element(levels.begin(), levels.end()), 0.5, 0.05);
    }
}

TEST(RotarySpeaker, HornComesNearerAndGoes)
{
    EffectPlayer player(fxt_rotary, {{0, 1.f}, {1, 1.f}, {2, 0.f}, {6, 0.f}});
    player.slot.p[4].deactivated = true;
    player.play(150, sine(5000.));
    double last = 0., late = 0., nearest = 0., farthest = 0.; // in samples
    for (int i = 0; i < 500; ++i) {
        const double now = partial((player.play(3, sine(5000.)), player.left), 5000., 48000.).phase;
        if (i > 0) late += std::remainder(last - now, 2. * std::numbers::pi) / (2. * std::numbers::pi) * 9.6;
        last = now;
        nearest = std::min(nearest, late);
        farthest = std::max(farthest, late);
    }
    EXPECT_NEAR(farthest - nearest, 2. * 0.0018 * 48000., 2.); // across the circle
}
