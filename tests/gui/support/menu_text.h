#pragma once

#include "gui/window/menu.h"

#include <stdexcept>
#include <string>
#include <string_view>

// A menu for people who read tests: a line for each entry, "-" for a separator. Ticked entries begin with
// "*", those that can't be chosen stand in brackets, and what lies in a submenu is indented.
inline std::string text_of(const Menu& menu, int levels = 9, const std::string& indent = "")
{
    std::string text;
    if (levels == 0) return text;
    for (const Menu& entry : menu.entries) {
        const std::string name = entry.separator ? "-" : (entry.ticked ? "* " : "") + entry.text;
        text += indent + (entry.enabled ? name : "(" + name + ")") + "\n" +
                text_of(entry, levels - 1, indent + "  ");
    }
    return text;
}

// The entry at "Submenu > Entry"; an empty one when there is none.
inline Menu& entry_at(Menu& menu, std::string_view path)
{
    const auto end = path.find(" > ");
    for (Menu& entry : menu.entries)
        if (entry.text == path.substr(0, end))
            return end == path.npos ? entry : entry_at(entry, path.substr(end + 3));
    static Menu none;
    return none = {};
}

// While it lives, menus are read instead of shown.
struct OpenedMenu
{
    Menu menu; // the last one

    OpenedMenu()
    {
        set_menu_shower([this](Menu opened, auto&&...) { menu = std::move(opened); });
    }
    ~OpenedMenu() { set_menu_shower({}); }
    OpenedMenu(const OpenedMenu&) = delete;

    void choose(std::string_view path)
    {
        const auto action = entry_at(menu, path).action;
        if (!action) throw std::runtime_error(std::string(path) + " isn't among\n" + text_of(menu));
        action();
    }
};
