#pragma once

#include <string>
#include <vector>

namespace Ovrin::Skin
{
// A named colour of the editor with its built-in value. Skins give the names other values.
struct Color
{
    std::string name;
    int r = 0, g = 0, b = 0, a = 255;

    // An unknown name is opaque red, and is listed from then on: it helps those who write skins.
    static Color colorByName(const std::string& name);
    static std::vector<Color> getAllColors(); // by name
};
}
