#pragma once

#include "gui/controls/lfo_display_curve.h"
#include "gui/skin/skin.h"

#include <juce_graphics/juce_graphics.h>

#include <optional>

// An LFO's curve over time, with its envelope, a ruler of seconds and,
// when it follows the tempo, one of beats.
struct LfoChart
{
    struct Beats
    {
        float per_second;
        int per_bar;
    };

    const Ovrin::UI::Skin& skin;
    juce::AffineTransform place; // of a chart of 100 x 100, whose values of 1 and -1 lie at 10 and 90
    const LfoCurve& curve;
    bool has_lower_envelope;
    LfoReference reference;
    std::optional<Beats> beats;

    void draw(juce::Graphics&) const;

private:
    void set_colour(juce::Graphics&, const char* name) const;
    void line(juce::Graphics&, float x1, float y1, float x2, float y2, float width = 1.f) const;
    void text(juce::Graphics&, const juce::String&, float x, float y) const;
    void stroke(juce::Graphics&, const juce::Path&, bool is_dotted = false) const;
    void draw_grid(juce::Graphics&) const;
    void draw_envelope(juce::Graphics&) const;
    void draw_waves(juce::Graphics&) const;
    void draw_seconds(juce::Graphics&) const;
    template <class Each> void for_each_beat(Each) const;
};
