#pragma once

#include "common/parameters/parameter.h"
#include "common/storage/user_defaults.h"
#include "gui/editor/editor.h"

#include <functional>
#include <string>
#include <utility>

// Entries that several menus of the editor have.

// A preference of the user that is on or off.
Menu& add_preference(Menu&, OvrinGUIEditor&, const std::string& text, const Preference<int>&);

// What is no number is refused.
void ask_for_number(OvrinGUIEditor&, int initial, const std::string& prompt, const std::string& title,
                    std::function<void(int)> take);

// ---- Of parameters and modulation sources

void add_value_entries(Menu&, OvrinGUIEditor&, const Parameter&);

// The controller of a parameter, or of a macro: Instrument::first_macro_id and its number.
void add_midi_learn_entries(Menu&, OvrinGUIEditor&, int id);

// A routing's depth and its end. The typein opens beside the parameter's control, or the source's button.
struct Routing
{
    int parameter, source;
    std::string name; // "LFO 1 -> Filter 1 Cutoff"
};
enum class Beside
{
    parameter,
    source
};
void add_depth_entry(Menu&, OvrinGUIEditor&, const Routing&, Beside);
void open_typein(OvrinGUIEditor&, int parameter, int source, Beside);

void add_hard_clip_entries(Menu&, OvrinGUIEditor&, const std::string& subject, SharedWord<int>& mode);
void add_mono_pedal_entries(Menu&, OvrinGUIEditor&, bool for_new_instances);

// ---- What follows a choice

// After settings that came as a whole: the host reads their values, and the controls are made for them.
void show_new_settings(OvrinGUIEditor&);

// Changes what a parameter is like beside its value. Nothing happens if it has become another one since the
// menu opened, with a new patch or effect.
template <class Change>
std::function<void()> changing(OvrinGUIEditor& editor, const Parameter& parameter, Change change)
{
    return editor.later(
        [subject = editor.subjectAt(parameter.id), change = std::move(change)](OvrinGUIEditor& editor) {
            if (!editor.lookAt(subject, change)) return;
            editor.projectChanged();
            editor.requestRebuild();
        });
}
