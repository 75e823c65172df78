#include "gui/window/window_zoom.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <algorithm>
#include <cmath>

float WindowZoom::accepted(float zoom) const
{
    zoom = std::clamp(zoom, float(minimumZoom), float(largestZoom));
    if (levels.empty()) return zoom;
    const auto above = std::ranges::upper_bound(levels, zoom);
    return above == levels.begin() ? 100.f : float(*std::prev(above));
}

juce::Point<int> WindowZoom::windowSize(float zoom) const
{
    return {int(float(baseWidth) * zoom / 100.f), int(float(baseHeight) * zoom / 100.f)};
}

void WindowZoom::constrain(int& width, int& height) const
{
    const double proportion = double(baseWidth) / baseHeight;
    if (width < height * proportion)
        height = int(std::ceil(width / proportion));
    else
        width = int(std::ceil(height * proportion));
}

float WindowZoom::zoomForWindow(int width, int height, float zoom_now) const
{
    if (!levels.empty() || windowSize(zoom_now) == juce::Point(width, height)) return zoom_now;
    const auto [fits, covers] = std::minmax({100. * width / baseWidth, 100. * height / baseHeight});
    const bool is_proportional = (covers - fits) * std::min(baseWidth, baseHeight) <= 100.; // to the pixel
    const float zoom = std::max(float(is_proportional ? covers : fits), float(minimumZoom));
    const float difference = std::abs(zoom - zoom_now) * float(std::max(baseWidth, baseHeight)) / 100.f;
    return difference > 1.f ? zoom : zoom_now; // pixels
}

int WindowZoom::largestZoomThatFits(int smallest, int largest, int step, int percent_of_screen,
                                    juce::Rectangle<int> screen) const
{
    int zoom = largest;
    while (zoom > smallest && (zoom * baseWidth > percent_of_screen * screen.getWidth() ||
                               zoom * baseHeight > percent_of_screen * screen.getHeight()))
        zoom -= step;
    return std::max(zoom, smallest);
}

juce::Rectangle<int> getScreenDimensions()
{
    return juce::Desktop::getInstance().getDisplays().getTotalBounds(false);
}
