#pragma once

#include "gui/mseg/envelope_plot.h"

// The curve of an envelope as its LFO plays it, made once per change.
class EnvelopeCurve
{
public:
    EnvelopeCurve() = default;
    // ground: the value to fill to.
    EnvelopeCurve(const EnvelopePlot&, const MSEGStorage&, float deform, float ground);

    juce::Path curve, fill;
    juce::Path deformed; // only with deform
    juce::Path of_segment(int) const;

private:
    struct Point
    {
        float x, y, deformed_y;
        int segment;
    };
    juce::Path line(float Point::*y, int segment = -1) const; // -1: all

    std::vector<Point> points;
};
