/*
 * Draws a small flag, writes it as a PNG, reads it back and compares size and pixels.
 */
#include "../support/picture.h"

#include <gtest/gtest.h>

TEST(Picture, ShowsAComponentAtItsZoomThroughAFile)
{
    struct Flag : juce::Component
    {
        void paint(juce::Graphics& graphics) override
        {
            graphics.fillAll(juce::Colours::blue);
            graphics.setColour(juce::Colours::yellow);
            graphics.fillRect(10, 0, 10, 5);
        }
    } flag;
    flag.setSize(21, 5);

    const auto file = juce::File::createTempFile(".png");
    ASSERT_TRUE(write_png(picture_of(flag, 1.5f), file.getFullPathName().toStdString()));
    const auto image = juce::ImageFileFormat::loadFrom(file);
    file.deleteFile();

    // 21 by 5 at 1.5 is 31.5 by 7.5, rounded up to whole pixels. The yellow part from 10 to 20
    // becomes 15 to 30.
    EXPECT_EQ(image.getWidth(), 32);
    EXPECT_EQ(image.getHeight(), 8);
    EXPECT_EQ(image.getPixelAt(14, 0), juce::Colours::blue);
    EXPECT_EQ(image.getPixelAt(15, 0), juce::Colours::yellow);
    EXPECT_EQ(image.getPixelAt(29, 0), juce::Colours::yellow);
    EXPECT_EQ(image.getPixelAt(30, 0), juce::Colours::blue);
}
