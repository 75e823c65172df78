/*
 * Builds the menu that lists the skins by category and acts on the one in use. Each build rescans
 * the catalogue, and each skin's entry carries a copy of its catalogue entry to choose, which sets
 * the skin up and then stores it as the preference for new windows. For developers the list also
 * tells where each skin lies, and entries for the reload key and the layout grid are added.
 * Preferences are read while the menu is built, so ticks and numbers show the state at that
 * moment.
 */
#include "common/base/text.h"
#include "common/base/version.h"
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"
#include "gui/editor/menus/reports.h"
#include "platform/dialogs.h"

#include <map>

namespace
{
bool is_in_use(const OvrinGUIEditor& editor, const SkinCatalog::Entry& entry)
{
    // The name alone isn't enough, as skins under different roots may share one.
    return editor.skin()->root == entry.root && editor.skin()->name == entry.name;
}

// One that can't be read isn't kept for new windows.
void choose(OvrinGUIEditor& editor, const SkinCatalog::Entry& entry)
{
    // Whether the skin was taken is seen by asking what is in use afterwards. Name and root type
    // are then stored together, since both are needed to find the skin again.
    editor.setupSkinFromEntry(entry);
    if (!is_in_use(editor, entry)) return;
    UserDefaults::set(editor.synth.storage, preferences::skin, entry.name);
    UserDefaults::set(editor.synth.storage, preferences::skin_root_type, entry.rootType);
}

std::string place_of(const SkinCatalog::Entry& entry)
{
    const char* root = entry.rootType == SkinCatalog::FACTORY ? "factory"
                       : entry.rootType == SkinCatalog::USER  ? "user"
                                                              : "other";
    return combine_path(root, entry.name);
}

void add_skins(Menu& menu, OvrinGUIEditor& editor, bool with_places)
{
    // Done before the list is read, so that a skin put into a folder since the last time shows up.
    SkinCatalog::get().rescanForSkins(editor.synth.storage);
    std::map<std::string, std::vector<SkinCatalog::Entry>> categories; // those without one come first
    for (const auto& entry : SkinCatalog::get().availableSkins()) categories[entry.category].push_back(entry);
    for (const auto& [category, skins] : categories) {
        // Skins without a category go straight into the menu, the others into a submenu of their
        // category.
        Menu& list = category.empty() ? menu : menu.add_submenu(category);
        for (const auto& entry : skins) {
            std::string text = entry.displayName;
            if (with_places) text += " (" + place_of(entry) + ")";
            // The action holds its own copy of the entry, because the sorted lists are gone when
            // it is chosen.
            list.add(text, editor.later([entry](OvrinGUIEditor& editor) { choose(editor, entry); })).ticked =
                is_in_use(editor, entry);
        }
    }
}

void add_developer_entries(Menu& menu, OvrinGUIEditor& editor)
{
    // Only 1 is ticked. Choosing writes whether the old value was 0, so 0 turns into 1 and any
    // other value into 0.
    const int key = UserDefaults::get(editor.synth.storage, preferences::reloads_skin_by_key);
    menu.add("Use F5 to reload current skin", editor.later([key](OvrinGUIEditor& editor) {
            UserDefaults::set(editor.synth.storage, preferences::reloads_skin_by_key, key == 0);
        }))
        .ticked = key == 1;

    const int grid = UserDefaults::get(editor.synth.storage, preferences::layout_grid);
    menu.add("Show layout grid (" + std::to_string(grid) + " px)",
             editor.later([grid](OvrinGUIEditor& editor) { editor.showAboutBox(grid); }));
    menu.add("Change layout grid resolution...", editor.later([grid](OvrinGUIEditor& editor) {
        ask_for_number(editor, grid, "Enter new resolution:", "Layout Grid Resolution",
                       [&editor](int pixels) {
                           UserDefaults::set(editor.synth.storage, preferences::layout_grid, pixels);
                       });
    }));
    // Added here and not in skins_menu, so that the menu without developer entries doesn't get two
    // separators in a row.
    menu.add_separator();
}
}

Menu skins_menu(OvrinGUIEditor& editor, bool for_developers)
{
    Menu menu;
    add_skins(menu, editor, for_developers);
    menu.add_separator();
    if (for_developers) add_developer_entries(menu, editor);
    menu.add("Reload current skin", editor.later([](OvrinGUIEditor& editor) { editor.reloadSkin(); }));
    menu.add("Rescan skins", editor.later([](OvrinGUIEditor& editor) { editor.rescanFolders(); }));
    menu.add_separator();
    // The name is appended to the root as it is, so the root has to end with a separator.
    menu.add("Open current skin folder...", editor.later([](OvrinGUIEditor& editor) {
        editor.openUrl(editor.skin()->root + editor.skin()->name);
    }));
    menu.add_separator();
    // The page is made when the entry is chosen, so it describes the skin in use then.
    menu.add("Show skin inspector...", editor.later([](OvrinGUIEditor& editor) {
        editor.openUrl(PlatformDialogs::keepHtmlPage(skinInspectorHtml(*editor.skin(), *editor.bitmaps())));
    }));
    if (const std::string site = program_website; !site.empty())
        menu.add("Skin development guide...", editor.later([site](OvrinGUIEditor& editor) {
            editor.openUrl(site + "/skin-manual.html");
        }));
    return menu;
}
