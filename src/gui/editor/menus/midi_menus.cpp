// How MIDI is played, and which controllers move what.
#include "common/base/numbers.h"
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"
#include "gui/editor/menus/reports.h"
#include "platform/dialogs.h"

#include <utility>

namespace
{
// Kept as a preference, too. The modes are those of ControllerModulationSource.
void add_smoothing(Menu& menu, OvrinGUIEditor& editor, const Preference<int>& preference,
                   std::function<void(OvrinSynthesizer&, int mode)> apply)
{
    // The tick shows what is stored for the user, which needn't be the mode that the synthesizer
    // has at the moment.
    const int now = UserDefaults::get(editor.synth.storage, preference);
    using Source = ControllerModulationSource;
    constexpr std::pair<int, const char*> modes[] = {{Source::legacy, "Legacy"},
                                                     {Source::slow_exponential, "Slow Exponential"},
                                                     {Source::fast_exponential, "Fast Exponential"},
                                                     {Source::fast_linear, "Fast Linear"},
                                                     {Source::direct, "No Smoothing"}};
    for (const auto& [mode, text] : modes)
        menu.add(text, editor.later([preference, apply, mode = mode](OvrinGUIEditor& editor) {
                // The preference keeps the mode for later, and apply puts it into the running
                // synthesizer. Each caller says where it belongs.
                UserDefaults::set(editor.synth.storage, preference, mode);
                apply(editor.synth, mode);
            }))
            .ticked = now == mode;
}

// An accepted range goes to this instance in both cases, and with for_new_instances to the
// preference as well.
void ask_for_bend_range(OvrinGUIEditor& editor, bool for_new_instances)
{
    OvrinStorage& storage = editor.synth.storage;
    ask_for_number(editor, int(storage.mpe_pitch_bend_range),
                   for_new_instances ? "Enter default MPE pitch bend range:"
                                     : "Enter new MPE pitch bend range:",
                   for_new_instances ? "Default MPE Pitch Bend Range" : "MPE Pitch Bend Range",
                   [&editor, &storage, for_new_instances](int semitones) {
                       // The storage decides whether the range will do. After a refusal the early
                       // return leaves the preference unwritten and the project unmarked.
                       if (!storage.set_mpe_pitch_bend_range(semitones))
                           return editor.overlays().tell("Please enter a range of 1 semitone or more.",
                                                         "MPE Pitch Bend Range");
                       if (for_new_instances)
                           UserDefaults::set(storage, preferences::mpe_bend_range, semitones);
                       editor.projectChanged();
                   });
}

// The name is known only once the question is answered, so the saving is done in its callback. The
// project isn't marked, as only a mapping is stored.
void save_mapping(OvrinGUIEditor& editor)
{
    editor.promptForText("", "MIDI Mapping Name", "Save MIDI Mapping", [&editor](const std::string& name) {
        editor.synth.storage.save_midi_mapping(name);
    });
}

// This goes to the patch, where parameters hold their controllers; those of macros are in the
// storage.
void clear_mapping(OvrinGUIEditor& editor)
{
    editor.synth.storage.get_patch().clear_controllers();
    editor.projectChanged();
}
}

Menu mpe_menu(OvrinGUIEditor& editor, bool with_title)
{
    const OvrinStorage& storage = editor.synth.storage;
    Menu menu;
    if (with_title) {
        menu.add_title("MPE", editor.helpUrl("mpe-menu"));
        menu.add_separator();
    }
    // Read once for both the text and the action: the entry sets the state that its text names,
    // even if MPE was switched in another way while the menu was open.
    const bool is_on = storage.mpe_enabled;
    menu.add(is_on ? "Disable MPE" : "Enable MPE", editor.later([is_on](OvrinGUIEditor& editor) {
        editor.synth.storage.mpe_enabled = !is_on;
        editor.projectChanged();
    }));
    menu.add_separator();
    menu.add("Change MPE pitch bend range (current: " + general_text(storage.mpe_pitch_bend_range) +
                 " semitones)",
             editor.later([](OvrinGUIEditor& editor) { ask_for_bend_range(editor, false); }));
    menu.add("Change default MPE pitch bend range (current: " +
                 std::to_string(UserDefaults::get(storage, preferences::mpe_bend_range)) + " semitones)",
             editor.later([](OvrinGUIEditor& editor) { ask_for_bend_range(editor, true); }));
    // This mode is a plain field of the storage, whereas the one for controllers, in
    // midi_settings_menu, is set through the synthesizer's sources.
    add_smoothing(menu.add_submenu("MPE pitch bend smoothing"), editor, preferences::pitch_smoothing_mode,
                  [](OvrinSynthesizer& synth, int mode) { synth.storage.pitch_smoothing_mode = mode; });
    return menu;
}

Menu midi_settings_menu(OvrinGUIEditor& editor)
{
    OvrinStorage& storage = editor.synth.storage;
    Menu menu;
    add_smoothing(
        menu.add_submenu("Controller smoothing"), editor, preferences::smoothing_mode,
        [](OvrinSynthesizer& synth, int mode) { synth.sources.set_controller_smoothing_mode(mode); });
    // With true the tick comes from the preference, and a choice sets the preference along with
    // this instance.
    add_mono_pedal_entries(menu.add_submenu("Sustain pedal in mono mode"), editor, true);
    menu.add_separator();
    menu.add("Save MIDI mapping as...", editor.later(save_mapping));
    menu.add("Set current MIDI mapping as default",
             editor.later([](OvrinGUIEditor& editor) { editor.synth.storage.save_midi_defaults(); }));
    menu.add("Clear current MIDI mapping of parameters", editor.later(clear_mapping));
    menu.add_separator();
    menu.add("Show current MIDI mapping...", editor.later([](OvrinGUIEditor& editor) {
        // The report is made when the entry is chosen, so it has the assignments of that moment.
        // keepHtmlPage turns its text into something that openUrl can open.
        editor.openUrl(PlatformDialogs::keepHtmlPage(midiMappingToHtml(editor.synth.storage)));
    }));

    // The list is filled on first need and then kept. While it is empty each opening of the menu
    // looks again, but once it has a mapping this line no longer refreshes it.
    if (storage.user_midi_mappings.empty()) storage.refresh_midi_mapping_list();
    if (!storage.user_midi_mappings.empty()) menu.add_separator();
    // Each action holds a copy of the name rather than a reference into the list, which may have
    // been refreshed by the time of the choice. The mapping is then found by that name.
    for (const auto& [name, mapping] : storage.user_midi_mappings)
        menu.add(name, editor.later([name = name](OvrinGUIEditor& editor) {
            editor.synth.storage.load_midi_mapping(name);
            editor.projectChanged();
        }));
    return menu;
}
