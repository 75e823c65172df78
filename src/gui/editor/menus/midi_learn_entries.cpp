// Which MIDI controller moves a parameter or a macro.
#include "common/patch/patch.h"
#include "engine/midi_state.h"
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/midi_controller_names.h"

#include <algorithm>

namespace
{
// Ids from first_macro_id on belong to macros, and subtracting it gives the macro's index. Lower
// ids are indices into param_ptr.
bool is_macro_id(int id)
{
    return id >= Instrument::first_macro_id;
}

// A negative result means that no controller is assigned.
int controller_of(const OvrinStorage& storage, int id)
{
    return is_macro_id(id) ? int(storage.controllers[id - Instrument::first_macro_id])
                           : int(storage.get_patch().param_ptr[std::size_t(id)]->midictrl);
}

// A controller of -1 takes the assignment away. Macros keep theirs in the storage and parameters
// in the patch, hence the two ways of writing it.
void assign(OvrinGUIEditor& editor, int id, int controller)
{
    OvrinStorage& storage = editor.synth.storage;
    if (is_macro_id(id))
        storage.controllers[id - Instrument::first_macro_id] = controller;
    else
        storage.get_patch().set_controller(id, controller);
    editor.projectChanged();
}

// One at a time waits for a controller, or none.
void learn(OvrinGUIEditor& editor, int id)
{
    // Both fields are written each time, with -1 in the one not meant, so learning for a parameter
    // ends the wait of a macro and the other way round. An id of -1 sets both to -1, which is how
    // the menu aborts.
    EditorSync& waiting = editor.synth.editor;
    waiting.learn_macro = is_macro_id(id) ? id - Instrument::first_macro_id : -1;
    waiting.learn_param = is_macro_id(id) ? -1 : id;
}

bool is_learning(const OvrinGUIEditor& editor, int id)
{
    const EditorSync& waiting = editor.synth.editor;
    return is_macro_id(id) ? waiting.learn_macro == id - Instrument::first_macro_id
                           : waiting.learn_param == id;
}

// Controllers with a meaning of their own can't be chosen.
bool is_reserved(int controller, bool mpe)
{
    using namespace midi_controller;
    // These are reserved with or without MPE, pan and timbre only while it is on.
    constexpr int reserved[] = {bank_msb, data_msb, bank_lsb, data_lsb,      sustain,      nrpn_lsb,
                                nrpn_msb, rpn_lsb,  rpn_msb,  all_sound_off, all_notes_off};
    return std::ranges::count(reserved, controller) || (mpe && (controller == pan || controller == timbre));
}

void add_controllers(Menu& menu, OvrinGUIEditor& editor, int id)
{
    constexpr int in_submenu = 20;
    const int now = controller_of(editor.synth.storage, id);
    Menu* submenu = nullptr;
    for (int controller = 0; controller < midi_controllers; ++controller) {
        if (controller % in_submenu == 0) {
            // The 128 controllers make seven submenus of up to 20. The last begins at 120, where
            // min(140, 128) - 1 gives "CC 120 ... 127".
            const int last = std::min(controller + in_submenu, midi_controllers) - 1;
            submenu = &menu.add_submenu("CC " + std::to_string(controller) + " ... " + std::to_string(last));
        }
        const bool reserved = is_reserved(controller, editor.synth.storage.mpe_enabled);
        Menu& entry = submenu->add(
            "CC " + std::to_string(controller) + " (" + midi_controller_name(controller) + ")" +
                (reserved ? " - RESERVED" : ""),
            editor.later([id, controller](OvrinGUIEditor& editor) { assign(editor, id, controller); }));
        entry.enabled = !reserved;
        // A reserved controller still gets its tick if it is the one assigned. The submenu is
        // ticked as well, so that the choice can be found without opening each of them.
        entry.ticked = controller == now;
        if (entry.ticked) submenu->ticked = true;
    }
}
}

void add_midi_learn_entries(Menu& menu, OvrinGUIEditor& editor, int id)
{
    const std::string kind = is_macro_id(id) ? "macro" : "parameter";
    add_controllers(menu.add_submenu("Assign " + kind + " to..."), editor, id);
    if (is_learning(editor, id))
        menu.add("Abort " + kind + " MIDI learn",
                 editor.later([](OvrinGUIEditor& editor) { learn(editor, -1); }));
    else
        menu.add("MIDI learn " + kind + "...",
                 editor.later([id](OvrinGUIEditor& editor) { learn(editor, id); }));

    const int learned = controller_of(editor.synth.storage, id);
    // Without an assignment there is nothing to clear.
    if (learned < 0) return;
    std::string name = midi_controller_label(learned);
    // Only plain controllers have names: 64 reads "CC 64 Sustain Pedal", while an NRPN or RPN
    // shows its label alone.
    if (learned < midi_controllers) name += " " + midi_controller_name(learned);
    menu.add("Clear learned MIDI (" + name + ")",
             editor.later([id](OvrinGUIEditor& editor) { assign(editor, id, -1); }));
}
