#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <string>

// What a component looks like at a zoom (1 = 100 %), with everything in it. Needs no display.
juce::Image picture_of(juce::Component&, float zoom = 1.f);

bool write_png(const juce::Image&, const std::string& path); // replaces the file
