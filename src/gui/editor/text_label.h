#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

class CScalableBitmap;

// A text that a skin puts into the window, or a picture. It takes no clicks.
class TextLabel final : public juce::Component
{
public:
    struct Look
    {
        juce::Font font;
        juce::Colour text;
        juce::Colour ground = juce::Colours::transparentWhite, frame = juce::Colours::transparentWhite;
        juce::Justification where = juce::Justification::centred;
    };

    TextLabel(const Look&, const std::string& text);
    explicit TextLabel(CScalableBitmap& picture);

    void setText(const std::string&);
    void paint(juce::Graphics&) override;

private:
    const Look look;
    juce::String text;
    CScalableBitmap* const picture = nullptr;
};
