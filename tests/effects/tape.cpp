/*
 * Compares the tape effect with the formulas it should follow. The hysteresis model is run
 * directly against a slow, plain solution of the same equation. The other tests play through the
 * effect and measure levels: Section leaves one part of the machine on, and gain_at gives the gain
 * at one frequency. Those for hiss and wear need no tone or only a steady one, and look at the
 * loudness over time.
 */
#include "../support/effect_player.h"
#include "common/effects/tape/hysteresis.h"

#include <gtest/gtest.h>

using namespace tarndsp;

namespace
{
// The order is that of the slot's parameters, since the names serve as indices. drive, speed and
// depth also carry the switches of the three sections.
enum Parameters
{
    drive,
    saturation,
    bias,
    tone,
    speed,
    gap,
    spacing,
    thickness,
    depth,
    amount,
    variance,
    mix
};

// One section of the machine, the others switched off.
struct Section : EffectPlayer
{
    Section(int switched_on, const std::vector<Sound::Setting>& settings) : EffectPlayer(fxt_tape, settings)
    {
        for (int section : {drive, speed, depth}) slot.p[section].deactivated = section != switched_on;
    }
};

double gain_at(EffectPlayer& player, double frequency)
{
    const auto sine = [=](int, std::size_t i) {
        return 0.1 * std::sin(2. * std::numbers::pi * frequency * double(i) / 48000.);
    };
    player.play(300, sine);
    // Only this second stretch is measured, the first lets filters settle. partial picks out the
    // one frequency, so distortion doesn't count as gain.
    player.play(1500, sine);
    return decibels(partial(player.left, frequency, 48000.).amplitude / 0.1);
}

// The equation of Jiles and Atherton, step by step with as many iterations as it takes.
struct PlainHysteresis
{
    const double largest, shape, reversible;
    double m = 0., h = 0., change = 0.;

    double rate(double m, double h, double change) const
    {
        // m feeds back a little into the field that acts on the tape. At q = 0 coth is infinite,
        // but the branches for tiny values below then leave it out.
        const double q = (h + 0.0016 * m) / shape, coth = 1. / std::tanh(q);
        const bool tiny = std::abs(q) < 1e-3;
        // coth q - 1 / q approaches q / 3 near zero, and its slope 1 / 3. Computed directly at q =
        // 0.001, two numbers near 1000 would have to cancel down to 0.0003.
        const double distance = largest * (tiny ? q / 3. : coth - 1. / q) - m;
        const double slope = largest / shape * (tiny ? 1. / 3. : 1. / (q * q) - coth * coth + 1.);
        const double direction = change >= 0. ? 1. : -1.;
        // While the field moves away from where the curve would pull the magnetisation, only the
        // reversible part follows.
        const double moved = distance * direction <= 0.
                                 ? 0.
                                 : (1. - reversible) * distance /
                                       ((1. - reversible) * direction * 0.47875 - 0.0016 * distance);
        return (moved + reversible * slope) / (1. - reversible * slope * 0.0016) * change;
    }
    double process(double field)
    {
        // The new slope leans on the previous one. With a field that rises by 1 per sample it
        // settles at 1 / 1.9, about 0.53. The rate before the step needs the old m, h and change,
        // so these are replaced only at the end.
        const double next_change = 1.75 / 1.9 * (field - h) - 0.75 * change, before = rate(m, h, change);
        double next = m;
        // Looks for next = m + before + rate(next). The factor 0.5 belongs to the search and not
        // to the equation: each pass goes half of the remaining way, which keeps it from swinging.
        for (int i = 0; i < 100; ++i) next += 0.5 * (m + before + rate(next, field, next_change) - next);
        h = field;
        change = next_change;
        return m = next;
    }
};
}

TEST(Tape, MagnetisationFollowsTheHysteresisEquation)
{
    const TapeCurve curves[] = {
        {.saturation = 1.25f, .steepness = 4.088f, .reversible = 0.697f, .level = 1.f},
        {.saturation = 0.5f, .steepness = 12.02f, .reversible = -0.01f, .level = 1.f},
        {.saturation = 2.f, .steepness = 0.5f, .reversible = 0.97f, .level = 1.f},
    };
    for (const TapeCurve& curve : curves) {
        // The reference takes the inverse of the steepness.
        PlainHysteresis plain{curve.saturation, 1. / curve.steepness, curve.reversible};
        TapeHysteresisModel model;
        double error = 0., largest = 0.;
        for (int i = 0; i < 20000; i += 4) {
            alignas(16) float field[4];
            for (int n = 0; n < 4; ++n)
                field[n] = float(0.3 * std::sin(0.0031 * (i + n)) + 0.1 * std::sin(0.11 * (i + n)));
            double expected[4];
            // Has to come before the model runs, for that writes its results over the field.
            for (int n = 0; n < 4; ++n) expected[n] = plain.process(field[n]);
            alignas(16) float opposite[4];
            (-f4::load(field)).store(opposite);
            // The second side gets the negated field and must give the negated result, hence the
            // sum in its error below.
            model.process(field, opposite, curve);
            for (int n = 0; n < 4; ++n) {
                error =
                    std::max({error, std::abs(field[n] - expected[n]), std::abs(opposite[n] + expected[n])});
                largest = std::max(largest, std::abs(expected[n]));
            }
        }
        EXPECT_LT(error, 0.003 * largest) << curve.saturation;
    }
}

TEST(Tape, ToneTiltsAround800Hertz)
{
    Section flat(drive, {}), bright(drive, {{tone, 0.5f}});
    // The difference to the flat setting leaves out whatever else the drive section does to the
    // level.
    EXPECT_NEAR(gain_at(bright, 60.) - gain_at(flat, 60.), -4.5, 0.3);
    EXPECT_NEAR(gain_at(bright, 15000.) - gain_at(flat, 15000.), 9., 0.3);
}

// Distance, thickness and gap against the length of the wave on the tape.
TEST(Tape, HeadLosesTreble)
{
    Section player(speed, {{speed, 7.5f}, {spacing, 2.f}, {gap, 5.f}, {thickness, 8.f}});
    for (const double frequency : {1000., 4000., 9000., 14000.}) {
        // 7.5 inches per second are 0.1905 metres per second. At 14 kHz the wave number is about
        // 462000 per metre, and a distance of 2 micrometres alone costs 8 dB.
        const double wave_number = 2. * std::numbers::pi * frequency / (7.5 * 0.0254);
        // The thickness enters in full, the gap with half of its 5 micrometres.
        const double t = wave_number * 8e-6, g = wave_number * 2.5e-6;
        const double expected =
            decibels(std::exp(-wave_number * 2e-6) * (1. - std::exp(-t)) / t * std::sin(g) / g);
        EXPECT_NEAR(gain_at(player, frequency), expected, 1.) << frequency;
    }
    Section bumpy(speed, {{gap, 10.f}});
    EXPECT_NEAR(gain_at(bumpy, 152.4), 23.05, 0.3);
}

// Worn tape goes on hissing when nobody plays any more, for two seconds, and fades within another.
TEST(Tape, HissFadesAfterTheMusic)
{
    for (const float rate : {48000.f, 192000.f}) {
        EffectPlayer player(fxt_tape, {{depth, 1.f}, {amount, 0.5f}}, rate);
        // Each call goes on where the last one ended, so the durations below add up to one
        // timeline. It counts samples at the given rate, as the fade must last equally long at
        // both.
        const auto hiss = [&](float seconds, bool input_active = false) {
            std::vector<float> heard;
            while (float(heard.size()) < seconds * rate) {
                alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
                player.place.process(left, right, input_active);
                heard.insert(heard.end(), left, left + BLOCK_SIZE);
            }
            return rms(heard);
        };
        const double full = hiss(1.f, true);
        // From 0 to 1.9 seconds after the music the hiss keeps its level.
        EXPECT_NEAR(decibels(hiss(1.9f) / full), 0., 1.);
        hiss(0.5f);
        // Between 2.4 and 2.6 seconds a straight fade from 2 to 3 is halfway down, which is -6 dB.
        EXPECT_NEAR(decibels(hiss(0.2f) / full), -6., 1.);
        hiss(0.3f);
        // Around 2.92 seconds less than a tenth is left.
        EXPECT_LT(decibels(hiss(0.05f) / full), -20.) << rate;
        hiss(0.1f);
        // Past 3 seconds the output is exactly zero.
        EXPECT_EQ(hiss(0.1f), 0.);
    }
}

TEST(Tape, WearBringsNoiseAndDropouts)
{
    // 0.25 peak to peak through a low pass at 2 kHz
    Section hissing(depth, {{depth, 1.f}, {amount, 0.5f}});
    hissing.play_silence(3000);
    // Even noise of that width has an RMS of 0.25 / sqrt(12), about 0.072. With 0.1163 of its
    // power left it is 0.0246, or -32.2 dB.
    EXPECT_NEAR(decibels(rms(hissing.left)), decibels(0.25 / std::sqrt(12.) * std::sqrt(0.1163)), 0.7);

    // Crinkled stretches are duller than clean ones
    Section chewed(depth, {{depth, 1.f}, {amount, 0.f}});
    // Two radians per sample are about 15.3 kHz at 48 kHz, so a loss of treble shows directly as a
    // loss of level.
    const auto sine = [](int, std::size_t i) { return 0.3 * std::sin(2. * double(i)); };
    double softest = 1., loudest = 0.;
    for (int i = 0; i < 300; ++i) {
        // Short stretches, so that crinkled and clean ones don't average out.
        chewed.play(15, sine);
        softest = std::min(softest, rms(chewed.left));
        loudest = std::max(loudest, rms(chewed.left));
    }
    EXPECT_GT(decibels(loudest / softest), 2.);
    EXPECT_LT(decibels(loudest / softest), 12.);
}
