/*
 * Measures and draws texts in Lato to check its sizes, the cutting of texts that are too long, and
 * the sharpness of small letters. Texts pass through drawable_text first, which puts "?" where
 * bytes form no character.
 */
#include "gui/window/fonts.h"

#include <gtest/gtest.h>

static float width(const char* text, float size = 10, int style = juce::Font::plain)
{
    return getLatoAtSize(size, style).getStringWidthFloat(drawable_text(text));
}

TEST(Fonts, LettersHaveTheSizeAndStyleThatWasAskedFor)
{
    EXPECT_NEAR(width("Ovrin", 20), 2 * width("Ovrin"), 0.01);
    EXPECT_GT(width("Ovrin", 10, juce::Font::bold), width("Ovrin"));
    EXPECT_LT(width("AV"), width("A") + width("V") - 0.3f); // kerning

    // Capitals are 0.717 of the size high, a line 1.2.
    juce::Path outline;
    juce::GlyphArrangement letter;
    letter.addLineOfText(getLatoAtSize(100), "H", 0, 0);
    letter.createPath(outline);
    // The outline of an "H" at size 100 is thus about 71.7 pixels high. The label font has size 9,
    // so its line is 10.8.
    EXPECT_NEAR(outline.getBounds().getHeight(), 71.7f, 0.5f);
    EXPECT_NEAR(mainLabelFont().getHeight(), 9 * 1.2f, 0.001f);
}

TEST(Fonts, TextsAreCutAtWholeCharacters)
{
    const auto font = mainLabelFont();
    const std::string text = "Größe über Žluťoučký";
    for (float room = 0; room < 100; room += 1.5f) {
        const auto cut = text_that_fits(text, font, room);
        EXPECT_LE(font.getStringWidthFloat(drawable_text(cut)), room);
        EXPECT_EQ(drawable_text(cut).toStdString(), cut);
        // A cut inside "ö", which has two bytes, would leave half a character and show up as "?".
        EXPECT_EQ(cut.find('?'), std::string::npos);
    }
    EXPECT_EQ(text_that_fits(text, font, 200), text);
    EXPECT_EQ(drawable_text("a\xc3").toStdString(), "a?");
    EXPECT_EQ(width("\xf4\x8f\xbf\xbd"), width("?")); // a character that no font has
}

TEST(Fonts, SmallLettersKeepTheirDots)
{
    for (const float size : {8.f, 9.f, 10.f, 12.f}) {
        juce::Image image(juce::Image::SingleChannel, 8, 20, true);
        juce::Graphics g(image);
        g.setFont(getLatoAtSize(size));
        g.drawSingleLineText("i", 2, 16);
        int lightest = 255; // between dot and stem
        // The baseline is at 16, so size 8 looks at rows 11 and 12. The darkest pixel stands for
        // its row; one row that is nearly empty proves the gap.
        for (int y = 16 - int(0.7f * size); y < 16 - int(0.45f * size); ++y) {
            int darkest = 0;
            for (int x = 0; x < 8; ++x) darkest = std::max(darkest, int(image.getPixelAt(x, y).getAlpha()));
            lightest = std::min(lightest, darkest);
        }
        EXPECT_LT(lightest, 60) << size;
    }
}
