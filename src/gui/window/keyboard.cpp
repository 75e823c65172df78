#include "gui/window/keyboard.h"

#include <memory>

namespace
{
class Claim final : private juce::Timer, private juce::ComponentListener
{
public:
    explicit Claim(juce::Component& component)
        : component(component), before(juce::Component::getCurrentlyFocusedComponent())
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
    const juce::Component* const before; // JUCE gives it the keyboard, when that comes back to the window
    int looks = 15;
};

std::unique_ptr<Claim> claim;

void Claim::timerCallback()
{
    const auto* const focused = juce::Component::getCurrentlyFocusedComponent();
    if ((!focused || focused == before) && component.isShowing()) component.grabKeyboardFocus();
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
