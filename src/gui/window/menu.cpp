/*
 * Builds menu trees and hands them over to be shown. Both ways of opening a menu end in show_menu,
 * which gives the tree to the installed shower, or to MenuLayer if there is none. The shower
 * affects opening only: is_menu_open and close_menus always ask MenuLayer.
 */
#include "gui/window/menu.h"

#include "gui/window/menu_panel.h"
#include "platform/dialogs.h"

#include <utility>

Menu& Menu::add(std::string text_of_entry, std::function<void()> action_of_entry)
{
    auto& entry = entries.emplace_back();
    entry.text = std::move(text_of_entry);
    entry.action = std::move(action_of_entry);
    return entry;
}

Menu& Menu::add_submenu(std::string text_of_entry)
{
    return add(std::move(text_of_entry));
}

void Menu::add_title(const std::string& name, const std::string& page)
{
    Menu& title = add("[?] " + name);
    // The page is captured by value, because the action runs after this call has returned.
    if (!page.empty()) title.action = [page] { PlatformDialogs::openUrl(page); };
}

void Menu::add_separator()
{
    entries.emplace_back().separator = true;
}

static MenuShower shower;

void set_menu_shower(MenuShower new_shower)
{
    shower = std::move(new_shower);
}

void show_menu(Menu menu, juce::Component& over, juce::Rectangle<int> area)
{
    if (shower)
        shower(std::move(menu), over, area);
    else
        MenuLayer::open(std::move(menu), over, area);
}

void show_menu_at_mouse(Menu menu, juce::Component& over)
{
    // Both corners are the mouse position, so the area is a point without size.
    show_menu(std::move(menu), over, {over.getMouseXYRelative(), over.getMouseXYRelative()});
}

bool is_menu_open(const juce::Component& component)
{
    return MenuLayer::isOpenAround(component);
}

void close_menus()
{
    MenuLayer::close();
}

std::string toSentenceCaseForMenu(std::string text)
{
    const auto is_capital = [](char c) { return c >= 'A' && c <= 'Z'; };
    const auto is_letter = [&](char c) { return is_capital(c) || (c >= 'a' && c <= 'z'); };
    for (std::size_t i = 1; i + 1 < text.size(); ++i) {
        const bool stays = is_capital(text[i + 1]) || !is_letter(text[i + 1]); // "MIDI", "Bank A"
        if (is_capital(text[i]) && !stays) text[i] = char(text[i] - 'A' + 'a');
    }
    return text;
}
