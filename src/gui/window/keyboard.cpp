#include "gui/window/keyboard.h"

#include <memory>

namespace
{
class Claim final : private juce::Timer, private juce::ComponentListener
{
public:
    explicit Claim(juce::Component& component) : component(component), before(who_had_it())
    {
        component.addComponentListener(this);
        component.grabKeyboardFocus();
        startTimer(20); // ms
    }
    ~Claim() override { component.removeComponentListener(this); }

private:
    // JUCE gives it back to that one, when the keyboard returns to the window.
    const juce::Component* who_had_it() const
    {
        if (const auto* focused = juce::Component::getCurrentlyFocusedComponent()) return focused;
        const auto* peer = component.getPeer();
        return peer ? peer->getLastFocusedSubcomponent() : nullptr;
    }
    void timerCallback() override;
    void componentBeingDeleted(juce::Component&) override;

    juce::Component& component;
    const juce::Component* const before;
    int looks = 15;
};

std::unique_ptr<Claim> claim;

void Claim::timerCallback()
{
    const auto* const focused = juce::Component::getCurrentlyFocusedComponent();
    const bool is_wanted =
        !focused || focused == &component || focused == before; // else the user went elsewhere
    if (auto* const peer = component.getPeer(); peer && is_wanted && component.isShowing()) {
        component.grabKeyboardFocus();
        if (!peer->isFocused()) peer->grabFocus(); // JUCE may not know yet that the host has taken it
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
