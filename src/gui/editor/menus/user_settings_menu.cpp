// The user's preferences.
#include "common/base/text.h"
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"

#include <utility>

namespace
{
// The rate lives in two places: the static member of the slider class, from which the ticks are
// read, and the stored preference. A choice has to write both, or the sliders and the stored
// setting would disagree.
void add_mouse_behaviour(Menu& menu, OvrinGUIEditor& editor)
{
    // Read once, as the menu is built. In touch mode the rates and the cursor entry stay visible
    // but can't be chosen.
    const bool is_touched = UserDefaults::get(editor.synth.storage, preferences::touch_mode);
    constexpr std::pair<int, const char*> rates[] = {{COvrinSlider::legacy_rate, "Legacy"},
                                                     {COvrinSlider::slow_rate, "Slow"},
                                                     {COvrinSlider::medium_rate, "Medium"},
                                                     {COvrinSlider::exact_rate, "Exact"}};
    for (const auto& [rate, text] : rates) {
        // The rate is copied into the lambda because the entry runs long after this loop has
        // ended.
        Menu& entry = menu.add(text, editor.later([rate = rate](OvrinGUIEditor& editor) {
            COvrinSlider::sliderMoveRateState = rate;
            UserDefaults::set(editor.synth.storage, preferences::slider_rate, rate);
        }));
        entry.ticked = COvrinSlider::sliderMoveRateState == rate;
        entry.enabled = !is_touched;
    }
    menu.add_separator();
    add_preference(menu, editor, "Show cursor while editing", preferences::shows_cursor).enabled =
        !is_touched;
    menu.add_separator();
    add_preference(menu, editor, "Touchscreen mode", preferences::touch_mode);
}

// The lambda copies the preference but only the pointers to the texts, so entry aside, prompt and
// title must outlive the menu. String literals do.
void add_patch_default(Menu& menu, OvrinGUIEditor& editor, const char* entry,
                       const Preference<std::string_view>& preference, const char* prompt, const char* title)
{
    menu.add(entry, editor.later([=](OvrinGUIEditor& editor) {
        // Read when the entry is chosen, not when the menu is built, so the prompt starts from the
        // latest stored text.
        const std::string stored = UserDefaults::get(editor.synth.storage, preference);
        char initial[256] = "";
        // A stored text that isn't valid UTF-8 is left out, and the prompt then opens empty.
        if (is_valid_utf8(stored)) copy_text(initial, stored);
        editor.promptForText(initial, prompt, title, [&editor, preference](const std::string& text) {
            UserDefaults::set(editor.synth.storage, preference, text);
        });
    }));
}

void add_middle_c(Menu& menu, OvrinGUIEditor& editor)
{
    const int now = UserDefaults::get(editor.synth.storage, preferences::middle_c);
    // The number falls as the name rises, since it is taken off the octave. Key 60 is in octave 5
    // counted from 0, so 2 gives C3, 1 gives C4 and 0 gives C5.
    constexpr std::pair<int, const char*> names[] = {{2, "C3"}, {1, "C4"}, {0, "C5"}};
    for (const auto& [choice, name] : names)
        menu.add(name, editor.later([choice = choice](OvrinGUIEditor& editor) {
                UserDefaults::set(editor.synth.storage, preferences::middle_c, choice);
                // Comes after the preference is stored, so that what is rebuilt reads the new
                // choice.
                editor.requestRebuild();
            }))
            .ticked = now == choice;
}
}

// Ticks and enabled states are read here, while the menu is built. A menu kept for later would
// show old ones, so it has to be built anew for each opening.
Menu user_settings_menu(OvrinGUIEditor& editor)
{
    Menu menu;
    add_mouse_behaviour(menu.add_submenu("Mouse behavior"), editor);

    Menu& patches = menu.add_submenu("Patch defaults");
    add_patch_default(patches, editor, "Set default patch author...", preferences::patch_author,
                      "Enter default patch author name:", "Set Default Patch Author");
    add_patch_default(patches, editor, "Set default patch comment...", preferences::patch_comment,
                      "Enter default patch comment text:", "Set Default Patch Comment");

    Menu& values = menu.add_submenu("Value displays");
    add_preference(values, editor, "High precision value readouts", preferences::high_precision);
    add_preference(values, editor, "Modulation value readout shows bounds",
                   preferences::shows_modulated_values);
    add_preference(values, editor, "Show ghosted LFO waveform reference", preferences::ghosted_lfo_wave);
    add_middle_c(values.add_submenu("Middle C"), editor);

    Menu& workflow = menu.add_submenu("Workflow");
    // This switch belongs to the synth and isn't written to the preferences here. The entry sets
    // the opposite of what its tick showed, whatever has happened since the menu was built.
    const bool has_outputs = editor.synth.extra_outputs_active();
    workflow
        .add("Activate individual scene outputs", editor.later([has_outputs](OvrinGUIEditor& editor) {
            editor.synth.set_extra_outputs(!has_outputs);
        }))
        .ticked = has_outputs;
    add_preference(workflow, editor, "Load MSEG snap state from patch", preferences::restores_mseg_snap);
    add_preference(workflow, editor, "Remember tab positions per scene", preferences::tabs_per_scene);
    add_preference(workflow, editor, "Previous/next patch constrained to current category",
                   preferences::jog_stays_in_category);
    return menu;
}
