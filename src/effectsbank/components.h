#pragma once

#include "gui/controls/value_control.h"

#include <memory>

// A knob. It moves finely with Shift, and where its control is one of several choices, the wheel goes from
// one to the next.
class OvrinKnob final : public juce::Slider
{
public:
    OvrinKnob();

    int lastChoice = 0; // counted from 0, which stands for none

    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseDoubleClick(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    WheelNotches wheel;
    bool wasDragged = false, followsDrag = false; // a click soon after a drag is no double click
};

// The panel that tells group, name and value of one control.
class OvrinFXParamDisplay final : public juce::Component
{
public:
    struct Texts
    {
        juce::String group, name, value;
        bool operator==(const Texts&) const = default;
    };
    void show(const Texts&, bool is_switched_off); // which looks disabled, and can still be read

    void paint(juce::Graphics&) override;
    void enablementChanged() override { repaint(); }

private:
    Texts texts;
    bool isOff = false;
};

// One of the four small switches of a control. Those that the control doesn't have are an empty outline.
class OvrinTempoSyncSwitch final : public juce::ToggleButton
{
public:
    void setImages(const juce::String& stem); // "TS": TS_Act.svg, TS_Deact.svg

    void paintButton(juce::Graphics&, bool is_over, bool is_down) override;

private:
    std::unique_ptr<juce::Drawable> onImage, offImage;
};
