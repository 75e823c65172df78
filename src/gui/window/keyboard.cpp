#include "gui/window/keyboard.h"

#include <memory>

namespace
{
class Claim final : private juce::Timer, private juce::ComponentListener
{
public:
    explicit Claim(juce::Component& component) : component(component)
    {
        component.addComponentListener(this);
        component.grabKeyboardFocus();
        startTimer(20); // ms
    }
    ~Claim() override { component.removeComponentListener(this); }

private:
    void timerCallback() override;
    void componentBeingDeleted(juce::Component&) override;

    juce::Component& component;
    int looks = 15;
};

std::unique_ptr<Claim> claim;

void Claim::timerCallback()
{
    if (auto* const peer = component.getPeer(); peer && component.isShowing()) {
        // When the keyboard returns to the window, JUCE gives it to what had it when it left. Anything else
        // is where the user went.
        const auto* const focused = juce::Component::getCurrentlyFocusedComponent();
        if (!focused || focused == peer->getLastFocusedSubcomponent()) component.grabKeyboardFocus();
        if (component.hasKeyboardFocus(false) && !peer->isFocused())
            peer->grabFocus(); // JUCE may not know yet that the host has taken it
    }
    if (--looks == 0) claim.reset();
}

void Claim::componentBeingDeleted(juce::Component&)
{
    claim.reset();
}
}

void take_keyboard(juce::Component& component)
{
    claim.reset();
    claim = std::make_unique<Claim>(component);
}
