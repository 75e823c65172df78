// Copies of oscillators and scenes.
#include "common/storage/clipboard.h"
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"

namespace
{
// Scene and index are captured by value, so the entry copies what the menu was opened for, even if
// the view has moved on.
std::function<void()> copying(OvrinGUIEditor& editor, Clipboard::Kind kind, int scene, int index)
{
    return editor.inThisPatch([=](OvrinGUIEditor& editor) {
        editor.synth.finish_type_changes(); // the menu shows the type that was chosen already
        editor.synth.storage.clipboard->copy(kind, scene, index);
    });
}
}

Menu oscillator_menu(OvrinGUIEditor& editor, int oscillator)
{
    const int scene = editor.view.scene();
    Menu menu;
    menu.add_title("Osc " + std::to_string(oscillator + 1), editor.helpUrl("osc-select"));
    menu.add_separator();
    menu.add("Copy", copying(editor, Clipboard::oscillator, scene, oscillator));
    menu.add("Copy with modulation",
             copying(editor, Clipboard::oscillator_with_modulation, scene, oscillator));
    // Paste is offered only if the clipboard holds an oscillator at the moment the menu is built.
    if (editor.synth.storage.clipboard->type() == Clipboard::oscillator)
        menu.add("Paste", editor.inThisPatch([scene, oscillator](OvrinGUIEditor& editor) {
            // Has to come before the paste; afterwards it would also clear any modulation that
            // came with the copy.
            editor.synth.modulation.clear_osc_modulation(scene, oscillator);
            editor.synth.storage.clipboard->paste(Clipboard::oscillator, scene, oscillator);
            show_new_settings(editor);
        }));
    return menu;
}

Menu scene_menu(OvrinGUIEditor& editor, int scene)
{
    Menu menu;
    // Scenes count from 0, so scene 1 is titled Scene B.
    menu.add_title(std::string("Scene ") + char('A' + scene), editor.helpUrl("scene-select"));
    menu.add_separator();
    // A whole scene has no index within it, hence the 0.
    menu.add("Copy", copying(editor, Clipboard::whole_scene, scene, 0));
    if (editor.synth.storage.clipboard->type() == Clipboard::whole_scene)
        menu.add("Paste", editor.inThisPatch([scene](OvrinGUIEditor& editor) {
            editor.synth.storage.clipboard->paste(Clipboard::whole_scene, scene, 0);
            show_new_settings(editor);
        }));
    return menu;
}
