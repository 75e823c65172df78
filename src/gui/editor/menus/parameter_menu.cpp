// What can be done with a parameter, beside moving it.
#include "common/oscillators/modern_oscillator.h"
#include "common/parameters/filter_types.h"
#include "common/storage/factory_configuration.h"
#include "engine/synthesizer.h"
#include "gui/controls/modulation_sources.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{
bool is_cutoff(const Parameter& parameter)
{
    return parameter.control_type == ct_frequency_audible_extendable ||
           parameter.control_type == ct_frequency_audible_very_low;
}

// The page about the parameter of this oscillator or effect, else about the parameter, else about its group.
std::string help_page(const OvrinGUIEditor& editor, const Parameter& parameter)
{
    // The tables go from the most specific to the broadest, and the first non-empty page wins.
    // Outside oscillators and effects type stays -1, so only a page filed under -1 can match in
    // the first table. With no page at all, resolveHelpUrl gets an empty string.
    const FactoryConfiguration& pages = *editor.synth.storage.configuration;
    int type = -1;
    if (parameter.control_group == ControlGroup::oscillator)
        type = editor.view.oscillator_storage().type.value.i;
    if (parameter.control_group == ControlGroup::effect) type = editor.view.effect_storage().type.value.i;
    const auto find = [](const auto& pages, const auto& key) {
        const auto page = pages.find(key);
        return page == pages.end() ? "" : page->second;
    };
    std::string page = find(pages.help_url_for_parameter_and_type, std::pair(parameter.ui_identifier, type));
    if (page.empty()) page = find(pages.help_url_for_parameter, parameter.ui_identifier);
    if (page.empty()) page = find(pages.help_url_for_control_group, int(parameter.control_group));
    return OvrinGUIEditor::resolveHelpUrl(page);
}

// The wanted state is fixed while the menu is built: the action writes the opposite of what was
// shown instead of flipping what it finds, so it does what the tick promised even if the flag has
// changed since. The entry is returned so that a caller can alter it, as add_activation does with
// the tick.
Menu& add_switch(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter, const std::string& text,
                 SharedWord<bool> Parameter::*which)
{
    const bool is_on = parameter.*which;
    Menu& entry = menu.add(text, changing(editor, parameter, [which, is_on](Parameter& parameter) {
                               parameter.*which = !is_on;
                           }));
    entry.ticked = is_on;
    return entry;
}

// ---- Note lengths

void sync(OvrinGUIEditor& editor, Parameter& parameter, bool on)
{
    // The flag is set before the snap, so that snap_value meets the parameter in its new state.
    // Switching off returns early and leaves the value where it is.
    parameter.temposync = on;
    if (!on) return;
    parameter.snap_value(false);
    editor.synth.editor.values_replaced = true; // to be read by the host
}

void add_tempo_entries(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    // The state after choosing, so the tick shows its opposite. For a synced parameter it is
    // false: the first entry is ticked and the second one offers to disable.
    const bool on = !parameter.temposync;
    menu.add("Tempo sync", changing(editor, parameter,
                                    [&editor, on](Parameter& parameter) { sync(editor, parameter, on); }))
        .ticked = !on;

    const ControlGroup group = parameter.control_group;
    const int entry = parameter.control_group_entry, scene = parameter.scene;
    if (group != ControlGroup::envelope && group != ControlGroup::lfo) return;
    // An LFO's entry number serves as its modulation source number as it is, whereas envelopes
    // count from zero and are shifted: entry 0 becomes ms_ampeg, entry 1 the number after it.
    const int source = group == ControlGroup::lfo ? entry : ms_ampeg + entry;
    menu.add((on ? "Enable tempo sync for all " : "Disable tempo sync for all ") +
                 std::string(modulation_source_info(source).long_name) + " parameters",
             editor.inThisPatch([group, entry, scene, on](OvrinGUIEditor& editor) {
                 {
                     // Held for the walk over the patch only: the inner block ends before
                     // projectChanged and requestRebuild, so these run without this lock.
                     const std::lock_guard looking(editor.synth.storage.patch_mutex);
                     // Each match is set to the same state whatever it had before, so a mixed
                     // group ends up uniform. Group and entry numbers don't tell scenes apart,
                     // hence the third comparison.
                     for (Parameter* parameter : editor.synth.storage.get_patch().param_ptr)
                         if (parameter->control_group == group && parameter->control_group_entry == entry &&
                             parameter->scene == scene && parameter->can_temposync())
                             sync(editor, *parameter, on);
                 }
                 editor.projectChanged();
                 editor.requestRebuild();
             }));
}

// ---- Portamento

void add_portamento_entries(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    // These three switches are independent of each other, while the curves below exclude one
    // another: each writes its own number to porta_curve, and the tick goes to the number found
    // there.
    menu.add_separator();
    add_switch(menu, editor, parameter, "Constant rate", &Parameter::porta_const_rate);
    add_switch(menu, editor, parameter, "Glissando", &Parameter::porta_gliss);
    add_switch(menu, editor, parameter, "Retrigger at scale degrees", &Parameter::porta_retrigger);
    menu.add_separator();
    constexpr std::pair<int, const char*> curves[] = {
        {-1, "Logarithmic curve"}, {0, "Linear curve"}, {1, "Exponential curve"}};
    for (const auto& [curve, text] : curves)
        menu.add(text, changing(editor, parameter,
                                [curve = curve](Parameter& parameter) { parameter.porta_curve = curve; }))
            .ticked = parameter.porta_curve == curve;
}

// ---- Variants that a control has beside its value

Menu& add_variant(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter, const std::string& text,
                  int variant)
{
    // The action replaces deform_type as a whole. A caller that packs several settings into it
    // must pass all the bits that should survive, and sets the tick itself, since only the caller
    // knows what the number means.
    return menu.add(text, changing(editor, parameter,
                                   [variant](Parameter& parameter) { parameter.deform_type = variant; }));
}

void add_lfo_variants(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    // Indexed by the shape of the LFO; the clamp below keeps the index within these ten places and
    // must grow with them. Shape 3 gives three variants, shown as 1 to 3 and stored as 0 to 2.
    // Shape 2 gives none, and then the separator is left out too.
    constexpr int count_of_shape[] = {3, 3, 0, 3, 0, 0, 3, 0, 0, 3};
    const int shape = editor.view.lfo_storage(parameter.control_group_entry).shape.value.i;
    const int count = count_of_shape[std::clamp(shape, 0, 9)];
    if (count < 2) return;
    menu.add_separator();
    for (int variant = 0; variant < count; ++variant)
        add_variant(menu, editor, parameter, "Deform type " + std::to_string(variant + 1), variant).ticked =
            parameter.deform_type == variant;
}

void add_third_wave_variants(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    using Modern = ModernOscillator;
    constexpr std::pair<int, const char*> waves[] = {{0, "Triangle"}, {2, "Sine"}, {1, "Square"}};
    // deform_type holds the number of a wave in the bits of third_wave_mask and two flags beside
    // it. Choosing a wave clears just the mask bits and puts the new number in: from 2 |
    // sub_oscillator, "Square" makes 1 | sub_oscillator, so the flags survive.
    const int now = parameter.deform_type;
    menu.add_separator();
    for (const auto& [wave, text] : waves)
        add_variant(menu, editor, parameter, text, (now & ~Modern::third_wave_mask) | wave).ticked =
            (now & Modern::third_wave_mask) == wave;
    menu.add_separator();
    // The switches keep the wave and both flags, drop other bits, then flip one flag. From wave 2
    // without flags, the first switch stores 2 | sub_oscillator; chosen again, it stores 2.
    constexpr int known = Modern::third_wave_mask | Modern::sub_oscillator | Modern::sub_ignores_sync;
    constexpr std::pair<int, const char*> switches[] = {
        {Modern::sub_oscillator, "Sub-oscillator mode"},
        {Modern::sub_ignores_sync, "Disable hardsync in sub-oscillator mode"}};
    for (const auto& [bit, text] : switches)
        add_variant(menu, editor, parameter, text, (now & known) ^ bit).ticked = now & bit;
}

void add_variants(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    if (parameter.control_type == ct_lfo_deform) add_lfo_variants(menu, editor, parameter);
    if (parameter.control_type == ct_percent_bipolar_deform) add_third_wave_variants(menu, editor, parameter);
    if (parameter.control_type == ct_bit_pattern) {
        // For this type deform_type is a plain switch: anything but 0 counts as on, and choosing
        // the entry writes 0 when on, 1 when off.
        const bool is_on = parameter.deform_type != 0;
        menu.add_separator();
        add_variant(menu, editor, parameter, "Triangle not masked after threshold point", !is_on).ticked =
            is_on;
    }
}

// ---- Range and meaning

void add_range_entries(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    const bool is_frequency = parameter.can_be_absolute() && parameter.absolute;
    const bool follows_scale = editor.synth.storage.tuning_application_mode == TuningState::at_midi_input;
    // Two cases lose the switch although their type can extend: an FM ratio while it is absolute,
    // and a cutoff while the tuning is applied at MIDI input. In another tuning mode the cutoff
    // has it again.
    const bool has_range = !(parameter.control_type == ct_fm_ratio && is_frequency) &&
                           !(is_cutoff(parameter) && follows_scale); // which then moves the keys already
    if (parameter.can_extend_range() && has_range) {
        // For these types the entry says what extend_range switches; types that aren't listed get
        // the plain "Extend range".
        constexpr std::pair<int, const char*> names[] = {
            {ct_percent_bipolar_dynamic_extendable, "Pan main and auxilliary signals"},
            {ct_frequency_audible_extendable, "Apply SCL/KBM tuning to filter cutoff"},
            {ct_frequency_audible_very_low, "Apply SCL/KBM tuning to filter cutoff"},
            {ct_resonance_percent, "Modulation extends into self-oscillation"},
            {ct_percent_extendable, "Randomize initial drift phase"}};
        const auto name =
            std::ranges::find(names, parameter.control_type, &std::pair<int, const char*>::first);
        add_switch(menu, editor, parameter, name == std::end(names) ? "Extend range" : name->second,
                   &Parameter::extend_range);
    }
    if (parameter.can_be_absolute())
        menu.add("Absolute",
                 changing(editor, parameter,
                          [&editor, on = !parameter.absolute](Parameter& parameter) {
                              // Both steps happen under the engine mutex, so code that takes it
                              // too can't find absolute changed while the control types are still
                              // the old ones. The refresh comes second because it has to see the
                              // new flag.
                              OvrinStorage& storage = editor.synth.storage;
                              const std::lock_guard playing(storage.engine_mutex);
                              parameter.absolute = on;
                              storage.get_patch().refresh_control_types(); // some have another name then
                          }))
            .ticked = parameter.absolute;
}

// Some are switched by another one beside them.
void add_activation(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    const Parameter* driver = parameter.get_deactivation_driver();
    if (!driver && !parameter.can_deactivate()) return;
    // With a driver, both the text and the action use the driver's flag, so choosing the entry
    // here switches the parameter that holds the state, not the one that was clicked.
    const Parameter& subject = driver ? *driver : parameter;
    const bool is_off = subject.deactivated;
    const char* text = parameter.control_type == ct_delay_time_deactivatable
                           ? (is_off ? "Unlink from left channel" : "Link to left channel")
                           : (is_off ? "Activate" : "Deactivate");
    // The text already says what choosing does, so the tick from add_switch is taken away:
    // "Activate" with a tick would read as if it were active now.
    add_switch(menu, editor, subject, text, &Parameter::deactivated).ticked = false;
}

// ---- Modulation

void add_new_routings(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    static constexpr const char* groups[] = {"",          "Macros", "Voice LFOs", "Scene LFOs",
                                             "Envelopes", "MIDI",   "Internal"};
    const ModulationMatrix& matrix = editor.synth.modulation;
    const int id = parameter.id;
    // Groups are gathered here first, so that a parameter with no source left to offer gets
    // neither a separator nor an empty submenu.
    Menu offered;
    for (int group = ModulationSourceInfo::macros; group <= ModulationSourceInfo::internal; ++group) {
        Menu entries;
        for (const ModulationSourceInfo& info : modulation_sources) {
            // A source is offered if it may drive this parameter and doesn't yet; those that do
            // are left to add_present_routings. Choosing one opens the type-in with the pair of
            // numbers, and the menu itself makes no routing.
            const int source = info.number;
            if (info.group == group && !matrix.is_modulated(id, source) &&
                matrix.is_valid_modulation(id, source))
                entries.add(editor.view.modulator_name(source, false),
                            editor.later([id, source](OvrinGUIEditor& editor) {
                                open_typein(editor, id, source, Beside::parameter);
                            }));
        }
        if (!entries.entries.empty()) offered.add_submenu(groups[group]).entries = std::move(entries.entries);
    }
    if (offered.entries.empty()) return;
    menu.add_separator();
    menu.add_submenu("Add modulation from...").entries = std::move(offered.entries);
}

std::function<void()> clearing(OvrinGUIEditor& editor, int id, const std::vector<int>& sources)
{
    // The subject is taken while the menu is built and looked up when the entry is chosen. If
    // lookAt reports false, the display and the project are left alone; otherwise both are updated
    // once, after the last source is cleared.
    return editor.later([subject = editor.subjectAt(id), sources](OvrinGUIEditor& editor) {
        const bool is_done = editor.lookAt(subject, [&](const Parameter& parameter) {
            for (int source : sources) editor.synth.modulation.clear_modulation(parameter.id, source, true);
        });
        if (!is_done) return;
        editor.refreshModulationDisplay();
        editor.projectChanged();
    });
}

void add_present_routings(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    const int id = parameter.id;
    std::vector<int> sources;
    for (int source = 1; source < n_modsources; ++source)
        if (editor.synth.modulation.is_modulated(id, source)) sources.push_back(source);
    if (sources.empty()) return;

    const auto name = [&](int source) {
        return editor.view.modulator_name(source, true) + " -> " + parameter.get_full_name();
    };
    menu.add_separator();
    for (int source : sources) add_depth_entry(menu, editor, {id, source, name(source)}, Beside::parameter);
    menu.add_separator();
    // The braces make a list of one: {7} is the single source 7, not seven elements.
    for (int source : sources) menu.add("Clear " + name(source), clearing(editor, id, {source}));
    if (sources.size() > 1) menu.add("Clear all", clearing(editor, id, sources));
}

void add_entries_of_floats(Menu& menu, OvrinGUIEditor& editor, const Parameter& parameter)
{
    if (parameter.can_temposync()) add_tempo_entries(menu, editor, parameter);
    if (is_cutoff(parameter))
        menu.add("Reset filter cutoff to keytrack root",
                 editor.later([subject = editor.subjectAt(parameter.id)](OvrinGUIEditor& editor) {
                     // Worked out inside lookAt but applied after it has returned. The cutoff
                     // counts semitones from note 69, so a root of 60 gives -9, which
                     // value_to_normalized turns into a position. The root is read when the entry
                     // is chosen, not when the menu is built.
                     float position = 0.f;
                     const auto find_root = [&](const Parameter& cutoff) {
                         const int root = editor.view.scene_storage().ktrkroot.value.i;
                         position = cutoff.value_to_normalized(float(root - 69));
                     };
                     if (editor.lookAt(subject, find_root)) editor.edit(subject, position);
                 }));
    if (parameter.can_be_constant_rate()) add_portamento_entries(menu, editor, parameter);
    if (parameter.has_deform_type()) add_variants(menu, editor, parameter);
    add_range_entries(menu, editor, parameter);
    add_activation(menu, editor, parameter);
    menu.add_separator();
    add_midi_learn_entries(menu, editor, parameter.id);
    add_new_routings(menu, editor, parameter);
    add_present_routings(menu, editor, parameter);
}
}

// Empty where there is nothing to choose: some filters have no subtypes, and while a patch loads, a parameter
// may have lost its meaning.
Menu parameter_menu(OvrinGUIEditor& editor, int id)
{
    OvrinStorage& storage = editor.synth.storage;
    // Held until the menu is complete, because the builders keep reading through the reference to
    // the parameter. An action that needs this mutex, such as tempo sync for a whole group, takes
    // it itself when it is chosen.
    const std::lock_guard lock(storage.patch_mutex);
    const Parameter& parameter = editor.parameterAt(id);
    Menu menu;
    if (parameter.control_type == ct_none) return menu;
    if (parameter.control_type == ct_filter_subtype) {
        const int type = editor.view.scene_storage().filterunit[parameter.control_group_entry].type.value.i;
        if (type == filter_off || type == filter_sample_and_hold) return menu;
    }

    menu.add_title(parameter.get_full_name(), help_page(editor, parameter));
    menu.add_separator();
    add_value_entries(menu, editor, parameter);
    if (parameter.value_kind == ValueKind::floating) add_entries_of_floats(menu, editor, parameter);

    OvrinPatch& patch = storage.get_patch();
    // Scene numbers start at 0, so scene 1 reads "Scene B". Text and field both follow the scene
    // in view and so name the same one.
    if (parameter.control_type == ct_amplitude_volume) {
        menu.add_separator();
        add_hard_clip_entries(menu, editor, std::string("Scene ") + char('A' + editor.view.scene()),
                              patch.hardclip_mode_scene[editor.view.scene()]);
    }
    if (parameter.control_type == ct_decibel_attenuation_volume) {
        menu.add_separator();
        add_hard_clip_entries(menu, editor, "Global", patch.hardclip_mode_global);
    }
    return menu;
}
