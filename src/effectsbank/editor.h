#pragma once

#include "effectsbank/components.h"
#include "effectsbank/look_and_feel.h"
#include "effectsbank/processor.h"
#include "gui/window/host_calls.h"

#include <functional>

// The window of the effects bank: the 24 effects to choose from, and the twelve places for controls.
class OvrinfxAudioProcessorEditor final : private HostOfWindow<HostCalls>,
                                          public juce::AudioProcessorEditor,
                                          private juce::Timer,
                                          private juce::AsyncUpdater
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
    void handleAsyncUpdate() override { refreshAllSlots(); }
    void addSlot(int place);
    void addEffectButtons();
    void refresh(int place);

    // What the user does. The host hears of it through the bank.
    template <class Call, class... Details> void tell(Call call, Details... details)
    {
        host.add([=, &bank = bank] { std::invoke(call, bank, details...); });
        triggerAsyncUpdate(); // to show what has come of it
    }
    // Call by call: the host may close the window at each, and what follows is told within it.
    template <class Call, class... Details> void tellGesture(int parameter, Call call, Details... details)
    {
        tell(&OvrinfxAudioProcessor::setUserEditingParameter, parameter, true);
        tell(call, details...);
        tell(&OvrinfxAudioProcessor::setUserEditingParameter, parameter, false);
    }

    OvrinfxAudioProcessor& bank;
    OvrinLookAndFeel lookAndFeel;
    std::array<Slot, n_fx_params> slots;
    std::array<juce::TextButton, n_fx_types - 1> fxButtons;
    juce::Label fxNameLabel{"fxlabel"};
    int shownRevision = 0, shownType = fxt_off;
};
