/*
 * Lays controls of one size out in a grid over the skin's main background, to be kept as one
 * picture. `add` takes the next cell from the number of children and grows the window; `paint`
 * then draws the background under each child.
 */
#pragma once

#include "../support/default_look.h"
#include "common/layout/image_ids.h"

#include <juce_gui_basics/juce_gui_basics.h>

// Controls as they stand in the window, in rows of so many: for pictures to look at.
class OnBackground : public juce::Component
{
public:
    OnBackground(const DefaultLook& look, juce::Rectangle<int> place, int columns = 1)
        : look(look), place(place), columns(columns)
    {
    }

    void add(juce::Component& control)
    {
        const int count = getNumChildComponents();
        const int x = count % columns * (place.getWidth() + gap),
                  y = count / columns * (place.getHeight() + gap);
        control.setBounds(place.withPosition(x, y));
        addAndMakeVisible(control);
        // The newest control is in the lowest row, but perhaps not at its right end.
        setSize(std::max(getWidth(), control.getRight()), control.getBottom());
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
    int columns;
};
