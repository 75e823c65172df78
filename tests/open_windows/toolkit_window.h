#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <memory>

// A component in a window of JUCE's own, on a screen that isn't there. JUCE's mouse moves in it: it finds the
// control under it, counts clicks, keeps what is dragged, and is hidden and put back.
class ToolkitWindow final : public juce::Component
{
public:
    explicit ToolkitWindow(std::unique_ptr<juce::Component> shown);
    ~ToolkitWindow() override;

    juce::Component& shown() const { return *content; }

    void point(juce::Point<float> at, juce::ModifierKeys held);
    void turn_wheel(juce::Point<float> at, float distance);

private:
    juce::ComponentPeer* createNewPeer(int style, void*) override;

    const std::unique_ptr<juce::Component> content;
};
