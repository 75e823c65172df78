/*
 * Rounds places and sizes in device pixels, then transforms them back for the caller to draw with.
 * The transform comes from the software renderer's state; with another renderer, places return
 * unchanged.
 */
#include "gui/window/device_pixels.h"

#include <algorithm>
#include <cmath>

juce::RenderingHelpers::SoftwareRendererSavedState* device_state(juce::LowLevelGraphicsContext& context)
{
    struct Renderer : juce::LowLevelGraphicsSoftwareRenderer
    {
        // The stack is protected in JUCE's class. Naming it through a derived struct gives a
        // member pointer that also works on the plain renderer.
        static auto* stateOf(LowLevelGraphicsSoftwareRenderer& renderer)
        {
            return (renderer.*&Renderer::stack).operator->();
        }
    };
    auto* renderer = dynamic_cast<juce::LowLevelGraphicsSoftwareRenderer*>(&context);
    return renderer ? Renderer::stateOf(*renderer) : nullptr;
}

juce::Point<float> on_whole_pixel(const juce::Graphics& g, juce::Point<float> place)
{
    const auto* device = device_state(g.getInternalContext());
    if (!device) return place;
    const auto to_pixels = device->transform.getTransform();
    const auto pixel = place.transformedBy(to_pixels);
    return juce::Point(std::round(pixel.x), std::round(pixel.y)).transformedBy(to_pixels.inverted());
}

juce::Rectangle<float> on_whole_pixels(const juce::Graphics& g, juce::Rectangle<float> place)
{
    const auto* device = device_state(g.getInternalContext());
    if (!device) return place;
    const auto to_pixels = device->transform.getTransform();
    const auto pixels = place.transformedBy(to_pixels);
    // Half a pixel more is a whole one, whatever remains of computing it.
    const auto whole = [](float length) { return std::max(1.f, std::round(length + 0.01f)); };
    const float width = whole(pixels.getWidth()), height = whole(pixels.getHeight());
    // Rounds the corner after the size: centre 10.3 and width 1 give 9.8, so 10.
    return juce::Rectangle(std::round(pixels.getCentreX() - width / 2.f),
                           std::round(pixels.getCentreY() - height / 2.f), width, height)
        .transformedBy(to_pixels.inverted());
}
