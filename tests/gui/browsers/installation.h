#pragma once

#include "../../support/temporary_folder.h"
#include "common/storage/storage.h"
#include "gui/window/menu.h"
#include "platform/dialogs.h"

#include <algorithm>
#include <stdexcept>
#include <string>
#include <vector>

// An instance with folders of its own, whose menus and messages are read instead of shown.
struct Installation
{
    TemporaryFolder folder;
    std::vector<std::string> messages;
    bool answer_yes = false;
    Menu menu; // opened last

    Installation()
    {
        folder.write("data/paramdocumentation.xml", "<param-doc/>");
        PlatformDialogs::set_sink([this](auto, const std::string& message, auto&&) {
            messages.push_back(message);
            return answer_yes ? 0 : 1;
        });
        set_menu_shower([this](Menu opened, auto&&...) { menu = std::move(opened); });
    }
    ~Installation()
    {
        set_menu_shower({});
        PlatformDialogs::set_sink({});
    }

    std::unique_ptr<OvrinStorage> start() const
    {
        return std::make_unique<OvrinStorage>(
            OvrinStorage::Folders{(folder / "data/").string(), (folder / "user").string()});
    }
    std::vector<std::string> take_messages() { return std::exchange(messages, {}); }

    // choose({"Delay", "Slapback"})
    void choose(std::initializer_list<std::string_view> path) const
    {
        const Menu* at = &menu;
        for (const auto text : path) {
            const auto entry = std::ranges::find(at->entries, text, &Menu::text);
            if (entry == at->entries.end()) throw std::runtime_error("no entry " + std::string(text));
            at = &*entry;
        }
        at->action();
    }

    // Every entry on a line of its own; "*" ticked, "(...)" can't be chosen, "-" separates.
    static std::string text_of(const Menu& menu, const std::string& indent = {})
    {
        std::string text;
        for (const Menu& entry : menu.entries) {
            const std::string title = entry.separator ? "-"
                                      : entry.enabled ? entry.text
                                                      : "(" + entry.text + ")";
            text += indent + (entry.ticked ? "*" : "") + title + "\n" + text_of(entry, indent + "  ");
        }
        return text;
    }
};
