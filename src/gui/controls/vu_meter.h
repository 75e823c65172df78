#pragma once

#include "gui/skin/skin_consuming_component.h"

#include <juce_gui_basics/juce_gui_basics.h>

// Levels as amplitudes, up to 2. Clicks go through to what lies behind.
class COvrinVuMeter final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    enum Type
    {
        mono = 1,
        stereo,
        gain_reduction
    };
    explicit COvrinVuMeter(int type = stereo);

    void setLevels(float left_or_only, float right = 0.f);

    void paint(juce::Graphics&) override;

private:
    void onSkinChanged() override { repaint(); }

    const int type;
    float left = 0.f, right = 0.f;
};
