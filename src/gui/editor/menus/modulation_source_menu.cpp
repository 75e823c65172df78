// What a modulation source moves, and what can be done with it.
#include "common/base/text.h"
#include "common/storage/clipboard.h"
#include "engine/synthesizer.h"
#include "gui/controls/modulation_sources.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"

#include <vector>

namespace
{
// Those of the whole instrument and of the scene on show.
std::vector<int> targets_of(const OvrinGUIEditor& editor, int source)
{
    // A parameter's scene is 0 for the whole instrument and otherwise one more than the view's
    // number: with scene 0 on show, those with 0 and 1 are taken. The ids keep the order of
    // param_ptr, and add_routings relies on the front one being the first.
    std::vector<int> ids;
    for (const Parameter* parameter : editor.synth.storage.get_patch().param_ptr)
        if ((parameter->scene == 0 || parameter->scene == editor.view.scene() + 1) &&
            editor.synth.modulation.is_modulated(parameter->id, source))
            ids.push_back(parameter->id);
    return ids;
}

// ---- The names of macros

bool is_called_after(const OvrinGUIEditor& editor, int source, const Parameter& parameter)
{
    // The label is compared by way of a 16-byte buffer, so a long one is matched in the form that
    // copy_text leaves there.
    char name[16];
    copy_text(name, parameter.get_label());
    return editor.view.macro_name(source) == name;
}

// ---- Routings

// A macro that bears the name of the first parameter that it moves gets that of the next one.
void pass_on_name(OvrinGUIEditor& editor, int source, int id)
{
    // A name that the user typed differs from the label, and so it stays.
    if (!is_macro(source) || !is_called_after(editor, source, editor.parameterAt(id))) return;
    std::string name;
    // The search begins after id, so it doesn't matter that the routing of id itself still exists.
    // Without a further target the macro loses its name, and a label of one character isn't taken
    // as a name either.
    for (int next = id + 1; next < n_total_params && name.empty(); ++next)
        if (editor.synth.modulation.is_modulated(next, source)) name = editor.parameterAt(next).get_label();
    editor.view.name_macro(source, name.size() > 1 ? name : "");
}

void clear(OvrinGUIEditor& editor, int source, const std::vector<int>& parameters)
{
    // The display and the project are brought up to date once, after the last of them.
    for (int id : parameters) editor.synth.modulation.clear_modulation(id, source, true);
    editor.refreshModulationDisplay();
    editor.projectChanged();
}

void clear_all(OvrinGUIEditor& editor, int source)
{
    // Takes the parameters of the whole patch, not just those listed in the menu, so the scene
    // that isn't on show is covered too.
    std::vector<int> all;
    for (const Parameter* parameter : editor.synth.storage.get_patch().param_ptr)
        all.push_back(parameter->id);
    if (is_macro(source)) editor.view.name_macro(source, "");
    clear(editor, source, all);
}

void add_routings(Menu& menu, OvrinGUIEditor& editor, int source)
{
    const auto targets = targets_of(editor, source);
    if (targets.empty()) return;
    // This refers to locals, so it is for use only while the menu is being built. The actions
    // capture values instead.
    const auto name = [&](int id) {
        return editor.view.modulator_name(source, true) + " -> " +
               editor.view.parameter_name(editor.parameterAt(id));
    };
    menu.add_separator();
    for (int id : targets) add_depth_entry(menu, editor, {id, source, name(id)}, Beside::source);
    menu.add_separator();
    for (int id : targets)
        menu.add("Clear " + name(id),
                 editor.inThisPatch([source, subject = editor.subjectAt(id),
                                     is_first = id == targets.front()](OvrinGUIEditor& editor) {
                     // The empty function makes lookAt a mere test: if the parameter has become
                     // another one since the menu opened, nothing is cleared and the macro keeps
                     // its name.
                     if (!editor.lookAt(subject, [](const Parameter&) {})) return;
                     if (is_first) pass_on_name(editor, source, subject.id);
                     clear(editor, source, {subject.id});
                 }));
    menu.add("Clear all " + editor.view.modulator_name(source, false) + " routings",
             editor.inThisPatch([source](OvrinGUIEditor& editor) { clear_all(editor, source); }));
}

// ---- What each kind of source has

void add_macro_entries(Menu& menu, OvrinGUIEditor& editor, int source)
{
    const int id = id_of_macro(source);
    menu.add_separator();
    // A macro's own value belongs to no routing, hence the -1 for the parameter.
    menu.add(
        "Edit value: " + editor.synth.parameters.get_parameter_display(id),
        editor.later([source](OvrinGUIEditor& editor) { open_typein(editor, -1, source, Beside::source); }));
    menu.add_separator();
    add_midi_learn_entries(menu, editor, id);
    menu.add_separator();
    // The action sets the opposite of the state read here, in keeping with the tick.
    const bool is_bipolar = editor.view.scene_storage().modsources[source]->is_bipolar();
    menu.add("Bipolar mode", editor.inThisPatch([source, is_bipolar](OvrinGUIEditor& editor) {
            editor.view.scene_storage().modsources[source]->set_bipolar(!is_bipolar);
            editor.synth.editor.values_replaced = true; // its range is another
            editor.refreshModulationDisplay();
            editor.projectChanged();
        }))
        .ticked = is_bipolar;
    menu.add("Rename macro...", editor.inThisPatch([source](OvrinGUIEditor& editor) {
        const std::string name = editor.view.macro_name(source);
        // A macro called "-" counts as unnamed, so the question starts empty. The typed text is
        // limited to one character less than the label's array, which leaves room for the closing
        // zero.
        editor.overlays().promptForText(
            name == "-" ? "" : name, "Enter a new name for the macro:", "Rename Macro", {-1, -1},
            editor.inThisPatch([source](OvrinGUIEditor& editor, const std::string& typed) {
                editor.view.name_macro(source, typed);
                editor.projectChanged();
            }),
            sizeof OvrinPatch::custom_controller_label[0] - 1);
    }));
}

void add_lfo_entries(Menu& menu, OvrinGUIEditor& editor, int source)
{
    const int lfo = source - ms_lfo1, scene = editor.view.scene();
    menu.add_separator();
    // The time edit mode is the view's and not part of the clipboard's copy, so it travels beside
    // it in copiedTimeEditMode. Paste restores it before the editor is refreshed.
    menu.add("Copy", editor.inThisPatch([scene, lfo](OvrinGUIEditor& editor) {
        editor.synth.storage.clipboard->copy(Clipboard::lfo, scene, lfo);
        editor.copiedTimeEditMode = editor.view.time_edit_mode(scene, lfo);
    }));
    // Paste is offered only if the clipboard holds an LFO as the menu opens.
    if (editor.synth.storage.clipboard->type() != Clipboard::lfo) return;
    menu.add("Paste", editor.inThisPatch([scene, lfo](OvrinGUIEditor& editor) {
        editor.synth.storage.clipboard->paste(Clipboard::lfo, scene, lfo);
        editor.view.time_edit_mode(scene, lfo) = editor.copiedTimeEditMode;
        show_new_settings(editor);
    }));
}
}

Menu modulation_source_menu(OvrinGUIEditor& editor, int source)
{
    // Held while the menu is built from the patch's parameters and routings. The actions run on a
    // choice, after it has been released.
    const std::lock_guard lock(editor.synth.storage.patch_mutex);
    const std::string page = editor.helpUrl(modulation_source_help(source));
    // 0 means that the source has no alternate.
    const int alternate = alternate_source(source);
    Menu menu;
    if (alternate) {
        const bool uses_alternate = editor.view.uses_alternate(source);
        const auto name = [&](bool of_alternate) {
            return std::string(modulation_source_info(of_alternate ? alternate : source).long_name);
        };
        menu.add_title(name(uses_alternate), page);
        // The entry is disabled while modulation is being edited from this same button, since
        // switching would change the source in the middle of the edit.
        menu.add("Switch to " + name(!uses_alternate),
                 editor.later([source, uses_alternate](OvrinGUIEditor& editor) {
                     editor.useAlternate(source, !uses_alternate);
                 }))
            .enabled = !(editor.isEditingModulation() && editor.view.source_button() == source);
    }
    else
        menu.add_title(editor.view.modulator_name(source, false), page);

    add_routings(menu, editor, source);
    // Listed whichever of the two is in use, so the alternate's routings can be edited or cleared
    // without switching to it first.
    if (alternate) add_routings(menu, editor, alternate);
    if (is_macro(source)) add_macro_entries(menu, editor, source);
    if (is_lfo(source)) add_lfo_entries(menu, editor, source);
    return menu;
}
