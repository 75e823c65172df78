/*
 * Checks the two FM oscillators against the theory of frequency modulation and against a model
 * computed sample by sample. The amount function turns a modulation index into a knob setting, the
 * small lambdas build functions that set up a player, and the loop then looks for partials at the
 * places and heights that Bessel functions give. Further tests cover the first sample of a note,
 * settings loaded from older revisions, and the defaults of a new sound.
 */
#include "../support/oscillator_player.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{
// The two types share these places but use some of them differently: 4 is the third modulator's
// amount in FM3 and the offset in FM2, and 5 is its frequency or the phase.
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

// The setting for a modulation index in radians.
float amount(int type, double index)
{
    // Undoes the knob's curve, where the index is pi times 8 or 32 times the cube of the setting.
    // For an index of 1 this gives about 0.34 in FM2 and 0.215 in FM3.
    return float(std::cbrt(index / ((type == ot_fm3 ? 32. : 8.) * M_PI)));
}

// Modulated with an index b, a sine has partials of J_n(b) at n times the modulator's
// frequency to both sides.
struct Modulation
{
    const char* name;
    int type;
    std::function<void(OscillatorPlayer&)> set_up;
    double modulator, index; // frequency in Hz
};

TEST(FM, HasThePartialsOfItsModulators)
{
    // Static, so that from_outside can use it without a capture and the pointer kept by the player
    // stays valid. The block is played over and over, so it has to hold whole periods of 64
    // samples to make a steady sine.
    alignas(16) static float source[BLOCK_SIZE_OVERSAMPLED]; // 1500 Hz
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) source[i] = float(std::sin(2. * M_PI * i / 64.));

    auto modulator = [](int type, int knob, double index, float ratio) {
        return [=](OscillatorPlayer& p) {
            p.set(knob, amount(type, index));
            // The ratio is a whole number in FM2 and a floating one in FM3, so the parameter has
            // to be set through the matching function.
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
    auto absolute = [=](int knob, float ratio) {
        return [=](OscillatorPlayer& p) {
            modulator(ot_fm3, knob, 1., ratio)(p);
            p.slot.p[knob + 1].absolute = true;
        };
    };
    auto pushed = [=](int knob, float apart) {
        return [=](OscillatorPlayer& p) {
            modulator(ot_fm2, knob, 1., 3.f)(p);
            p.set(offset, apart);
        };
    };
    auto from_outside = [](OscillatorPlayer& p) {
        p.fm_source = source;
        // The FM3 curve is used for both types, because modulation from outside has the same
        // strength in FM2 and FM3.
        p.fm_depth = amount(ot_fm3, 1.5);
    };
    const double f = 200.;
    // The offset moves the two FM2 modulators apart by 10/pi Hz each, from 600 to about 603.2 and
    // 596.8. In the extended range 0 stands for a ratio of 1/32 and 32 for 32. As an absolute
    // frequency 16 is 440 Hz and 16 units span 69 semitones, so 16 x 36 / 69 more is three
    // octaves, or 3520 Hz.
    const Modulation modulations[] = {
        {"FM2 M1", ot_fm2, modulator(ot_fm2, m1_amount, 1., 3.f), 3. * f, 1.},
        {"FM2 M2", ot_fm2, modulator(ot_fm2, m2_amount, 3., 32.f), 32. * f, 3.},
        {"FM2 M1 pushed up", ot_fm2, pushed(m1_amount, 10.f), 3. * f + 10. / M_PI, 1.},
        {"FM2 M2 pushed down", ot_fm2, pushed(m2_amount, 10.f), 3. * f - 10. / M_PI, 1.},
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
        // Plays for long, because some partials lie close together: at a ratio of 1 to 32 they are
        // only 6.25 Hz apart, and a short sound would blur them.
        player.play(float(69. + 12. * std::log2(f / 440.)), 6000);
        for (int n = 0; n < 5; ++n)
            for (const int side : {-1, 1})
                EXPECT_NEAR(partial(player.left, std::fabs(f + side * n * m.modulator)).amplitude,
                            std::fabs(std::cyl_bessel_j(n, m.index)), 1e-3)
                    << m.name << " " << side * n;
    }
}

// Every sample turns the one before it into phase: by itself, or squared for negative amounts.
TEST(FM, FeedsBack)
{
    for (const int type : {ot_fm2, ot_fm3})
        for (const float amount : {0.7f, -0.7f}) {
            OscillatorPlayer player(type);
            player.set(feedback, amount);
            player.play(60.f, 20);
            double last = 0.;
            for (size_t i = 0; i < player.left.size(); ++i) {
                // Squaring loses the sign, so negative amounts push the phase in one direction
                // only, while positive ones push it both ways.
                const double fed_back = 0.7 * (amount < 0.f ? last * last : last);
                last =
                    std::sin(2. * M_PI * frequency_of(60.) / OscillatorPlayer::rate * double(i) + fed_back);
                // Stops at the first difference, since each sample depends on the one before and
                // later ones would only repeat the failure.
                ASSERT_NEAR(player.left[i], last, 1e-3) << type << " " << i;
            }
        }
}

TEST(FM2, begins_near_zero_wherever_its_modulators_start)
{
    for (const float start : {0.f, 0.2f, 0.5f, 0.9f}) {
        OscillatorPlayer player(
            Sound{"", ot_fm2, {{m1_amount, 0.5f}, {m2_amount, 0.3f}, {m2_ratio, 3}, {phase, start}}});
        player.play(36.f, 1);
        // The phase moves the modulators and with them the carrier, yet the first sample must stay
        // near 0, or the note would begin with a click.
        EXPECT_NEAR(player.left[0], 0.f, 0.05f) << start;
    }
}

TEST(FM, BringsOldPatchesUpToDate)
{
    const struct
    {
        int revision, feedback_type;
        bool absolute, retrigger;
    } cases[] = {
        {12, ct_percent_extend_four, false, true},
        {13, ct_percent_bipolar_extend_four, false, true},
        {15, ct_percent_bipolar_extend_four, true, true},
        {16, ct_percent_bipolar_extend_four, true, false},
    };
    for (const int type : {ot_fm2, ot_fm3})
        for (const auto& c : cases) {
            OscillatorPlayer player(type);
            // Sets the opposite of what some revisions must produce, so the upgrade has something
            // to change. Absolute ratios are dropped at 13 and kept from 15, and retrigger is
            // forced on up to 15, while 16 keeps the stored value.
            player.slot.p[m1_ratio].absolute = player.slot.p[m2_ratio].absolute = true;
            player.slot.retrigger.value.b = false;
            declare_oscillator(player.slot, {.upgrade_from_revision = c.revision});
            EXPECT_EQ(player.slot.p[feedback].control_type, c.feedback_type) << c.revision;
            EXPECT_EQ(player.slot.retrigger.value.b, c.retrigger) << c.revision;
            // Ratios cannot be absolute in FM2, so the rest applies to FM3.
            if (type == ot_fm2) continue;
            EXPECT_EQ(player.slot.p[m1_ratio].get_label(), c.absolute ? "M1 Frequency" : "M1 Ratio");
            EXPECT_EQ(player.slot.p[m2_ratio].absolute, c.absolute) << c.revision;
        }
}

// A new sound begins at a ratio of 1, or at 440 Hz.
TEST(FM3, has_defaults_in_the_middle_of_other_ranges)
{
    OscillatorPlayer player(ot_fm3);
    // The range is changed before the defaults are set, because the default depends on it: 1 in
    // the normal range, but 16 in the extended one, where that is the middle of 0 to 32 and means
    // a ratio of 1.
    player.slot.p[m2_ratio].extend_range = true;
    declare_oscillator(player.slot, {.set_defaults = true});
    EXPECT_EQ(player.slot.p[m1_ratio].value.f, 1.f);
    EXPECT_EQ(player.slot.p[m2_ratio].value.f, 16.f);
}
}
