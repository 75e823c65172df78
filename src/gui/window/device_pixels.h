#pragma once

#include <juce_graphics/juce_graphics.h>

// The nearest corner of a pixel on the screen or image that is drawn to. What begins between two blurs.
juce::Point<float> on_whole_pixel(const juce::Graphics&, juce::Point<float>);

// The same for a line or plate, which also gets whole pixels in size: equal ones look equal everywhere.
juce::Rectangle<float> on_whole_pixels(const juce::Graphics&, juce::Rectangle<float>);

// Where a context draws to, which JUCE keeps to itself. Null where it doesn't draw to pixels.
juce::RenderingHelpers::SoftwareRendererSavedState* device_state(juce::LowLevelGraphicsContext&);
