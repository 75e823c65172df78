/*
 * Checks what the collection's members share: laws that turn a control's value into text and typed
 * text into a value, maths on pairs of numbers, filters, and noise. Laws go through a table of
 * values and texts, and the maths is compared with the standard library or with responses worked
 * out by hand. Boxes and filters keep state between steps, so the measurements first run them long
 * enough to forget what came before.
 */
#include "common/effects/collection/member.h"

#include <gtest/gtest.h>

#include <cmath>

// What the members build on.

TEST(CollectionControls, ReadAndTakeTheSameUnits)
{
    static constexpr const char* const modes[] = {"Normal", "Gain Matched", "Clipped Only"};
    struct Case
    {
        Law law;
        float value;
        std::string shown;
        const char* typed;
        std::optional<float> taken;
    };
    // A last argument bends a range by that power: 0.2 in the 1 to 16 range is 1 + 15 * 0.2^2 =
    // 1.60, and 4.75 typed goes back as sqrt(3.75 / 15) = 0.5. An empty taken means that the text
    // is refused, as 100.1 is for a percentage.
    const Case cases[] = {
        {percent, 0.25f, "25.00 %", "30", 0.3f},
        {percent, 1.f, "100.00 %", "100.1", {}},
        {percent, 0.f, "0.00 %", "-1", {}},
        {percent.not_typed(), 0.f, "0.00 %", "50", {}},
        {range(-12, 12, " dB").bipolar(), 0.75f, "6.00 dB", "-6 dB", 0.25f},
        {range(1, 16, " : 1", 2), 0.2f, "1.60 : 1", "4.75", 0.5f},
        {range(1, 16, " : 1", 2), 1.f, "16.00 : 1", "0.5", 0.f},
        {range(1, 16, " : 1", 2), 1.f, "16.00 : 1", "-inf", {}},
        {range(0, 5000, " samples", 3).whole(), 0.5f, "625 samples", "40", 0.2f},
        {gain(), 1.f, "0.00 dB", "-20", 0.1f},
        {gain(), 0.00001f, "-inf dB", "-inf", 0.f},
        {gain(), 0.5f, "-6.02 dB", "0.1", {}},
        {gain(0, 2, 1.996f), 1.f, "6.00 dB", "0", 0.5f},
        {gain(1, 4, 3.983f), 0.f, "0.00 dB", "-inf", {}},
        {choice(modes), 0.5f, "Gain Matched", "clipped only", 0.995f},
    };
    for (const Case& c : cases) {
        const Control control{"", 0, c.law};
        EXPECT_EQ(control.text(c.value, 2), c.shown);
        const std::optional<float> taken = control.parse(c.typed);
        // Ends the test on a mismatch, so c.taken holds a value whenever it is read below.
        ASSERT_EQ(taken.has_value(), c.taken.has_value()) << c.typed;
        if (taken) {
            EXPECT_NEAR(*taken, *c.taken, 1e-6) << c.typed;
        }
    }
}

TEST(CollectionMaths, SinesAreExact)
{
    for (double x = -1000; x <= 1000; x += 0.37) {
        EXPECT_NEAR(collection::sine(x), std::sin(x), 1e-13) << x;
        EXPECT_NEAR(collection::cosine(d2(x)).second(), std::cos(x), 1e-13) << x;
    }
    for (double x = -1; x <= 1; x += 0.001) {
        EXPECT_NEAR(collection::arcsine(d2(x)).first(), std::asin(x), 5e-12) << x;
    }
    // The sine of -2 itself is about -0.909, so -1 shows that the argument is limited first.
    EXPECT_NEAR(collection::sine_clip(-2.), -1, 1e-15);
}

TEST(CollectionMaths, ABoxHoldsPartsOfFrames)
{
    collection::RunningBox<4> box;
    const auto response = [&] {
        // The calls share one box, so eight silent steps, twice its capacity, push out the click
        // of the call before.
        for (int i = 0; i < 8; ++i) box.step(0.);
        std::vector<double> response;
        for (int i = 0; i < 6; ++i) response.push_back(box.step(i == 0).first());
        return response;
    };
    EXPECT_EQ(response(), (std::vector<double>{1, 0, 0, 0, 0, 0}));
    box.set_length(2.5);
    // Two whole parts of 1 / 2.5 = 0.4 and a half part of 0.2 add up to 1. The length of 9 below
    // is held to the capacity, which gives four parts of 1 / 4.
    EXPECT_EQ(response(), (std::vector<double>{0.4, 0.4, 0.2, 0, 0, 0}));
    box.set_length(9);
    EXPECT_EQ(response(), (std::vector<double>{0.25, 0.25, 0.25, 0.25, 0, 0}));
}

TEST(CollectionMaths, FiltersLetTheirBandPass)
{
    const auto level = [](collection::Biquad& filter, double frequency) {
        double loudest = 0;
        for (int i = 0; i < 20000; ++i) {
            const double y = filter.step(std::sin(2 * M_PI * frequency * i)).second();
            // Leaves out the first half, while the filter settles. Frequencies are in cycles per
            // sample, so at 0.001 the rest still holds about ten cycles.
            if (i > 10000) loudest = std::max(loudest, std::abs(y));
        }
        return loudest;
    };
    collection::Biquad lowpass, bandpass;
    lowpass.set_lowpass(0.05, std::sqrt(0.5));
    EXPECT_NEAR(level(lowpass, 0.001), 1, 0.001);
    EXPECT_NEAR(level(lowpass, 0.05), std::sqrt(0.5), 0.002);
    EXPECT_LT(level(lowpass, 0.4), 0.005);
    bandpass.set_bandpass(0.05, 2);
    EXPECT_NEAR(level(bandpass, 0.05), 1, 0.001);
    EXPECT_LT(level(bandpass, 0.005), 0.06);
}

TEST(CollectionMaths, ALowpassDoesntSwellAsItCloses)
{
    collection::Biquad lowpass;
    for (int i = 0; i < 20000; ++i) {
        // The cutoff jumps to either side of the input, near 0.11 cycles per sample, while the
        // filter keeps its state.
        if (i % 1000 == 0) lowpass.set_lowpass(i % 2000 == 0 ? 0.2 : 0.0005, std::sqrt(0.5));
        ASSERT_LT(std::abs(lowpass.step(std::sin(0.7 * i)).first()), 1.3) << i;
    }
}

// Silence is filled with what no one hears, and dither lies about 144 dB below the sample it goes with.
TEST(CollectionNoise, StaysFarBelowTheSound)
{
    const auto check = [](auto noise, const char* name) {
        SCOPED_TRACE(name);
        const d2 filled = noise.fill(d2(0., 0.5));
        EXPECT_GT(filled.first(), 0);
        EXPECT_LT(filled.first(), 1e-14);
        EXPECT_NEAR(filled.second(), 0.5, 1e-14);
        double loudest = 0;
        for (int i = 0; i < 100; ++i) {
            const d2 dithered = noise.dither(d2(0., 0.7));
            EXPECT_LT(std::abs(dithered.first()), 1.3e-7);
            loudest = std::max(loudest, std::abs(dithered.second() - 0.7));
        }
        // Some sample has to move, or a dither that adds nothing would pass.
        EXPECT_GT(loudest, 1e-8);
        EXPECT_LT(loudest, 1.3e-7);
    };
    struct Replacing : collection::ReplacingFill, collection::RandDither
    {
    };
    struct Adding : collection::AddingFill, collection::SignedDither
    {
    };
    check(Replacing(), "replacing");
    check(Adding(), "adding");
    check(collection::OneState(), "one state");
    check(collection::TwoStates(), "two states");
    EXPECT_DOUBLE_EQ(collection::ReplacingFill().fill(0.).first(), 1e-16);
}
