#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <string>

// What a component looks like at a zoom (1 = 100 %), with everything in it. Needs no display.
inline juce::Image picture_of(juce::Component& component, float zoom = 1.f)
{
    const auto size = (component.getLocalBounds().toFloat() * zoom).getSmallestIntegerContainer();
    // Drawn by JUCE on every system, so the pictures are the same.
    juce::Image image(juce::Image::ARGB, size.getWidth(), size.getHeight(), true, juce::SoftwareImageType());
    juce::Graphics graphics(image);
    graphics.addTransform(juce::AffineTransform::scale(zoom));
    component.paintEntireComponent(graphics, true);
    return image;
}

// Replaces the file.
inline bool write_png(const juce::Image& image, const std::string& path)
{
    const juce::File file(juce::String::fromUTF8(path.c_str()));
    file.deleteFile();
    juce::FileOutputStream stream(file);
    return stream.openedOk() && juce::PNGImageFormat().writeImageToStream(image, stream) &&
           stream.getStatus().wasOk();
}
