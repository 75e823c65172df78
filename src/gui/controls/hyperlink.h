#pragma once

#include "gui/skin/scalable_bitmap.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <string>

// A text or an icon that does something when it is clicked: opens a page or a folder, mostly.
class COvrinHyperlink final : public juce::Component
{
public:
    struct Text
    {
        std::string text;
        juce::Font font;
        juce::Colour colour, hover_colour;
    };
    struct Icon // its look while the mouse is over it lies below it in the sheet
    {
        CScalableBitmap* sheet;
        int left;
    };
    COvrinHyperlink(Text, std::function<void()> on_click);
    COvrinHyperlink(Icon, std::function<void()> on_click);

    void paint(juce::Graphics&) override;
    void mouseEnter(const juce::MouseEvent&) override { repaint(); }
    void mouseExit(const juce::MouseEvent&) override { repaint(); }
    void mouseUp(const juce::MouseEvent&) override;

private:
    const Text text;
    const Icon icon;
    const std::function<void()> onClick;
};
