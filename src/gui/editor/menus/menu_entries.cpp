/*
 * Supplies entries that several menus share, with the questions and refreshes behind them. The add
 * functions read the present setting while the menu is being built, for the tick or the text, and
 * leave the change to an action that runs on a choice. An action that alters a setting then marks
 * the project as changed or asks for a rebuild, and show_new_settings does both for settings
 * replaced as a whole.
 */
#include "gui/editor/menus/menu_entries.h"

#include "common/base/numbers.h"
#include "engine/synthesizer.h"
#include "gui/editor/dialogs/dialogs.h"

Menu& add_preference(Menu& menu, OvrinGUIEditor& editor, const std::string& text,
                     const Preference<int>& preference)
{
    // The action writes the opposite of the state read here, not of the one at the time of the
    // click, so it does what the tick promised.
    const bool is_on = UserDefaults::get(editor.synth.storage, preference);
    Menu& entry = menu.add(text, editor.later([preference, is_on](OvrinGUIEditor& editor) {
        UserDefaults::set(editor.synth.storage, preference, !is_on);
        editor.requestRebuild(); // controls and their texts follow most of them
    }));
    entry.ticked = is_on;
    return entry;
}

void ask_for_number(OvrinGUIEditor& editor, int initial, const std::string& prompt, const std::string& title,
                    std::function<void(int)> take)
{
    // The callback outlives this call, so it owns its title and take. Text that isn't a number
    // leads to a message, and take isn't called.
    editor.promptForText(std::to_string(initial), prompt, title,
                         [&editor, title, take = std::move(take)](const std::string& text) {
                             if (const auto number = read_int(text))
                                 take(*number);
                             else
                                 editor.overlays().tell("Please enter a number.", title);
                         });
}

void add_depth_entry(Menu& menu, OvrinGUIEditor& editor, const Routing& routing, Beside place)
{
    const auto& [id, source, name] = routing;
    const ModulationMatrix& matrix = editor.synth.modulation;
    const std::string depth = editor.parameterAt(id).get_modulation_display_text(
        matrix.get_modulation_depth(id, source), matrix.is_bipolar_modsource(source),
        Parameter::ModulationText::slider);
    menu.add("Edit " + name + ": " + depth, editor.later([id, source, place](OvrinGUIEditor& editor) {
        open_typein(editor, id, source, place);
    }));
}

// Does nothing if the editor has no control or button for it. A parameter of -1, which macros pass
// for their own value, goes with Beside::source, where the button is found by the source alone.
void open_typein(OvrinGUIEditor& editor, int parameter, int source, Beside place)
{
    auto* control = place == Beside::parameter ? editor.controlOf(parameter) : editor.buttonOf(source);
    if (control) openValueTypein(editor, *control, parameter, source);
}

// mode is captured by reference, so it must live as long as the menu's actions do. A value outside
// 1 to 3 leaves the entries without a tick.
void add_hard_clip_entries(Menu& menu, OvrinGUIEditor& editor, const std::string& subject,
                           SharedWord<int>& mode)
{
    constexpr std::pair<int, const char*> choices[] = {
        {3, " hard clip disabled"}, {2, " hard clip at 0 dBFS"}, {1, " hard clip at +18 dBFS"}};
    for (const auto& [choice, text] : choices)
        menu.add(subject + text, editor.inThisPatch([&mode, choice = choice](OvrinGUIEditor& editor) {
                mode = choice;
                editor.projectChanged();
            }))
            .ticked = mode == choice;
}

void add_mono_pedal_entries(Menu& menu, OvrinGUIEditor& editor, bool for_new_instances)
{
    const OvrinStorage& storage = editor.synth.storage;
    // The tick follows either the preference or this instance, but a choice sets this instance in
    // both cases.
    const int now = for_new_instances ? UserDefaults::get(storage, preferences::mono_pedal_mode)
                                      : int(storage.mono_pedal_mode);
    constexpr const char* texts[] = {"Sustain pedal holds all notes (no note off retrigger)",
                                     "Sustain pedal allows note off retrigger"};
    for (int mode = 0; mode < 2; ++mode)
        menu.add(texts[mode], editor.later([mode, for_new_instances](OvrinGUIEditor& editor) {
                OvrinStorage& storage = editor.synth.storage;
                storage.mono_pedal_mode = mode;
                if (for_new_instances) UserDefaults::set(storage, preferences::mono_pedal_mode, mode);
                editor.projectChanged();
            }))
            .ticked = mode == now;
}

void show_new_settings(OvrinGUIEditor& editor)
{
    editor.synth.editor.values_replaced = true;
    if (editor.isMsegEditorOpen()) editor.showMsegEditor(); // it may have another envelope
    editor.projectChanged();
    editor.requestRebuild();
}
