/*
 * Plays notes on the two FM oscillators and judges the rendered samples by measurement, not
 * against stored sound. One test compares the pitch with equal temperament, the other the
 * sidebands with Bessel functions. Both set their knobs through amount(), which turns a wanted
 * modulation index into a knob position, and do so before play() renders into player.left.
 */
#include "../support/oscillator_player.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

namespace
{
// Positions in slot.p. The two types share numbers: offset restarts at 4, so it equals m3_amount,
// and phase equals m3_frequency. Each ratio must directly follow its amount, because the tests
// below reach it as knob + 1.
enum Knob
{
    m1_amount,
    m1_ratio,
    m2_amount,
    m2_ratio,
    m3_amount,
    m3_frequency,
    offset = 4, // FM2 only
    phase,
    feedback
};

double frequency_of(double note)
{
    return 440. * std::exp2((note - 69.) / 12.);
}

// The setting for a modulation index in radians.
float amount(int type, double index)
{
    // Undoes a cubic law, index = 32 pi a^3 for FM3 and 8 pi a^3 for FM2. Index 1 thus needs about
    // 0.215 on FM3 and 0.341 on FM2.
    return float(std::cbrt(index / ((type == ot_fm3 ? 32. : 8.) * M_PI)));
}

TEST(FM, is_in_tune)
{
    for (const int type : {ot_fm2, ot_fm3})
        for (const float note : {12.f, 45.5f, 69.f, 96.f, 127.f}) {
            OscillatorPlayer player(type);
            player.set(m1_amount, amount(type, 0.8));
            player.set(feedback, 0.3f);
            player.play(note, 1500);
            const double frequency = measure_frequency(player.left, frequency_of(note));
            EXPECT_NEAR(1200. * std::log2(frequency / frequency_of(note)), 0., 0.01) << type << " " << note;
        }
}

// Modulated with an index b, a sine has partials of J_n(b) at n times the modulator's frequency to both
// sides.
struct Modulation
{
    const char* name;
    int type;
    std::function<void(OscillatorPlayer&)> set_up;
    double modulator, index; // frequency in Hz
};

TEST(FM, has_the_partials_of_its_modulators)
{
    // Every block reads this same buffer again, so it must hold whole cycles of 64 samples or the
    // modulator would jump at block borders. Being static, it needs no capture in from_outside.
    alignas(16) static float source[BLOCK_SIZE_OVERSAMPLED]; // 1500 Hz
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) source[i] = float(std::sin(2. * M_PI * i / 64.));

    auto modulator = [](int type, int knob, double index, float ratio) {
        return [=](OscillatorPlayer& p) {
            p.set(knob, amount(type, index));
            if (type == ot_fm2)
                p.set_int(knob + 1, int(ratio));
            else
                p.set(knob + 1, ratio);
        };
    };
    auto extended = [=](int knob, float ratio) {
        return [=](OscillatorPlayer& p) {
            modulator(ot_fm3, knob, 1., ratio)(p);
            p.slot.p[knob + 1].extend_range = true;
        };
    };
    // Expected here: 16 gives 440 Hz whatever the note, and 16 more steps span 69 semitones. So 16
    // + 16 * 36 / 69 lies 36 semitones higher, at 3520 Hz.
    auto absolute = [=](int knob, float ratio) {
        return [=](OscillatorPlayer& p) {
            modulator(ot_fm3, knob, 1., ratio)(p);
            p.slot.p[knob + 1].absolute = true;
        };
    };
    auto from_outside = [](OscillatorPlayer& p) {
        p.fm_source = source;
        p.fm_depth = amount(ot_fm3, 1.5);
    };
    const double f = 200.;
    const Modulation modulations[] = {
        {"FM2 M1", ot_fm2, modulator(ot_fm2, m1_amount, 1., 3.f), 3. * f, 1.},
        {"FM2 M2", ot_fm2, modulator(ot_fm2, m2_amount, 3., 32.f), 32. * f, 3.},
        {"FM2 from outside", ot_fm2, from_outside, 1500., 1.5},
        {"FM3 M1", ot_fm3, modulator(ot_fm3, m1_amount, 2., 3.f), 3. * f, 2.},
        {"FM3 M2", ot_fm3, modulator(ot_fm3, m2_amount, 5., 2.7f), 2.7 * f, 5.},
        {"FM3 M3", ot_fm3, modulator(ot_fm3, m3_amount, 1., 12.f), frequency_of(72.), 1.},
        {"FM3 from outside", ot_fm3, from_outside, 1500., 1.5},
        {"FM3 M1 at 32 to 1", ot_fm3, extended(m1_amount, 32.f), 32. * f, 1.},
        {"FM3 M2 at 1 to 32", ot_fm3, extended(m2_amount, 0.f), f / 32., 1.},
        {"FM3 M1 at 440 Hz", ot_fm3, absolute(m1_amount, 16.f), 440., 1.},
        {"FM3 M2 three octaves above", ot_fm3, absolute(m2_amount, 16.f + 16.f * 36.f / 69.f), 3520., 1.},
    };
    for (const auto& m : modulations) {
        OscillatorPlayer player(m.type);
        m.set_up(player);
        player.play(float(69. + 12. * std::log2(f / 440.)), 6000);
        // Lower sidebands may fall below zero and fold back: 200 - 600 Hz is found at 400 Hz.
        // Folding and odd orders also flip signs, hence the absolute value of J_n.
        for (int n = 0; n < 5; ++n)
            for (const int side : {-1, 1})
                EXPECT_NEAR(partial(player.left, std::fabs(f + side * n * m.modulator)).amplitude,
                            std::fabs(std::cyl_bessel_j(n, m.index)), 1e-3)
                    << m.name << " " << side * n;
    }
}
}
