/*
 * Plays test signals through fxt_nimbus and judges what comes out by its pitch, loudness, timing
 * and steepness. Each test builds a Nimbus, often plays once to fill the recording and let changes
 * settle, then plays again and measures. The player's left and right hold just the latest play, so
 * a check has to come before the next one. The sample index given to a signal runs on from play to
 * play, so a burst at its start doesn't come again in a later play.
 */
#include "common/base/random.h"
#include "common/dsp/block_ops.h"
#include "echoes.h"

#include <gtest/gtest.h>

namespace
{
enum Settings
{
    mode,
    quality,
    position,
    size,
    pitch,
    density,
    texture,
    spread,
    freeze,
    feedback,
    reverb,
    mix
};
enum Modes
{
    grains,
    pitch_shifter,
    looping_delay,
    spectral
};

constexpr int second = 1500;      // blocks at 48 kHz
constexpr double memory = 32672.; // frames of the recording at 32 kHz

// With the mix at 1 the input itself is not heard. The tests need that: gaps between grains could
// not be counted under a steady sine.
struct Nimbus : EffectPlayer
{
    explicit Nimbus(std::vector<Sound::Setting> settings, float rate = 48000.f)
        : EffectPlayer(fxt_nimbus, settings, rate)
    {
        set(mix, 1.f);
        start();
        seed_everything();
    }
};

double noise(int side, std::size_t sample)
{
    // A hash of side and sample instead of a generator, so an index has the same value in each
    // run. The sides differ because they take even and odd numbers. The product wraps at 32 bits,
    // and the result lies from -0.5 to just below 0.5.
    std::uint32_t x = std::uint32_t(2 * sample + std::size_t(side)) * 2654435761u;
    x = (x ^ x >> 15) * 2246822519u;
    return 0.5 * (double((x ^ x >> 13) >> 8) / 8388608. - 1.);
}

// Never the same twice.
double rising(int, std::size_t sample)
{
    // The phase grows with 200 t + 50 t², so the pitch at time t is 200 + 100 t: 400 Hz after two
    // seconds.
    const double t = double(sample) / 48000.;
    return 0.5 * std::sin(2. * std::numbers::pi * (200. + 50. * t) * t);
}

// Upward zero crossings each second.
double pitch_of(const std::vector<float>& sound)
{
    int crossings = 0;
    for (std::size_t i = 1; i < sound.size(); ++i) crossings += sound[i - 1] < 0.f && sound[i] >= 0.f;
    return crossings * 48000. / double(sound.size());
}
}

// At this density, grains of 32 ms start every 64 ms.
TEST(Nimbus, StartsGrainsAtASteadyRate)
{
    Nimbus player({{size, 0.f}, {density, -0.2958f}, {texture, -1.f}});
    player.play(second, sine(440.));
    player.play(4 * second, sine(440.));
    int starts = 0, silent = 0;
    for (const float x : player.left) {
        // A sample above the threshold starts the count again, so the short dips at the sine's
        // zero crossings don't add up. Comparing with exactly 480 counts a gap once, however long
        // it lasts: the 32 ms between two grains are 1536 samples.
        silent = std::abs(x) < 1e-3f ? silent + 1 : 0;
        starts += silent == 480; // 10 ms
    }
    // Four seconds hold 62.5 starts, so 61 to 64 pass.
    EXPECT_NEAR(starts, 4 / 0.064, 2);
}

TEST(Nimbus, TransposesInEveryMode)
{
    struct Case
    {
        std::vector<Sound::Setting> settings;
        double precision; // grains start where they like, and the others put a sine together from pieces
    };
    const Case cases[] = {
        {{{feedback, 0.f}, {density, 0.f}, {mode, grains}, {density, 0.6f}, {texture, 0.5f}}, 0.03},
        {{{mode, pitch_shifter}}, 0.002},
        {{{mode, looping_delay}, {size, 1.f}}, 0.02},
        {{{mode, spectral}}, 0.06},
    };
    for (const Case& c : cases)
        for (const float semitones : {-12.f, -5.f, 0.f, 7.f, 12.f}) {
            SCOPED_TRACE(testing::Message() << "mode " << c.settings[0].value << " by " << semitones);
            Nimbus player(c.settings);
            player.set(pitch, semitones);
            player.play(2 * second, sine(440.));
            player.play(2 * second, sine(440.));
            const double expected = 440. * std::exp2(semitones / 12.);
            // The pitch shifter at -12 semitones may miss its 220 Hz by 0.44 Hz. One crossing more
            // or less in two seconds is 0.5 Hz, so there the count has to be exact.
            EXPECT_NEAR(pitch_of(player.left), expected, c.precision * expected);
            EXPECT_GT(rms(player.left), 0.02);
        }
}

TEST(Nimbus, PitchShifterKeepsTheLength)
{
    for (const float semitones : {-12.f, 12.f}) {
        Nimbus player({{mode, pitch_shifter}, {pitch, semitones}, {density, -1.f}});
        player.play(3 * second, [](int, std::size_t i) { return i < 48000 ? sine(440.)(0, i) : 0.; });
        const auto is_loud = [](float x) { return std::abs(x) > 0.05f; };
        const auto first = std::find_if(player.left.begin(), player.left.end(), is_loud);
        const auto last = std::find_if(player.left.rbegin(), player.left.rend(), is_loud).base();
        // Played like a tape, the second of sound would last 2 s an octave down and 0.5 s an
        // octave up, both outside the tolerance. If nothing is loud, the difference is -3 s, which
        // fails as well.
        EXPECT_NEAR(double(last - first) / 48000., 1., 0.2) << semitones;
    }
}

TEST(Nimbus, DelaysByItsPosition)
{
    for (const float rate : {22050.f, 48000.f, 192000.f}) {
        const auto delay = [rate](float place) {
            Nimbus player({{mode, looping_delay}, {position, place}, {size, 0.f}, {density, -1.f}}, rate);
            player.play(int(1.5f * rate) / BLOCK_SIZE, click());
            return double(std::ranges::max_element(player.left) - player.left.begin()) / rate;
        };
        const double shortest = delay(0.f);
        EXPECT_LT(shortest, 0.01) << rate;
        // Subtracting the shortest delay removes what the delays have in common and leaves what
        // the position adds: 0.2548 s at 0.25 and 1.019 s at 1, whatever the rate.
        for (const float place : {0.25f, 1.f})
            EXPECT_NEAR(delay(place) - shortest, place * (memory - 64.) / 32000., 1e-4) << rate;
    }
}

// A frozen delay repeats a part of what it holds, whatever comes in.
TEST(Nimbus, LoopsWhatIsFrozen)
{
    for (const float semitones : {0.f, 12.f}) {
        Nimbus player({{mode, looping_delay}, {size, 0.5f}, {position, 0.3f}, {density, -1.f}});
        player.play(2 * second, rising);
        player.set(freeze, 1.f);
        player.set(pitch, semitones);
        // Noise goes in while the loop is frozen. If it got into the loop, the comparison below
        // would fail.
        player.play(second, noise);
        player.play(second, noise);

        // At size 0.5 the loop is 0.13375 of 32544 frames, about 4353, or 6529 samples at 48 kHz.
        // An octave up it is read twice as fast, which gives 3265.
        const double frames = (0.01 + 0.99 / 8.) * (memory - 128.) / std::exp2(semitones / 12.);
        const auto period = std::size_t(std::lround(frames * 48000. / 32000.));
        std::vector<float> difference;
        for (std::size_t i = period; i < player.left.size(); ++i)
            difference.push_back(player.left[i] - player.left[i - period]);
        EXPECT_GT(rms(player.left), 0.05);
        EXPECT_LT(rms(difference), 0.1 * rms(player.left)) << semitones;
    }
}

TEST(Nimbus, HoldsWhatIsFrozenUntilItIsReleased)
{
    for (const int m : {grains, pitch_shifter, looping_delay, spectral}) {
        SCOPED_TRACE(testing::Message() << "mode " << m);
        Nimbus player({{mode, float(m)}, {density, m == grains ? 0.7f : 0.f}, {position, 0.2f}});
        player.play(2 * second, noise);
        player.set(freeze, 1.f);
        player.play_silence(second);
        const double held = rms(player.left);
        player.play_silence(10 * second);
        player.play_silence(second);
        EXPECT_GT(held, 0.01);
        EXPECT_NEAR(decibels(rms(player.left) / held), 0., 6.);

        player.set(freeze, 0.f);
        player.play_silence(6 * second);
        player.play_silence(second);
        EXPECT_LT(peak(player.left), 1e-4f);
    }
}

// No control makes a step in a low tone: neither freezing, even for a moment, nor another mode or quality.
TEST(Nimbus, FrozenTexturesSurviveAStop)
{
    for (const int playback : {grains, pitch_shifter, looping_delay, spectral}) {
        Nimbus player({{mode, float(playback)}, {density, 0.8f}});
        player.play(2 * second, noise);
        player.set(freeze, 1.f);
        player.play_silence(second);
        player.play_silence(second);
        const double before = decibels(rms(player.left));
        EXPECT_GT(before, -40.);
        for (const bool is_new : {false, true}) {
            // The first round resets the running effect, the second initialises it after that.
            // Both are compared with the level from before either.
            is_new ? player.effect->init() : player.effect->reset();
            player.play_silence(10);
            player.play_silence(second);
            EXPECT_NEAR(decibels(rms(player.left) + 1e-9), before, 3.) << playback;
        }
    }
}

TEST(Nimbus, NeverClicks)
{
    struct Change
    {
        int parameter;
        float to;
        int blocks = 900; // to play after it
    };
    // The changes add up: each starts from the settings and the sound that the earlier ones left,
    // so the order of the table matters. Three blocks of freezing are 2 ms.
    const Change changes[] = {
        {freeze, 1.f, 3}, {freeze, 0.f},   {freeze, 1.f},         {freeze, 0.f},         {pitch, 19.f},
        {pitch, -24.f},   {size, 1.f},     {position, 0.f},       {density, 1.f},        {feedback, 1.f},
        {feedback, 0.f},  {density, 0.1f}, {pitch, 0.f},          {size, 0.5f},          {mode, grains},
        {mode, spectral}, {quality, 2.f},  {mode, pitch_shifter}, {mode, looping_delay}, {quality, 1.f},
    };
    for (const int m : {pitch_shifter, looping_delay}) {
        Nimbus player({{mode, float(m)}, {density, -0.5f}, {position, 0.1f}});
        player.play(second, sine(110.));
        float before = player.left.back();
        for (const Change& change : changes) {
            player.set(change.parameter, change.to);
            player.play(change.blocks, sine(110.));
            float steepest = 0.f;
            // The exchange hands back the previous sample while it stores the new one. As that
            // sample outlives the loop, the seam between two plays is checked too.
            for (const float x : player.left)
                steepest = std::max(steepest, std::abs(x - std::exchange(before, x)));
            // A full-scale sine of 110 Hz moves by at most 0.0144 per sample, and by 0.043 when 19
            // semitones higher, so a smooth tone stays below the limit.
            EXPECT_LT(steepest, 0.05f) << "mode " << m << ", " << change.parameter << " to " << change.to;
            EXPECT_GT(peak(player.left), 0.01f);
        }
    }
}

// Diffusion spreads a click over time but keeps all of it.
TEST(Nimbus, DiffusesClicks)
{
    Nimbus plain({{mode, looping_delay}, {density, -1.f}}), diffuse({{mode, looping_delay}, {density, 1.f}});
    plain.play(second, click());
    diffuse.play(second, click());
    EXPECT_LT(peak(diffuse.left), 0.4f * peak(plain.left));
    EXPECT_NEAR(decibels(rms(diffuse.left) / rms(plain.left)), 0., 1.);
}

TEST(Nimbus, ReverbRingsAndFades)
{
    double last = 0.;
    for (const float amount : {0.f, 0.5f, 1.f}) {
        Nimbus player({{mode, looping_delay}, {density, -1.f}, {reverb, amount}});
        const auto half_second = [&] {
            player.play(second / 2, [](int, std::size_t i) { return i < 480 ? noise(0, i) : 0.; });
            return rms(player.left);
        };
        // This half second takes in the burst of 10 ms. The next two get silence and hear what
        // remains of it.
        half_second();
        const double tail = half_second();
        EXPECT_GE(tail, 2. * last) << amount;
        // Without reverb both levels may be zero, and the strict comparison needs a floor to hold.
        EXPECT_LT(half_second(), std::max(tail, 1e-9)) << amount;
        last = tail;
    }
}

TEST(Nimbus, HasFourQualities)
{
    for (const int q : {0, 1, 2, 3}) {
        Nimbus player({{mode, looping_delay}, {density, -1.f}, {quality, float(q)}});
        const auto high_left = [](int side, std::size_t i) { return side == 0 ? sine(7800.)(0, i) : 0.; };
        player.play(second, high_left);
        player.play(second, high_left);
        // The lower bit of the quality stands for mono, the upper for low fidelity. So quality 0
        // is heard on the left, 1 on both sides, and 2 and 3 on neither, as 7800 Hz doesn't get
        // through there.
        const bool mono = q % 2, low = q >= 2;
        EXPECT_EQ(rms(player.left) > 0.01, !low) << q;
        EXPECT_EQ(rms(player.right) > 0.01, mono && !low) << q;
    }
}

// From one repeat to the next, a low-fidelity delay loses its bass.
TEST(Nimbus, FeedsBackLessBassInLowFidelity)
{
    for (const auto& [q, frames, change] : {std::tuple{0, memory, 1.1}, {2, 2. * 65376., -10.2}}) {
        Nimbus player({{mode, looping_delay}, {density, -1.f}, {feedback, 0.9f}, {quality, float(q)}});
        // The position is a share of the recording, whose length depends on the quality: 16000
        // frames are 0.49 of 32672 but 0.122 of 130752.
        player.set(position, float(16000. / frames)); // half a second
        player.start();
        const auto hum = [](int, std::size_t i) {
            return i < 14400 ? 0.05 * std::sin(2. * std::numbers::pi * 100. * double(i) / 48000.) : 0.;
        };
        // The hum lasts 0.3 s and comes back at 0.5 s and 1 s. The four plays end at 0.54, 0.67,
        // 1.04 and 1.17 s, so the second and the fourth hear the same stretch of two successive
        // repeats.
        player.play(second / 2 + 60, hum);
        player.play(200, hum);
        const double first = rms(player.left);
        player.play(second / 2 - 200, hum);
        player.play(200, hum);
        EXPECT_NEAR(decibels(rms(player.left) / first), change, 1.) << q;
    }
}

TEST(Nimbus, NamesItsControlsByMode)
{
    const struct
    {
        const char *size, *density, *texture;
        bool density_is_bipolar, texture_is_bipolar, has_spread;
    } cases[] = {{"Size", "Density", "Texture", true, false, true},
                 {"Size", "Diffusion", "Filter", false, true, false},
                 {"Size", "Diffusion", "Filter", false, true, false},
                 {"Warp", "Smear", "Texture", true, true, false}};
    Nimbus player({});
    for (int m = 0; m < 4; ++m) {
        player.set(mode, float(m));
        const Parameter* p = player.slot.p;
        EXPECT_EQ(p[size].get_label(), cases[m].size);
        EXPECT_EQ(p[density].get_label(), cases[m].density);
        EXPECT_EQ(p[texture].get_label(), cases[m].texture);
        EXPECT_FALSE(p[size].is_bipolar());
        EXPECT_EQ(p[density].is_bipolar(), cases[m].density_is_bipolar);
        EXPECT_EQ(p[texture].is_bipolar(), cases[m].texture_is_bipolar);
        EXPECT_EQ(p[spread].is_deactivated(), !cases[m].has_spread);
    }
}

// All controls at once, in any order: the sound never leaves full scale, and a reset ends it.
TEST(Nimbus, StandsWildAutomation)
{
    Nimbus player({});
    MinimalStandard random(7);
    for (int change = 0; change < 6000; ++change) {
        const int index = int(random.next() % n_fx_params);
        const Parameter& p = player.slot.p[index];
        if (index == mix) continue;
        // The random number is stretched to between -0.2 and 1.2 and then limited, so about one in
        // seven lands on each end.
        if (p.value_kind == ValueKind::floating) // now and then at an end
            player.set(index, p.min_value.f + (p.max_value.f - p.min_value.f) *
                                                  limit_range(1.4f * random.next_01() - 0.2f, 0.f, 1.f));
        else
            player.set(index, float(random.next() % 4));
        player.play(int(random.next() % 16) + 1, noise);
        ASSERT_LT(peak(player.left), 1.5f) << "change " << change;
    }
    player.effect->reset();
    player.play_silence(second);
    EXPECT_LT(peak(player.left), 1e-3f);
}

TEST(Nimbus, GrainsComeFromTheirPositionAndSpread)
{
    const auto play_burst = [](float position_knob, float spread_knob) {
        Nimbus player({{size, 0.f}, {density, 0.8f}, {position, position_knob}, {spread, spread_knob}});
        player.play(second, sine(440.));
        // Two seconds push the first tone out of a recording of about one, so what is returned,
        // the second after the burst, holds repeats of the burst alone.
        player.play_silence(2 * second);
        player.play(150, sine(440.)); // a tenth of a second
        player.play_silence(second);
        return std::pair(player.left, player.right);
    };
    const auto loudest_at = [](const std::vector<float>& sound) { // in seconds
        std::size_t best = 0;
        double highest = 0.;
        for (std::size_t i = 0; i + 4800 < sound.size(); i += 480) {
            const double level = rms({sound.begin() + long(i), sound.begin() + long(i) + 4800});
            if (level > highest) highest = level, best = i;
        }
        return double(best) / 48000.;
    };
    EXPECT_LT(loudest_at(play_burst(0.f, 0.f).first), 0.15);
    // A position of 0.6 reads about 0.61 s back. The burst began 0.1 s before the returned sound
    // does, so its repeat starts near 0.51 s.
    EXPECT_NEAR(loudest_at(play_burst(0.6f, 0.f).first), 0.55, 0.15);

    const auto [near_left, near_right] = play_burst(0.3f, 0.f);
    const auto [wide_left, wide_right] = play_burst(0.3f, 1.f);
    // The level of the difference relative to that of the left side, 0 for equal sides. The left
    // is a copy because it is overwritten, once its level has been taken.
    const auto apart = [](std::vector<float> left, const std::vector<float>& right) {
        const double level = rms(left);
        for (std::size_t i = 0; i < left.size(); ++i) left[i] -= right[i];
        return rms(left) / level;
    };
    EXPECT_LT(apart(near_left, near_right), 0.01);
    EXPECT_GT(apart(wide_left, wide_right), 0.1);
}
