// The menu of the whole instrument.
#include "common/base/version.h"
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"
#include "platform/console.h"
#include "platform/files.h"

#include <filesystem>
#include <iostream>

namespace
{
// ---- Folders

void open_user_folder(OvrinGUIEditor& editor)
{
    // The folder may not exist yet, so it is made first. For one that exists create_directories
    // does nothing and reports no error, so it is simply opened. The error code takes the place of
    // an exception, and after a failure the user is told and nothing is opened.
    const std::string& folder = editor.synth.storage.user_data_path;
    std::error_code error;
    std::filesystem::create_directories(platform::path_from_utf8(folder), error);
    if (error)
        editor.overlays().tell("Unable to create the folder " + folder + ": " + error.message(), "Error");
    else
        editor.openUrl(folder);
}

void choose_user_folder(OvrinGUIEditor& editor)
{
    // Nothing changes until a folder has been picked: set_user_folder is called from the callback
    // only.
    editor.chooseFile(editor.synth.storage.user_data_path, "", "",
                      editor.later([](OvrinGUIEditor& editor, const std::string& folder) {
                          editor.synth.storage.set_user_folder(folder);
                      }),
                      true);
}

void rescan_all(OvrinGUIEditor& editor)
{
    // Cleared before the rescan, so that mappings found earlier don't stay in the list.
    editor.synth.storage.user_midi_mappings.clear(); // their menu reads them
    editor.rescanFolders();
}

void add_folders(Menu& menu, OvrinGUIEditor& editor)
{
    menu.add("Open factory data folder...",
             editor.later([](OvrinGUIEditor& editor) { editor.openUrl(editor.synth.storage.data_path); }));
    menu.add("Open user data folder...", editor.later(open_user_folder));
    menu.add("Set custom user data folder...", editor.later(choose_user_folder));
    menu.add_separator();
    menu.add("Rescan all data folders", editor.later(rescan_all));
}

// ---- Pages of the web, for builds that name their places

void add_page(Menu& menu, OvrinGUIEditor& editor, const std::string& text, const std::string& site,
              const std::string& page = "")
{
    // A build that leaves the site empty gets no entry, whatever the page is. The address is
    // joined now and copied into the action, so it doesn't depend on the arguments later.
    if (!site.empty())
        menu.add(text, editor.later([url = site + page](OvrinGUIEditor& editor) { editor.openUrl(url); }));
}

void add_pages(Menu& menu, OvrinGUIEditor& editor)
{
    // Three of these entries hang on program_website and vanish together when it is empty; the
    // other two have a site of their own.
    add_page(menu, editor, "Reach the developers...", program_website, "/feedback");
    add_page(menu, editor, "Read the code...", program_source_code);
    add_page(menu, editor, "Download additional content...", program_wiki, "/Additional-Content");
    add_page(menu, editor, "Ovrin website...", program_website);
    add_page(menu, editor, "Ovrin manual...", program_website, "/manual/");
}

// ---- For developers

bool is_console_open = false; // of the process

bool toggleDebugConsole()
{
    // The flag turns first and then decides: the first call opens the console, the second closes
    // it. As it belongs to the process, a choice made in one window also changes what the menu of
    // another shows and does. The action uses no editor, so it goes into the menu without
    // editor.later.
    is_console_open = !is_console_open;
    if (!is_console_open) {
        platform::close_console();
        return false;
    }
    // The console has to be open before the greeting is written to std::cout, or the text wouldn't
    // appear in it.
    platform::open_console();
    std::cout
        << "OVRIN DEBUG CONSOLE\n\n"
           "This is where we show stdout from Ovrin, for debugging purposes. If you close this window, Ovrin "
           "will crash!\n"
           "Version: "
        << program_version << ", built on " << program_build_date << "\n\n"
        << std::endl;
    return true;
}
}

Menu settings_menu(OvrinGUIEditor& editor, bool for_developers)
{
    Menu menu;
    // Only the entries of the finished menu are moved over; the submenu keeps the text given here.
    // That is why the tuning menu is asked for without its title.
    const auto add_menu = [&](const char* text, Menu inner) {
        menu.add_submenu(text).entries = std::move(inner.entries);
    };
    add_menu("MPE options", mpe_menu(editor, false));
    add_menu("Tuning", tuning_menu(editor, false));
    add_menu("Zoom", zoom_menu(editor, false));
    add_menu("Skins", skins_menu(editor, for_developers));
    add_menu("User settings", user_settings_menu(editor));
    add_folders(menu.add_submenu("Data folders"), editor);
    add_menu("MIDI settings", midi_settings_menu(editor));
    if (for_developers)
        menu.add_submenu("Developer options").add("Show debug console...", toggleDebugConsole).ticked =
            is_console_open;
    menu.add_separator();
    // Remembered to see whether add_pages added anything. With all sites empty the count stays the
    // same, and the second separator, which would follow directly on the first, is left out.
    const auto menus = menu.entries.size();
    add_pages(menu, editor);
    if (menu.entries.size() > menus) menu.add_separator();
    menu.add("About Ovrin", editor.later([](OvrinGUIEditor& editor) { editor.showAboutBox(); }));
    return menu;
}
