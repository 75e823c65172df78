#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

class EditorServices;

// Lines over the whole editor at a distance in pixels, for makers of skins. A click closes it.
class CGridOverlay final : public juce::Component
{
public:
    CGridOverlay(EditorServices&, int spacing);

    void paint(juce::Graphics&) override;
    void mouseUp(const juce::MouseEvent&) override;

private:
    EditorServices& editor;
    const int spacing;
};
