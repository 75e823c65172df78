#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

// A sine and its cosine from a point that turns on the unit circle: no phase, and no function for each
// sample.
struct QuadratureOscillator
{
    float re = 0.f, im = -1.f;      // the sine and the negative cosine
    float cos_w = 1.f, sin_w = 0.f; // of the angle for each sample

    void set_frequency(double radians_per_sample)
    {
        const float w = float(std::min(radians_per_sample, std::numbers::pi));
        cos_w = std::cos(w);
        sin_w = std::sin(w);
    }
    void advance()
    {
        const float x = re * cos_w - im * sin_w;
        im = re * sin_w + im * cos_w;
        re = x;
    }
    // Once a block, or rounding would make it louder or softer in the long run.
    void normalize()
    {
        const float shorten = 1.f / std::sqrt(re * re + im * im);
        re *= shorten;
        im *= shorten;
    }
};
