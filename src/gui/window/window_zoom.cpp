/*
 * Converts between an editor's zoom in percent and its window in pixels. windowSize cuts off
 * fractions, so zoomForWindow, which goes the other way, allows for a pixel or two. Where a skin
 * has levels, accepted picks the zoom and a resized window leaves it alone.
 */
#include "gui/window/window_zoom.h"

#include <algorithm>
#include <cmath>

float WindowZoom::accepted(float zoom) const
{
    zoom = std::clamp(zoom, float(minimumZoom), float(largestZoom));
    if (levels.empty()) return zoom;
    const auto above = std::ranges::upper_bound(levels, zoom);
    // With levels 100 and 150, 170 gives 150 and 80 gives 100.
    return above == levels.begin() ? 100.f : float(*std::prev(above));
}

juce::Point<int> WindowZoom::windowSize(float zoom) const
{
    return {int(float(baseWidth) * zoom / 100.f * screenScale),
            int(float(baseHeight) * zoom / 100.f * screenScale)};
}

void WindowZoom::constrain(int& width, int& height) const
{
    // Only the side that is too long is cut, so neither grows: at the default base size 1000 x
    // 1000 becomes 1000 x 630.
    const double proportion = double(baseWidth) / baseHeight;
    if (width < height * proportion)
        height = int(std::ceil(width / proportion));
    else
        width = int(std::ceil(height * proportion));
}

float WindowZoom::zoomForWindow(int width, int height, float zoom_now) const
{
    if (!levels.empty() || windowSize(zoom_now) == juce::Point(width, height)) return zoom_now;
    const auto [fits, covers] =
        std::minmax({100. * width / screenScale / baseWidth, 100. * height / screenScale / baseHeight});
    // To the pixel. On scaled screens some hosts count in larger ones, and round more than once.
    const double rounding = screenScale > 1.f ? 2. : 1.;
    // At the default size 1356 x 854 means 150 or 150.09 %, half a pixel apart on the shorter
    // side: the larger is taken. At 1356 x 900 it would cut off the sides, so the smaller is.
    const bool is_proportional = (covers - fits) * std::min(baseWidth, baseHeight) <= 100. * rounding;
    const float zoom = std::max(float(is_proportional ? covers : fits), float(minimumZoom));
    const float largest_side = float(std::max(baseWidth, baseHeight)) * screenScale;
    const float difference = std::abs(zoom - zoom_now) / 100.f * largest_side;
    return difference > 0.9f ? zoom : zoom_now; // pixels: a whole one would stay dark
}

int WindowZoom::largestZoomThatFits(int smallest, int largest, int step, int percent_of_screen,
                                    juce::Rectangle<int> screen) const
{
    const auto fits = [&](int zoom) {
        return float(zoom * baseWidth) * screenScale <= float(percent_of_screen * screen.getWidth()) &&
               float(zoom * baseHeight) * screenScale <= float(percent_of_screen * screen.getHeight());
    };
    smallest = int(float(smallest) / screenScale); // a small screen may be a scaled one
    int zoom = largest;
    while (zoom > smallest && !fits(zoom)) zoom -= step;
    // The last step may go too far: from 70 by 5, with 66 as the smallest, the loop ends at 65.
    return std::max(zoom, smallest);
}
