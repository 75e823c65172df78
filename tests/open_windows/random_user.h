#pragma once

#include "../gui/support/mouse.h"
#include "../stress/dice.h"
#include "gui/window/menu.h"
#include "gui/window/picture.h"

#include <cstdio>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <random>
#include <string>
#include <typeinfo>
#include <utility>

// Opens a window, clicks, drags and types anywhere in it, chooses from its menus, and closes it at any time.
class RandomUser
{
public:
    using Opener = std::function<std::unique_ptr<juce::Component>()>;
    RandomUser(unsigned seed, Opener open) : dice(seed), open(std::move(open)) {}

    juce::Component* window() const { return content.get(); }
    const std::string& last_deed() const { return deed; } // for whoever looks for the reason of a failure

    void act()
    {
        if (!content) {
            content = open();
            mouse.emplace(*content);
        }
        set_menu_shower([this](const Menu& menu, auto&&...) { choose_from(menu); });
        deed.clear();
        const int choice = dice.below(100);
        if (choice < 60)
            drag();
        else if (choice < 75)
            turn_wheel();
        else if (choice < 85)
            double_click();
        else if (choice < 95)
            type();
        else if (choice < 98)
            picture_of(*content);
        else
            content.reset();
        set_menu_shower({});
        if (const auto action = std::exchange(chosen, {})) action(); // the window may be gone
    }

private:
    void drag()
    {
        constexpr int keys[] = {0,
                                0,
                                0,
                                juce::ModifierKeys::shiftModifier,
                                juce::ModifierKeys::ctrlModifier,
                                juce::ModifierKeys::altModifier};
        auto at = somewhere();
        mouse->press(at.x, at.y,
                     dice.one_in(4) ? juce::ModifierKeys::rightButtonModifier
                                    : juce::ModifierKeys::leftButtonModifier,
                     dice.any(keys));
        for (int steps = dice.below(4); steps > 0; --steps) {
            at = somewhere();
            mouse->drag(at.x, at.y);
        }
        at = somewhere();
        if (dice.one_in(50))
            content.reset(); // with the button held
        else
            mouse->release(at.x, at.y);
    }
    void turn_wheel()
    {
        const auto at = somewhere();
        mouse->turn_wheel(at.x, at.y, one_notch * float(dice.from(-3, 3)));
    }
    void double_click()
    {
        const auto at = somewhere();
        mouse->double_click(at.x, at.y);
    }
    void type()
    {
        const int keys[] = {juce::KeyPress::returnKey, juce::KeyPress::escapeKey, juce::KeyPress::tabKey,
                            juce::KeyPress::deleteKey, juce::KeyPress::downKey,   '1'};
        const juce::KeyPress key(dice.any(keys), {}, '1');
        juce::Component::SafePointer<juce::Component> target(content->getComponentAt(somewhere()));
        while (target && !target->keyPressed(key) && target) target = target->getParentComponent();
    }
    void choose_from(const Menu& menu)
    {
        if (menu.entries.empty()) return;
        const Menu& entry = *std::next(menu.entries.begin(), dice.below(int(menu.entries.size())));
        if (!entry.enabled) return;
        deed += " > " + entry.text;
        if (entry.entries.empty())
            chosen = entry.action;
        else
            choose_from(entry);
    }

    juce::Point<float> somewhere()
    {
        const juce::Point at(dice.share() * float(content->getWidth()),
                             dice.share() * float(content->getHeight()));
        if (const auto* there = content->getComponentAt(at))
            deed += std::string(" ") + typeid(*there).name() + " " + there->getTitle().toStdString();
        return at;
    }

    Dice dice;
    std::string deed;
    const Opener open;
    std::unique_ptr<juce::Component> content;
    std::optional<Mouse> mouse;
    std::function<void()> chosen;
};

inline unsigned chosen_seed()
{
    const char* text = std::getenv("OVRIN_SEED");
    const unsigned seed = text ? unsigned(std::strtoul(text, {}, 10)) : std::random_device()();
    std::printf("OVRIN_SEED=%u\n", seed);
    std::fflush(stdout);
    return seed;
}
