#pragma once

#include "gui/controls/parameter_tooltip.h"

// The value that is being changed, beside its control: for as long as that is held, and a little longer.
class InfoWindow
{
public:
    explicit InfoWindow(juce::Component& editor) : editor(editor) { editor.addChildComponent(window); }

    void setSkin(std::shared_ptr<Ovrin::UI::Skin> skin) { window.setSkin(std::move(skin)); }
    void show(CParameterTooltip::Texts, const juce::Component& control);
    void hide() { window.setVisible(false); }
    void hold(bool held);
    void tick(); // 20 times a second

private:
    juce::Component& editor;
    CParameterTooltip window;
    bool is_held = false;
    int ticks_left = 0;
};
