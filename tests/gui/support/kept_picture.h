#pragma once

#include "picture.h"

#include <cstdlib>

// For people to look at: OVRIN_PICTURES=folder test_gui_window puts PNG files there.
inline void keep_picture(juce::Component& component, const std::string& name, float zoom = 2.f)
{
    if (const char* folder = std::getenv("OVRIN_PICTURES"))
        write_png(picture_of(component, zoom), std::string(folder) + "/" + name + ".png");
}
