#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <list>
#include <string>

// A menu as a plain tree, built when it opens. An entry stays where it is while others are added, so what the
// adding functions return can be ticked, disabled or filled later.
struct Menu
{
    std::string text; // of the entry that opens this menu, or does something; shown as it is
    std::function<void()> action;
    bool ticked = false;
    bool enabled = true;
    bool separator = false;
    std::list<Menu> entries;
    int rows_per_column = 0; // of its entries; 0: as many as there is room for

    Menu& add(std::string text, std::function<void()> action = {});
    Menu& add_submenu(std::string text);
    void add_separator();
    void add_title(const std::string& name, const std::string& page); // a page about it, to open; empty: none
};

// Opens the menu at an area of a component, in front of everything in its window, and returns at once. The
// action of what the user chooses runs later, when the component may be gone: it holds weakly what it needs.
// Nothing runs when the menu is left without a choice.
void show_menu(Menu, juce::Component& over, juce::Rectangle<int> area);
void show_menu_at_mouse(Menu, juce::Component& over);
bool is_menu_open(const juce::Component&); // in the window that it lies in
void close_menus();

// How menus are shown. Tests put a function of their own here, to read them and to choose; an empty one
// brings the real menus back.
using MenuShower = std::function<void(Menu, juce::Component& over, juce::Rectangle<int> area)>;
void set_menu_shower(MenuShower);

// "MIDI Learn Parameter..." -> "MIDI learn parameter..."
std::string toSentenceCaseForMenu(std::string text);
