/*
 * Acts as one person at a window, one deed for each call of act(), with all choices drawn from
 * seeded dice. A deed finds a point in some control and sends mouse events through the toolkit
 * window, or hands keys, text or files to what is shown. An open menu, a rest after the wheel or a
 * held button carries over to later calls and is dealt with before a new deed is chosen. All users
 * share one mouse: while one holds a button, the others' turns pass without a deed, unless they
 * have a menu open.
 */
#pragma once

#include "../gui/support/mouse.h"
#include "../gui/support/picture.h"
#include "../stress/dice.h"
#include "gui/window/menu.h"
#include "toolkit_window.h"

#include <chrono>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <typeinfo>
#include <utility>
#include <vector>

// Opens a window, clicks, drags and types anywhere in it, drops files, and closes it at any time. Menus stay
// open for a while: whatever happens then happens under them.
class RandomUser
{
public:
    using Opener = std::function<std::unique_ptr<juce::Component>()>;
    // The opener is kept and called again whenever act() finds no window, so what it refers to
    // must last as long as this user.
    RandomUser(unsigned seed, Opener open, std::vector<std::string> files_to_drop = {})
        : dice(seed), open(std::move(open)), files(std::move(files_to_drop))
    {
    }

    ~RandomUser() { close(); }

    // Null while the window is closed. Any deed may close it, so ask again after act() instead of
    // keeping the pointer.
    juce::Component* window() const { return place ? &place->shown() : nullptr; }
    const std::string& last_deed() const { return deed; } // for whoever looks for the reason of a failure
    void close()
    {
        place.reset();
        // Closing with the button held would otherwise leave the other users waiting for a
        // release. A hold that belongs to someone else stays.
        if (holder == this) holder = nullptr;
    }

    void act()
    {
        deed.clear();
        if (menu) {
            // The menu is taken out before its action runs, so a menu that the action opens isn't
            // lost. The exchanged value lives until the call returns.
            if (dice.one_in(4)) choose_from(*std::exchange(menu, {})); // the window may be gone
            return;
        }
        if (Clock::now() < end_of_rest || (holder && holder != this)) return; // there is one mouse
        if (!place) place = std::make_unique<ToolkitWindow>(open());
        if (holder) return go_on_dragging();
        // Half of the menus are real ones in the window, where clicks and keys find them.
        if (dice.one_in(2)) set_menu_shower([this](Menu shown, auto&&...) { menu = std::move(shown); });
        // Out of 100: 50 drags, 10 quick strokes, 10 turns of the wheel, 8 double clicks, 8 keys,
        // 6 fields, 2 dropped files, 4 hovers and 2 closings.
        const int choice = dice.below(100);
        if (choice < 50)
            drag();
        else if (choice < 60)
            stroke_quickly();
        else if (choice < 70)
            turn_wheel();
        else if (choice < 78)
            double_click();
        else if (choice < 86)
            press_a_key();
        else if (choice < 92)
            fill_in_a_field();
        else if (choice < 94)
            drop_a_file();
        else if (choice < 98)
            hover();
        else
            close();
        // The shower is shared and refers to this user. Left in place, it would catch the menus
        // that other users open in their turns.
        set_menu_shower({});
    }

private:
    using Clock = std::chrono::steady_clock;

    void press(juce::Point<float> at, int buttons, int keys = 0)
    {
        // Arrives without a button first, so that the next event is a press at this spot and not a
        // drag from the last one.
        place->point(at, {});
        held = buttons | keys;
        place->point(at, held);
        holder = this;
    }
    void release(juce::Point<float> at)
    {
        // Keeps the modifier keys: with shift and the left button held, shift alone goes out.
        place->point(at, held.withoutMouseButtons());
        holder = nullptr;
    }
    void drag()
    {
        press(somewhere(),
              dice.one_in(4) ? juce::ModifierKeys::rightButtonModifier
                             : juce::ModifierKeys::leftButtonModifier,
              any_keys());
        while (holder && !dice.one_in(8)) go_on_dragging(); // else whatever comes next comes under it
    }
    void go_on_dragging()
    {
        // A point at 300, 200 becomes 900, 600, which is beyond a window 800 wide.
        const auto at = somewhere() * (dice.one_in(10) ? 3.f : 1.f); // also outside
        // Changes the keys in the middle of the drag, while the button stays down.
        if (dice.one_in(8)) held = held.withOnlyMouseButtons().withFlags(any_keys());
        place->point(at, held);
        if (dice.one_in(200))
            close(); // with the button held
        else if (dice.one_in(3))
            release(at);
    }
    void stroke_quickly() // one after the other at the same control
    {
        const auto at = somewhere();
        // The point is chosen once, before the loop, so two to seven short strokes of at most 9
        // pixels each way start at the same spot.
        for (int strokes = dice.from(2, 7); strokes > 0; --strokes) {
            press(at, juce::ModifierKeys::leftButtonModifier);
            const auto end = at + juce::Point(float(dice.from(-9, 9)), float(dice.from(-9, 9)));
            place->point(end, held);
            release(end);
        }
    }
    void hover()
    {
        place->point(somewhere(), {});
        picture_of(place->shown());
    }
    void turn_wheel()
    {
        const auto at = somewhere();
        for (int notches = dice.from(1, 5); notches > 0; --notches)
            place->turn_wheel(at, one_notch * float(dice.from(-3, 3)));
        // Half a second without new deeds lets whatever waits for the wheel to stop have its turn.
        // Only this user rests.
        if (dice.one_in(4)) end_of_rest = Clock::now() + std::chrono::milliseconds(500);
    }
    void double_click()
    {
        const auto at = somewhere();
        // Both clicks come at one point and right after each other, which is how JUCE comes to
        // count two.
        for (int clicks = 0; clicks < 2; ++clicks) {
            press(at, juce::ModifierKeys::leftButtonModifier);
            release(at);
        }
    }
    void press_a_key()
    {
        const int keys[] = {juce::KeyPress::returnKey, juce::KeyPress::escapeKey,
                            juce::KeyPress::tabKey,    juce::KeyPress::deleteKey,
                            juce::KeyPress::upKey,     juce::KeyPress::downKey,
                            juce::KeyPress::leftKey,   juce::KeyPress::rightKey,
                            juce::KeyPress::F5Key,     '1'};
        const juce::KeyPress key(dice.any(keys), {}, '1');
        somewhere();
        place->getPeer()->handleKeyPress(key); // to what has the keyboard
    }
    void fill_in_a_field()
    {
        constexpr const char* texts[] = {
            "0",   "1",    "-1",  "15",    "100 %", "440 Hz", "1e9",
            "nan", "1/16", "C 4", "Leads", "../x",  "",       "A/B: \"C\" & <D>"};
        juce::TextEditor* field = field_in(place->shown());
        if (!field) return press_a_key();
        const char* text = dice.any(texts);
        deed += std::string(" types ") + text;
        field->setText(text);
        // Goes straight to the field, whether or not it has the keyboard. In the other half of the
        // cases the text is left unconfirmed.
        if (dice.one_in(2)) field->keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
    }
    void drop_a_file()
    {
        auto* target = dynamic_cast<juce::FileDragAndDropTarget*>(window());
        if (!target || files.empty()) return;
        const std::string& file = files[std::size_t(dice.below(int(files.size())))];
        deed += " drops " + file;
        target->filesDropped({juce::String::fromUTF8(file.c_str())}, 0, 0);
    }
    void choose_from(const Menu& shown)
    {
        if (shown.entries.empty()) return;
        const Menu& entry = *std::next(shown.entries.begin(), dice.below(int(shown.entries.size())));
        if (!entry.enabled) return;
        deed += " > " + entry.text;
        // An entry with entries of its own is gone into, and an action it may have is not run. A
        // disabled or empty one on the way ends the choice with nothing done.
        if (!entry.entries.empty())
            choose_from(entry);
        else if (entry.action)
            entry.action();
    }

    int any_keys()
    {
        // Three zeros in six: half of the time no key is held.
        constexpr int keys[] = {0,
                                0,
                                0,
                                juce::ModifierKeys::shiftModifier,
                                juce::ModifierKeys::ctrlModifier,
                                juce::ModifierKeys::altModifier};
        return dice.any(keys);
    }
    juce::Point<float> somewhere() // in a control: small ones come as often as large ones
    {
        // Goes down from the window, at each level with three chances in four, to a child picked
        // without regard to its size. A knob 20 wide beside a panel 2000 wide is picked as often
        // as the panel.
        juce::Component* control = place.get();
        while (control->getNumChildComponents() > 0 && !dice.one_in(4))
            control = control->getChildComponent(dice.below(control->getNumChildComponents()));
        const auto at =
            place->getLocalPoint(control, juce::Point(dice.share() * float(control->getWidth()),
                                                      dice.share() * float(control->getHeight())));
        // The chosen control may be hidden or covered, so the deed names what really lies at the
        // point.
        if (const auto* there = place->getComponentAt(at))
            deed += std::string(" ") + typeid(*there).name() + " " + there->getTitle().toStdString();
        return at;
    }
    // The one on top.
    static juce::TextEditor* field_in(juce::Component& component)
    {
        if (!component.isVisible()) return nullptr;
        // From the last child to the first, as JUCE puts later ones on top. Children are asked
        // before the component itself, and what is hidden is skipped with all that it holds.
        for (int i = component.getNumChildComponents(); --i >= 0;)
            if (auto* field = field_in(*component.getChildComponent(i))) return field;
        return dynamic_cast<juce::TextEditor*>(&component);
    }

    Dice dice;
    std::string deed;
    const Opener open;
    const std::vector<std::string> files;
    std::unique_ptr<ToolkitWindow> place;
    juce::ModifierKeys held;
    static inline RandomUser* holder = nullptr; // of a mouse button
    Clock::time_point end_of_rest;              // of the wheel
    std::optional<Menu> menu;                   // which is open
};
