#include "../gui/support/messages.h"
#include "../gui/support/mouse.h"
#include "../stress/window_thread.h"
#include "../support/temporary_folder.h"
#include "gui/editor/editor.h"
#include "gui/skin/skin_catalog.h"
#include "gui/window/picture.h"
#include "played_bank.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <iterator>
#include <optional>

namespace
{
// Opens a window, clicks, drags and types anywhere in it, chooses from its menus, and closes it at any time.
class RandomUser
{
public:
    using Opener = std::function<std::unique_ptr<juce::Component>()>;
    RandomUser(unsigned seed, Opener open) : dice(seed), open(std::move(open)) {}

    juce::Component* window() const { return content.get(); }

    void act()
    {
        if (!content) {
            content = open();
            mouse.emplace(*content);
        }
        set_menu_shower([this](const Menu& menu, auto&&...) { choose_from(menu); });
        const int choice = dice.below(100);
        if (choice < 60)
            drag();
        else if (choice < 75)
            mouse->turn_wheel(x(), y(), one_notch * float(dice.from(-3, 3)));
        else if (choice < 85)
            mouse->double_click(x(), y());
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
    float x() { return dice.share() * float(content->getWidth()); }
    float y() { return dice.share() * float(content->getHeight()); }

    void drag()
    {
        constexpr int keys[] = {0,
                                0,
                                0,
                                juce::ModifierKeys::shiftModifier,
                                juce::ModifierKeys::ctrlModifier,
                                juce::ModifierKeys::altModifier};
        mouse->press(x(), y(),
                     dice.one_in(4) ? juce::ModifierKeys::rightButtonModifier
                                    : juce::ModifierKeys::leftButtonModifier,
                     dice.any(keys));
        for (int steps = dice.below(4); steps > 0; --steps) mouse->drag(x(), y());
        if (dice.one_in(50))
            content.reset(); // with the button held
        else
            mouse->release(x(), y());
    }
    void type()
    {
        const int keys[] = {juce::KeyPress::returnKey, juce::KeyPress::escapeKey, juce::KeyPress::tabKey,
                            juce::KeyPress::deleteKey, juce::KeyPress::downKey,   '1'};
        const juce::KeyPress key(dice.any(keys), {}, '1');
        juce::Component::SafePointer<juce::Component> target(content->getComponentAt(juce::Point(x(), y())));
        while (target && !target->keyPressed(key) && target) target = target->getParentComponent();
    }
    void choose_from(const Menu& menu)
    {
        if (menu.entries.empty()) return;
        const Menu& entry = *std::next(menu.entries.begin(), dice.below(int(menu.entries.size())));
        if (!entry.enabled) return;
        if (entry.entries.empty())
            chosen = entry.action;
        else
            choose_from(entry);
    }

    Dice dice;
    const Opener open;
    std::unique_ptr<juce::Component> content;
    std::optional<Mouse> mouse;
    std::function<void()> chosen;
};

unsigned chosen_seed()
{
    const char* text = std::getenv("OVRIN_SEED");
    const unsigned seed = text ? unsigned(std::strtoul(text, {}, 10)) : std::random_device()();
    std::printf("OVRIN_SEED=%u\n", seed);
    std::fflush(stdout);
    return seed;
}
}

// No invalid sample, and nothing for a sanitizer to find.
TEST(OpenWindows, OutliveRandomUsersAndHosts)
{
    setenv("PATH", "/nowhere", 1); // no browser opens, and no file manager
    const unsigned seed = chosen_seed();
    const TemporaryFolder user;
    user.write("Skins/Plain.ovrin-skin/skin.xml",
               "<ovrin-skin name='Plain' version='2'><globals/><component-classes/><controls/></ovrin-skin>");
    user.write("Skins/Broken.ovrin-skin/skin.xml", "<ovrin-skin name='Broken'><globals>");
    const OvrinStorage::Folders folders{FACTORY_DATA, user.path().string()};
    {
        PlayedInstance instance(seed, folders);
        PlayedBank bank(seed + 1, folders);
        WindowThread host(seed + 3, instance);
        RandomUser at_synthesizer(seed + 4,
                                  [&] { return std::make_unique<OvrinGUIEditor>(instance.synth()); });
        RandomUser at_bank(seed + 5,
                           [&] { return std::unique_ptr<juce::Component>(bank.bank.createEditor()); });
        SkinCatalog::get().rescanForSkins(instance.synth().storage);

        Dice dice(seed + 6);
        using Clock = std::chrono::steady_clock;
        for (const auto end = Clock::now() + std::chrono::seconds(3); Clock::now() < end;) {
            host.act();
            bank.act();
            at_synthesizer.act();
            at_bank.act();
            if (auto* editor = dynamic_cast<OvrinGUIEditor*>(at_synthesizer.window());
                editor && dice.one_in(50)) {
                const auto& skins = SkinCatalog::get().availableSkins();
                editor->setupSkinFromEntry(skins[std::size_t(dice.below(int(skins.size())))]);
            }
            handle_messages();
        }
        EXPECT_TRUE(instance.is_sane());
        EXPECT_TRUE(bank.is_sane());
    }
    handle_messages();
}
