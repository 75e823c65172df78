#pragma once

#include "gui/skin/skin_consuming_component.h"

#include <juce_gui_basics/juce_gui_basics.h>

// The name of a group of an effect's parameters, above a line.
class CEffectLabel final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    explicit CEffectLabel(const std::string& text);

    void paint(juce::Graphics&) override;

private:
    const juce::String text;
};
