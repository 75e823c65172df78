/*
 * Checks how a zoom in percent and a window's size follow from each other, for a window of 904 by
 * 569 at 100. Limits, a skin's fixed levels, the screen's scale and rounding to whole pixels all
 * have a say.
 */
#include "gui/window/window_zoom.h"

#include <gtest/gtest.h>

TEST(WindowZoom, TakesTheLevelsOfASkin)
{
    WindowZoom zoom;
    EXPECT_EQ(zoom.accepted(20), 50);
    EXPECT_EQ(zoom.accepted(137), 137);
    EXPECT_EQ(zoom.accepted(100000), 500); // its menu could never be reached again
    zoom.levels = {75, 150, 200};
    // The highest level that isn't above the wanted zoom counts, so 149 gives 75. Below the lowest
    // level it is 100.
    for (const auto& [wanted, got] : {std::pair(60.f, 100.f), {75.f, 75.f}, {149.f, 75.f}, {500.f, 200.f}})
        EXPECT_EQ(zoom.accepted(wanted), got);
}

TEST(WindowZoom, FollowsTheHostsWindow)
{
    WindowZoom zoom;
    // The smaller side decides: 1200 wide needs 1200 * 569 / 904 = 755.3, so 756 high.
    for (const auto& [width, height] : {std::pair(1200, 2000), {2000, 756}}) {
        int got_width = width, got_height = height;
        zoom.constrain(got_width, got_height);
        EXPECT_NEAR(got_width, 1201, 1);
        EXPECT_EQ(got_height, 756);
    }
    EXPECT_EQ(zoom.zoomForWindow(1808, 1138, 100), 200);
    EXPECT_FLOAT_EQ(zoom.zoomForWindow(1808, 600, 100), 60000.f / 569.f);    // both sides have room for it
    EXPECT_GE(zoom.zoomForWindow(1113, 700, 100) * 904.f / 100.f, 1112.99f); // without a gap
    EXPECT_EQ(zoom.zoomForWindow(1582, 995, 175), 175); // a window as large as we asked for
    EXPECT_EQ(zoom.zoomForWindow(100, 100, 100), 50);
    EXPECT_FLOAT_EQ(zoom.zoomForWindow(904, 569, 99.95f), 99.95f);
    zoom.levels = {100, 200};
    // With fixed levels the host's window doesn't change the zoom, though 200 would fit exactly.
    EXPECT_EQ(zoom.zoomForWindow(1808, 1138, 100), 100);
}

TEST(WindowZoom, MeansMorePixelsOnAScaledScreen)
{
    WindowZoom zoom;
    zoom.screenScale = 1.5f;
    EXPECT_EQ(zoom.windowSize(100), juce::Point(1356, 853));
    EXPECT_EQ(zoom.zoomForWindow(1356, 854, 100), 100); // as hosts round it that count in larger units
    EXPECT_EQ(zoom.zoomForWindow(2712, 1707, 100), 200);
    EXPECT_GE(zoom.zoomForWindow(1950, 1229, 100) * 569.f * 1.5f / 100.f, 1228.99f); // without a gap
    EXPECT_GE(zoom.zoomForWindow(1401, 882, 103.245f) * 904.f * 1.5f / 100.f, 1400.99f);
    // 90 % of 1620 / 853.5 is 170.8, which steps of 5 bring down to 170.
    EXPECT_EQ(zoom.largestOnScreen({2880, 1620}), 170.f);
    zoom.screenScale = 1.75f;
    EXPECT_EQ(zoom.largestOnScreen({1920, 1080}), 95.f) << "a small one may be scaled, too";
}

TEST(WindowZoom, FitsIntoTheScreen)
{
    const WindowZoom zoom;
    EXPECT_EQ(zoom.largestZoomThatFits(100, 500, 5, 90, {1920, 1080}), 170);
    // Even 100 is too large here, but the lower limit holds.
    EXPECT_EQ(zoom.largestZoomThatFits(100, 500, 5, 90, {800, 600}), 100);
}
