/*
 * Builds the effect settings menu of one scene: a title with its help address, then the hard clip
 * entries for that scene's mode.
 */
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"

Menu effect_settings_menu(OvrinGUIEditor& editor, int scene)
{
    Menu menu;
    menu.add_title("Effect Settings", editor.helpUrl("fx-selector"));
    menu.add_separator();
    add_hard_clip_entries(menu, editor, std::string("Scene ") + char('A' + scene),
                          editor.synth.storage.get_patch().hardclip_mode_scene[scene]);
    return menu;
}
