/*
 * Builds the tuning menu and loads Scala files into the storage. The menu is made from one
 * snapshot of the chosen tuning, which decides what is shown as present and which resets are
 * enabled. Scales, mappings and a typed frequency go through retune, which reports tuning errors
 * and otherwise marks the project as changed and has the editor rebuilt; the resets do the same
 * two steps themselves, as they read no input. While a tuning service is connected, its own
 * entries take the place of the last two.
 */
#include "common/base/numbers.h"
#include "common/base/text.h"
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"
#include "gui/editor/menus/reports.h"
#include "gui/editor/menus/tuning_files.h"
#include "platform/dialogs.h"
#include "platform/files.h"

#include <iostream>

namespace
{
// Scales that can't be played leave the tuning as it is.
template <class Change> void retune(OvrinGUIEditor& editor, const std::string& error_title, Change change)
{
    // The change runs first, so when it throws, the project isn't marked and nothing is rebuilt.
    // Only tuning errors are caught here; other exceptions pass on to the caller. Reading a file
    // belongs inside the change, so that its errors arrive here too.
    try {
        change(editor.synth.storage);
        editor.projectChanged();
        editor.requestRebuild(); // texts change
    } catch (const Tunings::TuningError& error) {
        editor.synth.storage.messages.show_error(error.what(), error_title);
    }
}

// ---- Files

using Loader = void (*)(OvrinGUIEditor&, const std::string& path, const std::string& error_title);

void choose_file(OvrinGUIEditor& editor, const char* folder, const char* extension, const char* description,
                 Loader load)
{
    editor.chooseFile(
        combine_path3(editor.synth.storage.data_path, "tuning-library", folder), extension, description,
        editor.later(
            [load, extension = std::string(extension)](OvrinGUIEditor& editor, const std::string& path) {
                // Checked again, as the path may have another ending than the one asked for. The
                // path is lowered before comparing, so "A.SCL" passes, and the extension must
                // itself be given in lower case and with its dot.
                if (lower_case(path).ends_with(extension)) return load(editor, path, "Loading Error");
                editor.overlays().tell("Please select only " + extension + " files!", "Invalid Choice");
                std::cout << "FILE is [" << path << "]" << std::endl;
            }));
}

// Without its folder and extension. What else has a dot in it, a frequency, is no file's name.
std::string name_of(const std::string& file)
{
    // Only the two Scala endings are cut off. "maps/a.scl" gives "a", but "Note 69 Retuned 440 to
    // 432.100000", a name that remap makes, stays whole; without the check it would lose
    // everything after the dot.
    const auto path = platform::path_from_utf8(file);
    const std::string extension = lower_case(platform::path_to_utf8(path.extension()));
    const bool is_file = extension == ".scl" || extension == ".kbm";
    return platform::path_to_utf8(is_file ? path.stem() : path.filename());
}

// ---- The frequency of one note

void remap(OvrinGUIEditor& editor, const std::string& text, const std::string& title)
{
    // Text that can't be read counts as 0 and is refused along with zero and negative numbers. The
    // upper limit of 1e6 is itself still accepted.
    const double frequency = read_float(with_decimal_point(text)).value_or(0.);
    if (frequency <= 0. || frequency > 1e6)
        return editor.overlays().tell("Please enter a frequency in Hz.", title);
    Tunings::KeyboardMapping mapping = Tunings::mapping_for_note_frequency(60, 69, frequency);
    // This name is what the menu shows as the current keyboard mapping afterwards.
    mapping.name = "Note 69 Retuned 440 to " + fixed_text(frequency, 6);
    retune(editor, "Loading Error", [&](OvrinStorage& storage) { storage.apply_keyboard_mapping(mapping); });
}

void add_remapping(Menu& menu, OvrinGUIEditor& editor)
{
    // Note 69 is called by the octave the user counts in: a preference of 1 gives "A4", 0 gives
    // "A5" and 2 gives "A3".
    const int middle_c = UserDefaults::get(editor.synth.storage, preferences::middle_c);
    const std::string note = "A" + std::to_string(5 - middle_c);
    menu.add("Remap " + note + " (MIDI note 69) directly to...", editor.later([note](OvrinGUIEditor& editor) {
        const std::string title = "Remap " + note + " Frequency";
        editor.promptForText("440.0", "Remap MIDI note 69 frequency to: ", title,
                             [&editor, title](const std::string& text) { remap(editor, text, title); });
    }));
}

// ---- What plays

void add_present_tuning(Menu& menu, const TuningState::Selection& now)
{
    const auto& [tuning, standard_scale, standard_mapping] = now;
    // Standard parts aren't mentioned. A scale is shown by its description and, if that is empty,
    // by its file name; the lines are disabled because they only inform.
    if (!standard_scale) {
        const auto& scale = tuning->scale;
        menu.add("Current tuning: " + (scale.description.empty() ? name_of(scale.name) : scale.description))
            .enabled = false;
    }
    if (!standard_mapping)
        menu.add("Current keyboard mapping: " + name_of(tuning->mapping.name)).enabled = false;
    // Needed only if at least one of the two lines above was added.
    if (!standard_scale || !standard_mapping) menu.add_separator();
}

void add_standards(Menu& menu, OvrinGUIEditor& editor, const TuningState::Selection& now)
{
    // reset is a pointer to a member function, so one function makes all three entries. An entry
    // that would change nothing is shown but disabled.
    const auto add = [&](const char* text, bool is_standard, void (TuningState::*reset)()) {
        menu.add(text, editor.later([reset](OvrinGUIEditor& editor) {
                (editor.synth.storage.*reset)();
                editor.projectChanged();
                editor.requestRebuild();
            }))
            .enabled = !is_standard;
    };
    // The full reset counts as done only when both parts are standard. With a scale loaded and the
    // mapping untouched, the first two entries can be chosen and the third can't.
    add("Set to standard tuning", now.standard_scale && now.standard_mapping,
        &TuningState::init_standard_tuning);
    add("Set to standard scale (12-TET)", now.standard_scale, &TuningState::reset_scale);
    add("Set to standard mapping (concert C)", now.standard_mapping, &TuningState::reset_keyboard_mapping);
}

void add_application_modes(Menu& menu, OvrinGUIEditor& editor)
{
    constexpr std::pair<int, const char*> modes[] = {
        {TuningState::at_midi_input, "Apply tuning at MIDI input"},
        {TuningState::after_modulation, "Apply tuning after modulation"}};
    // The modes exclude one another, so the tick goes to the one in force. The choice reaches
    // further than this menu: the menu of a filter cutoff drops its tuning switch while the mode
    // is at_midi_input.
    for (const auto& [mode, text] : modes)
        menu.add(text, editor.later([mode = mode](OvrinGUIEditor& editor) {
                editor.synth.storage.set_tuning_application_mode(mode);
                editor.projectChanged();
                editor.requestRebuild(); // some texts follow
            }))
            .ticked = editor.synth.storage.tuning_application_mode == mode;
}

// ---- The outside tuning service

void add_service(Menu& menu, OvrinGUIEditor& editor)
{
    const OvrinStorage& storage = editor.synth.storage;
    const bool is_wanted = UserDefaults::get(storage, preferences::uses_mts);
    // The preference and the connection change together, both from the state shown in the menu: a
    // ticked entry stores false and disconnects, an unticked one stores true and connects.
    menu.add("Use ODDSound MTS-ESP (if loaded in DAW)", editor.later([is_wanted](OvrinGUIEditor& editor) {
            OvrinStorage& storage = editor.synth.storage;
            UserDefaults::set(storage, preferences::uses_mts, !is_wanted);
            is_wanted ? storage.disconnect_from_mts() : storage.connect_to_mts();
        }))
        .ticked = is_wanted;
    // Offered only when the service is wanted but not connected, for instance after the connection
    // was dropped by "Disconnect from MTS-ESP".
    if (is_wanted && !storage.mts_client.is_connected())
        menu.add("Reconnect to MTS-ESP",
                 editor.later([](OvrinGUIEditor& editor) { editor.synth.storage.connect_to_mts(); }));
}

void add_master(Menu& menu, OvrinGUIEditor& editor)
{
    const OvrinStorage& storage = editor.synth.storage;
    // Unlike the switch in add_service this leaves the preference alone, so the service stays
    // wanted.
    menu.add("Disconnect from MTS-ESP",
             editor.later([](OvrinGUIEditor& editor) { editor.synth.storage.disconnect_from_mts(); }));
    // The mode is used as a switch: 1 is ticked, and choosing the entry stores 0 if it was 1, else
    // 1.
    const bool only_at_start = storage.oddsound_retune_mode == 1;
    menu.add("Query tuning at note on only", editor.later([only_at_start](OvrinGUIEditor& editor) {
            editor.synth.storage.oddsound_retune_mode = !only_at_start;
            editor.projectChanged();
        }))
        .ticked = only_at_start;
    menu.add("MTS-ESP is active").enabled = false;
    menu.add(storage.mts_client.scale_name()).enabled = false;
}
}

void loadScaleFile(OvrinGUIEditor& editor, const std::string& path, const std::string& error_title)
{
    // The file is read within the change and not before it, so that a file that can't be
    // understood is reported by retune under the given title.
    retune(editor, error_title,
           [&](OvrinStorage& storage) { storage.apply_scale(Tunings::read_scl_file(path)); });
}

void loadKeyboardMappingFile(OvrinGUIEditor& editor, const std::string& path, const std::string& error_title)
{
    // As with scales, the mapping is applied only after the whole file has been read, so a bad
    // file leaves the old one in place.
    retune(editor, error_title,
           [&](OvrinStorage& storage) { storage.apply_keyboard_mapping(Tunings::read_kbm_file(path)); });
}

Menu tuning_menu(OvrinGUIEditor& editor, bool with_title)
{
    const OvrinStorage& storage = editor.synth.storage;
    // Taken once and used for the whole menu, so that the lines about the present tuning, the
    // resets and the information entry agree with each other.
    const auto now = storage.chosen_tuning();
    Menu menu;
    if (with_title) {
        menu.add_title("Tuning", editor.helpUrl("tun-menu"));
        menu.add_separator();
    }
    add_present_tuning(menu, now);
    add_standards(menu, editor, now);
    menu.add_separator();
    menu.add("Load .scl scale...", editor.later([](OvrinGUIEditor& editor) {
        choose_file(editor, "SCL", ".scl", "Scala microtuning files (*.scl)", loadScaleFile);
    }));
    menu.add("Load .kbm keyboard mapping...", editor.later([](OvrinGUIEditor& editor) {
        choose_file(editor, "KBM Concert Pitch", ".kbm", "Scala keyboard mapping files (*.kbm)",
                    loadKeyboardMappingFile);
    }));
    add_remapping(menu, editor);
    menu.add_separator();
    add_application_modes(menu, editor);
    menu.add_separator();
    add_service(menu, editor);
    // Both the storage and the client must say so. The menu then ends with the entries of the
    // service, and the information page and the factory library are left out.
    if (storage.mts_connected && storage.mts_client.is_connected()) {
        add_master(menu, editor);
        return menu;
    }
    menu.add_separator();
    // With scale and mapping both standard there is nothing special to tell, so the entry is
    // disabled. The page is made when the entry is chosen and shows the tuning of that moment.
    menu.add("Show current tuning information...", editor.later([](OvrinGUIEditor& editor) {
            editor.openUrl(PlatformDialogs::keepHtmlPage(tuningToHtml(editor.synth.storage)));
        }))
        .enabled = !(now.standard_scale && now.standard_mapping);
    menu.add("Factory tuning library...", editor.later([](OvrinGUIEditor& editor) {
        editor.openUrl(combine_path(editor.synth.storage.data_path, "tuning-library"));
    }));
    return menu;
}
