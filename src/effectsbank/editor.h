#pragma once

#include "effectsbank/components.h"
#include "effectsbank/look_and_feel.h"
#include "effectsbank/processor.h"

// The window of the effects bank: the 24 effects to choose from, and the twelve places for controls.
class OvrinfxAudioProcessorEditor final : public juce::AudioProcessorEditor, private juce::Timer
{
public:
    explicit OvrinfxAudioProcessorEditor(OvrinfxAudioProcessor&);
    ~OvrinfxAudioProcessorEditor() override;

    void refreshAllSlots(); // and buttons and footer

    void paint(juce::Graphics&) override;
    void parentHierarchyChanged() override;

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

    OvrinfxAudioProcessor& bank;
    OvrinLookAndFeel lookAndFeel;
    std::array<Slot, n_fx_params> slots;
    std::array<juce::TextButton, n_fx_types - 1> fxButtons;
    juce::Label fxNameLabel{"fxlabel"};
    int shownRevision = 0, shownType = fxt_off;
};
