// The value of a parameter in its menu: typed, switched, or chosen by its name.
#include "common/parameters/filter_types.h"
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"

#include <cmath>
#include <map>
#include <vector>

namespace
{
// Makes the action of an entry that sets the parameter to a normalized value. It holds the subject
// found while the menu is built, not the parameter itself, so the reference needn't last until the
// click.
std::function<void()> setting(OvrinGUIEditor& editor, const Parameter& parameter, float value01)
{
    return editor.later([subject = editor.subjectAt(parameter.id), value01](OvrinGUIEditor& editor) {
        editor.edit(subject, value01);
    });
}

std::string text_now(const Parameter& parameter)
{
    return "Edit value: " + parameter.get_display_text();
}

void add_typed_value(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    menu.add(text_now(parameter), editor.later([id = parameter.id](OvrinGUIEditor& editor) {
        open_typein(editor, id, 0, Beside::parameter);
    }));
}

// Rates count in octaves of Hz, times in octaves of seconds: what makes one longer makes the other shorter.
void add_note_lengths(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    const bool is_rate =
        parameter.control_type == ct_lfo_rate || parameter.control_type == ct_lfo_rate_deactivatable;
    // A dotted note is 3/2 as long, which is log2(1.5), about 0.585 octaves more. A triplet is 2/3
    // as long, 0.585 less, which is 0.415 or log2(4/3) above the octave below. For a rate the
    // signs turn round, so the two offsets change places.
    const float by_half = std::log2(1.5f), by_third = std::log2(4.f / 3.f);
    const struct
    {
        const char* name;
        float offset;
    } kinds[] = {{"Straight", 0.f},
                 {"Dotted", is_rate ? by_third : by_half},
                 {"Triplet", is_rate ? by_half : by_third}};

    const std::string now = parameter.get_display_text();

    // Has no action: it only shows the value, which is chosen from the submenus below.
    menu.add(text_now(parameter));
    menu.add_separator();
    for (const auto& [kind, offset] : kinds) {
        Menu& lengths = menu.add_submenu(kind);
        // For a minimum below zero, trunc rounds up into the range: -6.6 starts at -6. The test
        // includes the offset, so with a maximum of 5 the straight lengths end at 5 and those
        // offset by 0.585 at 4.585.
        for (float octave = std::trunc(parameter.min_value.f); octave + offset <= parameter.max_value.f;
             ++octave) {
            const float value = octave + offset;
            // The notation is asked for a time, and a rate is the negative of one in octaves: rate
            // 1 is 2 Hz, which lasts half a second, or -1.
            const std::string name = Parameter::tempo_sync_notation(is_rate ? -value : value);
            // Compares the names instead of the floats, so a value that differs by a rounding
            // error but reads the same still gets its tick.
            lengths.add(name, setting(editor, parameter, parameter.value_to_normalized(value))).ticked =
                name == now;
            // The submenu is ticked too if one of its lengths is, so the current one can be found
            // without opening all three.
            lengths.ticked |= name == now;
        }
    }
    menu.add_separator();
}

// ---- Values with names

std::vector<int> offered_values(const OvrinGUIEditor& editor, const Parameter& parameter)
{
    // The parameter's own maximum holds except for a filter subtype, whose count depends on the
    // type now set in the same filter unit. A type without subtypes gives -1, and so no values
    // when the minimum is 0.
    int last = parameter.max_value.i;
    if (parameter.control_type == ct_filter_subtype) {
        const auto& unit = editor.view.scene_storage().filterunit[parameter.control_group_entry];
        last = filter_type_info(unit.type.value.i).subtype_count - 1;
    }
    std::vector<int> values;
    // Band counts are offered in fours from the minimum: 4, 8, 12 if that is 4.
    const int step = parameter.control_type == ct_band_count ? 4 : 1;
    for (int value = parameter.min_value.i; value <= last; value += step) values.push_back(value);
    return values;
}

// In the order that the names have, with a submenu for each group of them.
void add_named_values(Menu& menu, const ParameterDiscreteIndexRemapper& names, const std::vector<int>& values,
                      const std::function<void(Menu&, int value, const std::string& name)>& add)
{
    // A multimap sorts by position and still keeps values that share one, in the order they were
    // added.
    std::multimap<int, int> by_position;
    // A negative position leaves the value out of the menu.
    for (int value : values)
        if (names.position(value) >= 0) by_position.emplace(names.position(value), value);

    // Filled apart from the menu, so that sorting can't move entries the menu already has. The
    // entries are in a linked list, so the pointers in groups stay good while more are added.
    Menu list;
    // The empty group name stands for the list itself, which puts values without a group at the
    // top level.
    std::map<std::string, Menu*> groups = {{"", &list}};
    for (const auto& [position, value] : by_position) {
        const std::string group = names.has_groups() ? names.group(value) : "";
        // A group met for the first time comes back as a null pointer. Since place is a reference
        // into the map, the new submenu is remembered for the values that follow.
        Menu*& place = groups[group];
        if (!place) place = &list.add_submenu(group);
        add(*place, value, names.name(value));
        // Relies on add having appended exactly one entry, which is then the last. A ticked value
        // also ticks its group.
        if (place != &list && place->entries.back().ticked) place->ticked = true;
    }
    // Sorts only the top level, groups and ungrouped values alike. Inside a group the order by
    // position stays.
    if (names.sorts_groups()) list.entries.sort([](const Menu& a, const Menu& b) { return a.text < b.text; });
    menu.entries.splice(menu.entries.end(), list.entries);
}

void add_values(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    const auto add = [&](Menu& menu, int value, const std::string& name) {
        menu.add(name, setting(editor, parameter, parameter.normalized({.i = value}))).ticked =
            value == parameter.value.i;
    };
    const auto values = offered_values(editor, parameter);
    // The cast gives null when user_data is null or of another type, and the names then come from
    // the parameter's own display text.
    if (const auto* names = dynamic_cast<const ParameterDiscreteIndexRemapper*>(parameter.user_data))
        add_named_values(menu, *names, values, add);
    else
        for (int value : values)
            add(menu, value, parameter.get_display_text_at(parameter.normalized({.i = value})));
}

void add_comb_tuning(Menu& menu, OvrinGUIEditor& editor, const Parameter& subtype)
{
    if (!is_comb(editor.view.scene_storage().filterunit[subtype.control_group_entry].type.value.i)) return;
    const bool is_precise = editor.synth.storage.get_patch().correctly_tuned_comb_filter;
    menu.add_separator();
    // Writes straight to the patch rather than through edit, so it has to report the change itself
    // with projectChanged.
    menu.add("Precise tuning", editor.inThisPatch([is_precise](OvrinGUIEditor& editor) {
            editor.synth.storage.get_patch().correctly_tuned_comb_filter = !is_precise;
            editor.projectChanged();
        }))
        .ticked = is_precise;
}

void add_mono_entries(Menu& menu, OvrinGUIEditor& editor, const Parameter& play_mode)
{
    if (play_mode.value.i == pm_poly || play_mode.value.i == pm_latch) return;
    // Refers to the scene that the view gives while the menu is built, so a choice goes to that
    // scene even if another is on show by then.
    SharedWord<int>& priority = editor.view.scene_storage().mono_voice_priority;
    constexpr std::pair<int, const char*> priorities[] = {{1, "Last note priority"},
                                                          {2, "High note priority"},
                                                          {3, "Low note priority"},
                                                          {0, "Legacy note priority"}};
    menu.add_separator();
    for (const auto& [choice, text] : priorities)
        menu.add(text, editor.inThisPatch([&priority, choice = choice](OvrinGUIEditor& editor) {
                priority = choice;
                editor.projectChanged();
            }))
            .ticked = priority == choice;
    menu.add_separator();
    add_mono_pedal_entries(menu.add_submenu("Sustain pedal in mono mode"), editor, false);
}

// ---- On and off

void add_switch_of_all_oscillators(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    const bool is_keytrack = parameter.control_type == ct_toggle_keytrack;
    if (!is_keytrack && parameter.control_type != ct_toggle_retrigger) return;
    std::vector<int> switches;
    bool all_are_on = true;
    for (const OscillatorStorage& osc : editor.view.scene_storage().osc) {
        const Parameter& of_osc = is_keytrack ? osc.keytrack : osc.retrigger;
        switches.push_back(of_osc.id);
        // One switch that is off is enough to offer "Enable". With on, on, off the entry turns all
        // three on, and only when all are on does it turn them off.
        all_are_on = all_are_on && of_osc.value.b;
    }
    menu.add((all_are_on ? "Disable " : "Enable ") + std::string(is_keytrack ? "keytrack" : "retrigger") +
                 " for all oscillators",
             editor.inThisPatch([switches, on = !all_are_on](OvrinGUIEditor& editor) {
                 for (int id : switches) editor.edit(id, on);
             }));
}
}

// The kind of value decides the form: typed, picked from a list, or switched. An integer that can
// be typed leaves its case early and gets neither the list nor the entries for comb filters and
// mono modes.
void add_value_entries(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    switch (parameter.value_kind) {
    case ValueKind::floating:
        if (parameter.can_temposync() && parameter.temposync)
            add_note_lengths(menu, editor, parameter);
        else
            add_typed_value(menu, editor, parameter);
        break;
    case ValueKind::integer:
        if (parameter.can_set_value_from_text()) {
            add_typed_value(menu, editor, parameter);
            break;
        }
        add_values(menu, editor, parameter);
        if (parameter.control_type == ct_filter_subtype) add_comb_tuning(menu, editor, parameter);
        if (parameter.control_type == ct_play_mode) add_mono_entries(menu, editor, parameter);
        break;
    case ValueKind::boolean:
        // The negated bool becomes 1 or 0 as a normalized value, so choosing the entry flips the
        // switch.
        menu.add(text_now(parameter), setting(editor, parameter, !parameter.value.b)).ticked =
            parameter.value.b;
        add_switch_of_all_oscillators(menu, editor, parameter);
        break;
    }
}
