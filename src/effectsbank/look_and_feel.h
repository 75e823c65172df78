#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <memory>

// An image of the effects bank, by the name of its file.
std::unique_ptr<juce::Drawable> linked_drawable(const char* name);

// The colours of the effects bank's window, its background, buttons and knobs. Its components ask for colours
// by these ids.
class OvrinLookAndFeel final : public juce::LookAndFeel_V4
{
public:
    enum ColourIds
    {
        backgroundTopColourId = 0x2700001,
        backgroundBottomColourId,
        footerColourId,
        buttonDefaultFillColourId = 0x2700005,
        titleTextColourId,
        buttonEdgeColourId,
        buttonHoverEdgeColourId,
        knobEdgeColourId,
        knobFillColourId,
        knobTickColourId,
        knobDisabledEdgeColourId,
        knobDisabledFillColourId,
        knobDisabledTickColourId,
        displayFillColourId,
        displayEdgeColourId,
        displayDisabledFillColourId,
        displayDisabledEdgeColourId,
        displayTextColourId,
        buttonFillColourId, // each button has its own
        buttonTextColourId = 0x2700019,
        buttonTextOnColourId // and of light ones
    };

    OvrinLookAndFeel();

    void paintEditorBackground(juce::Graphics&, int width, int height);

    void drawButtonBackground(juce::Graphics&, juce::Button&, const juce::Colour&, bool is_over,
                              bool is_down) override;
    void drawButtonText(juce::Graphics&, juce::TextButton&, bool is_over, bool is_down) override;
    void drawRotarySlider(juce::Graphics&, int x, int y, int width, int height, float position,
                          float start_angle, float end_angle, juce::Slider&) override;

private:
    const std::unique_ptr<juce::Drawable> logo;
};
