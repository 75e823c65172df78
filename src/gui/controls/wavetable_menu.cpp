/*
 * Builds the menu of an oscillator's wavetable: the folders of wavetables first, then the commands
 * for the present one and a link to help where there is one. The actions run long after this code
 * has returned, so they hold references to the editor, the storage and the oscillator, and a safe
 * pointer to the display that tells whether it still exists.
 */
#include "gui/controls/wavetable_menu.h"

#include "common/base/text.h"
#include "common/storage/file_list.h"
#include "common/storage/storage.h"
#include "gui/controls/editor_services.h"
#include "platform/files.h"

namespace
{
constexpr int rows_per_column = 32;

// The submenus of the folders.
class Folders
{
public:
    Folders(EditorServices& editor, OvrinStorage& storage, OscillatorStorage& osc, juce::Component& display)
        : editor(editor), osc(osc), display(&display), list(storage.wt_list()),
          played(storage.find_wavetable(*list, osc))
    {
    }

    void add_to(Menu& menu) const
    {
        bool separates = false;
        int position = 0;
        for (const int index : list->category_ordering) {
            const PatchCategory& category = list->category[index];
            // The position counts the skipped categories too. If the first one of a group is
            // skipped, the wish for a separator is kept until a folder of that group is really
            // added.
            separates |= position == list->first_thirdparty_category || position == list->first_user_category;
            ++position;
            if (!category.is_root || category.number_of_patches_in_category_and_children == 0) continue;
            // Reads the wish and clears it at once, so a group gets one separator.
            if (std::exchange(separates, false)) menu.add_separator();
            add_folder(menu, index);
        }
    }

private:
    // True when the oscillator's wavetable lies in it.
    bool add_folder(Menu& parent, int index) const
    {
        const PatchCategory& category = list->category[index];
        Menu& menu = parent.add_submenu(last_level(category.name));
        menu.rows_per_column = rows_per_column;
        // Walks the whole list for each folder, which puts the entries in the order of the list.
        for (const int i : list->ordering) {
            const PatchListEntry& entry = list->entries[i];
            if (entry.category != index) continue;
            // The Folders object is gone by the time an entry is chosen. The action therefore has
            // its own copies of the path and the safe pointer, and refers to the editor and the
            // oscillator directly.
            menu.add(entry.name,
                     [&editor = editor, &osc = osc, shown = display,
                      file = platform::path_to_utf8(entry.path)] {
                         if (shown) editor.requestWavetable(osc, file);
                     })
                .ticked = i == played;
            menu.ticked |= i == played;
        }
        // The call stands on the right of |=, which evaluates it in any case. With a
        // short-circuiting || the folders after the ticked one would not be added. The result
        // ticks all parents up to the top.
        for (const PatchCategory& child : category.children)
            if (child.number_of_patches_in_category_and_children > 0)
                menu.ticked |= add_folder(menu, child.internal_id);
        return menu.ticked;
    }

    EditorServices& editor;
    OscillatorStorage& osc;
    const juce::Component::SafePointer<juce::Component> display; // in the editor
    // Must be declared before played, which is looked up in it. Sharing the ownership keeps the
    // list alive while the menu is built.
    std::shared_ptr<const FileList> list;
    const int played;
};

std::string export_name(const OvrinStorage& storage, int scene, int index)
{
    // Scene and index count from 0: for a patch named Bass, index 1 in scene 0 gives
    // Bass_osc2_sceneA.
    return storage.get_patch().name + "_osc" + std::to_string(index + 1) + "_scene" +
           (scene == 0 ? "A" : "B");
}
}

Menu wavetable_menu(EditorServices& editor, OvrinStorage& storage, int scene, int index,
                    juce::Component& display)
{
    OscillatorStorage& osc = storage.get_patch().scene[scene].osc[index];
    Menu menu;
    Folders(editor, storage, osc, display).add_to(menu);
    const juce::Component::SafePointer<juce::Component> shown(&display);
    const auto add = [&](const char* text, std::function<void()> action) {
        // Asked when the entry is chosen, not when the menu is built: once the display is gone,
        // the action does nothing.
        menu.add(toSentenceCaseForMenu(text), [shown, action = std::move(action)] {
            if (shown) action();
        });
    };

    menu.add_separator();
    add("Change Wavetable Display Name...", [&editor, &storage, &osc, shown] {
        editor.promptForText(osc.wavetable_display_name,
                             "Enter a custom wavetable display name:", "Wavetable Display Name",
                             [&editor, &storage, &osc, shown](const std::string& text) {
                                 {
                                     // The check and the copy share one lock, so the patch can't
                                     // be exchanged between them by anyone who takes it. The block
                                     // ends before the calls below, which run without the lock. If
                                     // another patch is present by now, the text is dropped.
                                     const std::lock_guard looking(storage.patch_mutex);
                                     if (!editor.showsPresentPatch()) return;
                                     copy_text(osc.wavetable_display_name, text);
                                 }
                                 // The prompt may outlast the display. The name is stored all the
                                 // same, and just the repaint is left out.
                                 if (shown) shown->repaint();
                                 editor.projectChanged();
                             });
    });
    add("Refresh Wavetable List", [&storage] { storage.refresh_lists(); });

    menu.add_separator();
    add("Load Wavetable from File...", [&editor, &osc] { editor.openWavetableFile(osc); });
    // The name is put together when the entry is chosen, so it has the patch's name of that
    // moment.
    add("Save Wavetable to File...", [&storage, &osc, scene, index] {
        storage.export_wavetable_wav(export_name(storage, scene, index), osc.wt);
    });
    add("Open Exported Wavetables Folder...", [&editor, &storage] {
        const std::string folder = combine_path(storage.user_data_path, "Exported Wavetables");
        std::error_code ignored; // then there is nothing to open
        std::filesystem::create_directories(platform::path_from_utf8(folder), ignored);
        editor.openUrl(folder);
    });

    // The separator belongs to the help entry and is left out with it when there is no address.
    if (const std::string help = editor.helpUrl("wavetables"); !help.empty()) {
        menu.add_separator();
        menu.add_title("Wavetables", help);
    }
    return menu;
}
