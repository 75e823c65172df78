/*
 * Builds the menu that loads and saves presets for the LFO on show. lfo_presets_menu notes the
 * scene and the LFO once, as a Target, and the actions that load and save carry that copy, so a
 * choice reaches the same LFO even if the view has moved on. Saving first asks for a name, while
 * loading refreshes the editor only if the file was taken.
 */
#include "common/storage/modulator_presets.h"
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"

#include <map>

namespace Library = ModulatorPresetLibrary;

namespace
{
// The LFO on show when the menu opened: a choice is meant for it.
struct Target
{
    int scene, lfo;
};

void load(OvrinGUIEditor& editor, const std::filesystem::path& file, Target target)
{
    if (Library::loadPresetFile(file, editor.synth.storage, target.scene, target.lfo))
        show_new_settings(editor);
}

void ask_for_name(OvrinGUIEditor& editor, const std::string& kind, Target target)
{
    editor.promptForText("preset", "Enter the name for " + kind + " preset:", kind + " Preset Name",
                         [&editor, target](const std::string& name) { // the question closes with the editor
                             Library::savePresetFile(name, editor.synth.storage, target.scene, target.lfo);
                         });
}

void add_presets(Menu& top, OvrinGUIEditor& editor, Target target)
{
    const auto& categories = Library::scanPresetFolders(editor.synth.storage);
    if (!categories.empty()) top.add_separator();
    std::map<std::string, Menu*> menus = {{"", &top}};
    // Folders become submenus in a first pass, so a parent has to come before its children in the
    // list: the map gives a null pointer for a path it hasn't met. The empty path is the top menu
    // itself.
    for (const auto& category : categories)
        if (!category.path.empty())
            menus[category.path] = &menus[category.parent()]->add_submenu(category.name());
    for (const auto& category : categories) {
        Menu& menu = *menus[category.path];
        // By now a folder's submenus are in its menu, and the separator sets its presets off from
        // them.
        if (&menu != &top && !menu.entries.empty() && !category.presets.empty()) menu.add_separator();
        for (const auto& preset : category.presets)
            menu.add(preset.name, editor.inThisPatch([file = preset.path, target](OvrinGUIEditor& editor) {
                load(editor, file, target);
            }));
    }
}
}

Menu lfo_presets_menu(OvrinGUIEditor& editor)
{
    // lfo counts from 0 at ms_lfo1, so the view must have an LFO as its modulator here.
    const Target target{editor.view.scene(), editor.view.modulator() - ms_lfo1};
    const std::string kind = Library::kind_of(editor.view.lfo_storage(editor.view.modulator()).shape.value.i);
    Menu menu;
    menu.add_title("LFO Presets", editor.helpUrl("lfo-presets"));
    menu.add_separator();
    menu.add(
        toSentenceCaseForMenu("Save " + kind + " As..."),
        editor.inThisPatch([kind, target](OvrinGUIEditor& editor) { ask_for_name(editor, kind, target); }));
    add_presets(menu, editor, target);
    menu.add_separator();
    menu.add(toSentenceCaseForMenu("Rescan Presets"),
             editor.later([](OvrinGUIEditor& editor) { editor.synth.storage.refresh_lists(); }));
    return menu;
}
