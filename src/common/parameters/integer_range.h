#pragma once

#include <algorithm>
#include <cmath>

// Integers on their way to hosts and the editor, where values go from 0 to 1. They keep away from both ends,
// so that each lies safely inside its own step.
struct IntegerRange
{
    int min = 0, max = 1;

    float normalized(int value) const { return float((double(value) - min) * share / span() + margin); }

    // The nearest. What is no number counts as the least.
    int at(double normalized) const
    {
        const double steps = std::trunc(span() * ((normalized - margin) / share) + 0.5);
        return int(std::min(double(max), std::max(double(min), min + steps)));
    }
    float step() const { return float(share / span()); } // from one to the next

private:
    static constexpr double margin = 0.005, share = 1. - 2. * margin;
    double span() const { return std::max(1., double(max) - min); }
};
