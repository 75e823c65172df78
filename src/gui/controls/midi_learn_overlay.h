#pragma once

#include "gui/skin/skin_consuming_component.h"

#include <juce_gui_basics/juce_gui_basics.h>

// Lies over a control while a MIDI controller is waited for that shall move it.
class CMidiLearnOverlay final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    CMidiLearnOverlay() { setInterceptsMouseClicks(false, false); }

    void paint(juce::Graphics&) override;
};
