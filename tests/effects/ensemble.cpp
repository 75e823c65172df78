#include "../support/effect_player.h"
#include "common/effects/ensemble/circuit.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
enum Parameters
{
    filter,
    frequency_1,
    depth_1,
    frequency_2,
    depth_2,
    type,
    clock_rate
};

double sine(double frequency, double rate, std::size_t sample)
{
    return 0.3 * std::sin(2. * std::numbers::pi * frequency * double(sample) / rate);
}

// Milliseconds from an impulse to the loudest answers on the left, the first one first.
std::vector<double> echoes(EffectPlayer& player, std::size_t count)
{
    const std::size_t start = player.played;
    player.play(400, [=](int, std::size_t i) { return i == start ? 0.1 : 0.; });
    std::vector<double> times;
    while (times.size() < count) {
        const auto loudest = std::ranges::max_element(player.left);
        times.push_back(double(loudest - player.left.begin()) / 48.);
        std::fill(loudest - std::min<std::ptrdiff_t>(20, loudest - player.left.begin()), loudest + 20, 0.f);
    }
    std::ranges::sort(times);
    return times;
}
}

// Half as many clock cycles as there are stages; the digital lines are as long as 512 of them.
TEST(Ensemble, LinesAreAsLongAsTheirClockSays)
{
    struct Case
    {
        float type, kilohertz;
        double milliseconds;
    };
    for (const Case& c : {Case{0, 40, 6.4}, Case{2, 40, 3.2}, Case{1, 10, 6.4}, Case{6, 20, 102.4}}) {
        EffectPlayer player(fxt_ensemble,
                            {{depth_1, 0.f}, {depth_2, 0.f}, {type, c.type}, {clock_rate, c.kilohertz}});
        player.play_silence(20);
        EXPECT_NEAR(echoes(player, 1)[0], c.milliseconds, 0.1) << "type " << c.type;
    }
}

TEST(Ensemble, VoicesSwingAThirdOfACycleApart)
{
    // A quarter of a cycle after the start
    EffectPlayer player(fxt_ensemble, {{frequency_1, 0.f}, {depth_2, 0.f}, {type, 0.f}});
    player.play_silence(375);
    const auto times = echoes(player, 2);
    EXPECT_NEAR(times[0], 6.4 * (1. - 0.7125 * 0.5), 0.2);
    EXPECT_NEAR(times[1], 6.4 * (1. + 0.7125), 0.2);
}

// The clocks tick between the samples. Kept to the samples, they would bring noise 42 dB below the sine.
TEST(Ensemble, SwingsWithoutNoise)
{
    EffectPlayer player(fxt_ensemble);
    player.play(100, [](int, std::size_t i) { return sine(1000., 48000., i); });
    player.play(1500, [](int, std::size_t i) { return sine(1000., 48000., i); });
    double noise = 0.;
    for (double frequency = 5000.; frequency < 20000.; frequency += 10.) // clear of the sine's harmonics
        if (std::abs(std::remainder(frequency, 1000.)) > 250.)
            noise += std::pow(partial(player.left, frequency, 48000.).amplitude, 2.);
    EXPECT_LT(decibels(std::sqrt(noise / 2.) / rms(player.left)), -65.);
}

// Patches are balanced for the level at 48 kHz.
TEST(Ensemble, KeepsItsLevelAtEachRate)
{
    struct Case
    {
        float rate;
        double frequency, decibels; // of two lines at the same place
    };
    for (const Case& c :
         {Case{44100, 440, 2.08}, Case{48000, 440, 1.6}, Case{48000, 9000, 1.12}, Case{96000, 440, 1.6},
          Case{96000, 9000, 1.12}, Case{192000, 440, 1.6}, Case{192000, 9000, 1.12}})
    {
        EffectPlayer player(fxt_ensemble, {{depth_1, 0.f}, {depth_2, 0.f}}, c.rate);
        const auto quiet = [&](int, std::size_t i) { return 0.1 * sine(c.frequency, c.rate, i); };
        player.play(600, quiet);
        player.play(1500, quiet);
        EXPECT_NEAR(decibels(rms(player.left) / (0.03 / std::numbers::sqrt2)), c.decibels, 0.4)
            << c.frequency << " Hz at " << c.rate;
    }
}

TEST(Ensemble, HoldsItsLevelWhileItsClockLeaps)
{
    for (const float rate : {44100.f, 192000.f}) {
        EffectPlayer player(fxt_ensemble, {}, rate);
        for (int leap = 0; leap < 24; ++leap) {
            player.set(clock_rate, leap % 2 == 0 ? 100.f : 1.5f);
            player.play(int(rate) / 200, [=](int, std::size_t i) { return sine(440., rate, i); });
            EXPECT_LT(peak(player.left), 1.f) << rate;
        }
    }
}

TEST(Ensemble, CircuitChargesItsCapacitor)
{
    EnsembleCircuit circuit;
    circuit.prepare(48000.);
    // Two capacitors, 1.7 and 0.33 pF, share a jump
    EXPECT_NEAR(circuit.process(f4(0.5f, 0.f, 0.f, 0.f)).first(), 0.5 * 1.7 / 2.03, 0.02);
    // At rest 1 GOhm carries all of the current 4e-9 |0.1 u - 0.001 v|^0.33
    f4 settled;
    for (int i = 0; i < 10000; ++i) settled = circuit.process(f4(0.5f, -0.5f, 0.f, 0.f));
    EXPECT_NEAR(settled.first(), 4. * std::pow(0.05 - 0.001 * settled.first(), 0.33), 0.001);
    EXPECT_NEAR(sum(settled), 0., 1e-5);
}

// Short lines with a fast clock give back more than they take.
TEST(Ensemble, FallsSilentAfterTheNotes)
{
    for (const float stages : {0.f, 1.f, 2.f, 3.f, 6.f}) {
        EffectPlayer player(
            fxt_ensemble,
            {{filter, 70.f}, {depth_1, 0.f}, {depth_2, 0.f}, {type, stages}, {clock_rate, 100.f}, {8, 1.f}});
        player.play(1500, [](int, std::size_t i) { return sine(440., 48000., i); });
        const double while_playing = decibels(rms(player.left));
        player.play_silence(3000);
        player.play_silence(300);
        EXPECT_LT(decibels(rms(player.left) + 1e-9), while_playing - 60.) << "type " << stages;
    }
}
