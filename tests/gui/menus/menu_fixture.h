/*
 * Gives the menu tests an instrument and an editor of their own and a way to use menus as a user
 * would. A choice is given as a path of entry texts; choose looks the entry up, insists that it
 * can be chosen, runs its action and lets the editor do its idle work. A second form also types an
 * answer into the text field that the action opened.
 */
#pragma once

#include "../../support/temporary_folder.h"
#include "../support/menu_text.h"
#include "../support/messages.h"
#include "engine/synthesizer.h"
#include "gui/editor/editor.h"
#include "gui/editor/menus/menus.h"
#include "gui/window/dialog_parts.h"

#include <gmock/gmock.h>

// An editor of a new instrument, whose user has no files yet.
struct Menus : testing::Test
{
    // Declared first and so destroyed last: the instrument and the editor work in it.
    const TemporaryFolder folder;
    OvrinSynthesizer synth{{.data = FACTORY_DATA, .user = folder.path().string()}};
    OvrinStorage& storage = synth.storage;
    OvrinPatch& patch = storage.get_patch();
    SceneStorage& scene = patch.scene[0];
    OvrinGUIEditor editor{synth};

    // Runs before the members are destroyed, so pending messages still find the editor.
    ~Menus() override { handle_messages(); }

    // Without the long lists that most parameters have.
    std::string brief_text_of(Menu menu)
    {
        for (Menu& entry : menu.entries)
            if (entry.text.starts_with("Assign ") || entry.text.starts_with("Add modulation"))
                entry.entries.clear();
        return text_of(menu);
    }

    void choose(Menu menu, std::string_view path)
    {
        const Menu& entry = entry_at(menu, path);
        ASSERT_TRUE(entry.action && entry.enabled) << path << " isn't among\n" << brief_text_of(menu);
        entry.action();
        editor.runIdleCycle();
    }
    void choose(Menu menu, std::string_view path, const std::string& answer) // to what it asks
    {
        choose(std::move(menu), path);
        // Searches depth first; a lambda can't name itself, hence the parameter.
        const auto find_field = [](auto& find_field, juce::Component& in) -> DialogTextField* {
            for (auto* child : in.getChildren())
                if (auto* field = dynamic_cast<DialogTextField*>(child)
                                      ? dynamic_cast<DialogTextField*>(child)
                                      : find_field(find_field, *child))
                    return field;
            return nullptr;
        };
        auto* field = find_field(find_field, editor);
        ASSERT_TRUE(field) << path << " asks for nothing";
        field->setText(juce::String::fromUTF8(answer.c_str()));
        field->keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
        handle_messages();
        editor.runIdleCycle();
    }
};
