#pragma once

#include "../support/default_look.h"
#include "common/layout/image_ids.h"

#include <juce_gui_basics/juce_gui_basics.h>

// Controls as they stand in the window, in rows below each other: for pictures to look at.
class OnBackground : public juce::Component
{
public:
    OnBackground(const DefaultLook& look, juce::Rectangle<int> place) : look(look), place(place) {}

    void add(juce::Component& control)
    {
        const int row = getNumChildComponents();
        control.setBounds(place.withPosition(0, row * (place.getHeight() + gap)));
        addAndMakeVisible(control);
        setSize(place.getWidth(), (row + 1) * (place.getHeight() + gap));
    }
    void paint(juce::Graphics& g) override
    {
        for (const auto* control : getChildren())
            look.bitmaps->getBitmap(Ovrin::Skin::MAIN_BG)
                ->draw(g, control->getBounds().toFloat(), place.getPosition().toFloat());
    }

private:
    static constexpr int gap = 4;
    const DefaultLook& look;
    juce::Rectangle<int> place;
};
