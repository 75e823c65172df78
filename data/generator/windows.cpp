#include "sounds.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// The nine windows of the window oscillator, in the order of its "Window" parameter. All but the rectangle
// begin and end at 0, or every grain would click.

namespace
{
constexpr double pi = std::numbers::pi;
constexpr int window_size = 1024;
constexpr double edge = 1. / 32.; // how fast the hard windows open and close

double rise(double x)
{
    return 0.5 - 0.5 * std::cos(pi * std::clamp(x, 0., 1.));
}

// Opens for a part of its length, then closes: as a cosine, as a line, or something between them.
std::function<double(double x)> hump(double opening, double straightness)
{
    return [=](double x) {
        const double rest = (1. - x) / (1. - opening);
        return x < opening ? rise(x / opening) : (1. - straightness) * rise(rest) + straightness * rest;
    };
}
}

std::vector<Wave> windows()
{
    const std::function<double(double x)> shapes[] = {
        [](double x) { return 1. - std::abs(2. * x - 1.); },
        hump(0.5, 0.),
        hump(0.35, 0.25),
        hump(0.2, 0.5),
        hump(0.1, 0.75),
        hump(edge, 1.),
        [](double x) { return std::sin(pi * x); },
        [](double x) { return rise((0.25 + edge / 2. - std::abs(x - 0.5)) / edge); },
        [](double) { return 1.; },
    };
    std::vector<Wave> tables;
    for (const auto& shape : shapes) {
        Wave& table = tables.emplace_back(window_size);
        for (int i = 0; i < window_size; ++i) table[i] = shape(double(i) / window_size);
    }
    return tables;
}
