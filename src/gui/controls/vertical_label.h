#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <string>

// A short text written downwards, a letter below the other, in the middle of its place.
class CVerticalLabel final : public juce::Component
{
public:
    CVerticalLabel(const juce::Font& font, juce::Colour colour) : font(font), colour(colour)
    {
        setInterceptsMouseClicks(false, false);
    }

    void setText(const std::string&);
    void paint(juce::Graphics&) override;

private:
    juce::Font font;
    juce::Colour colour;
    juce::String text;
};
