#pragma once

#include "effectsbank/components.h"
#include "effectsbank/look_and_feel.h"
#include "effectsbank/processor.h"
#include "gui/window/view.h"

// The window of the effects bank: the 24 effects to choose from, and the twelve places for controls.
class OvrinfxAudioProcessorEditor final : public WindowContent, private juce::Timer
{
public:
    // Hosts may end an instance under its open window, which then keeps it.
    explicit OvrinfxAudioProcessorEditor(std::shared_ptr<OvrinfxAudioProcessor>);
    ~OvrinfxAudioProcessorEditor() override;

    void refreshAllSlots(); // and buttons and footer

    // ---- Its size follows the screen's scale only
    float zoom() const override { return scale; }
    bool constrainWindow(int& width, int& height) const override;
    void windowResized(int, int) override {}
    void screenScaled(float new_scale) override;

    void paint(juce::Graphics&) override;

private:
    struct Slot
    {
        OvrinKnob knob;
        OvrinFXParamDisplay display;
        std::array<OvrinTempoSyncSwitch, 4> switches;
    };

    void timerCallback() override;
    void addSlot(int place);
    void addEffectButtons();
    void refresh(int place);

    const std::shared_ptr<OvrinfxAudioProcessor> kept;
    OvrinfxAudioProcessor& bank;
    float scale = 1.f;
    OvrinLookAndFeel lookAndFeel;
    std::array<Slot, n_fx_params> slots;
    std::array<juce::TextButton, n_fx_types - 1> fxButtons;
    juce::Label fxNameLabel{"fxlabel"};
    int shown_revision = 0;
};
