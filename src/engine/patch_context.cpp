/*
 * Moves macro and wheel positions, the tuning and project settings between the patch's records and
 * the storage that plays with them. The store functions fill the records before a save, and the
 * apply and restore functions read them after a load. Tuning texts are parsed on the way in; one
 * that can't be used is reported to the user, and a standard tuning takes its place.
 */
#include "engine/patch_context.h"

#include "common/storage/storage.h"
#include "engine/modulation/controller_source.h"

namespace
{
// Runs a change of the tuning. False, after telling the user why, when a text can't be used.
template <class Change> bool try_tuning(Messages& messages, const char* error_title, Change&& change)
{
    // Only a TuningError ends here; other exceptions pass on to the caller.
    try {
        change();
        return true;
    } catch (const Tunings::TuningError& error) {
        messages.show_error(error.what(), error_title);
        return false;
    }
}

// The cast is unchecked, so source must be the index of a controller, such as a macro or the
// modulation wheel.
ControllerModulationSource& controller(OvrinStorage& storage, int scene, int source)
{
    return static_cast<ControllerModulationSource&>(*storage.get_patch().scene[scene].modsources[source]);
}
}

// ---- Macros and wheels

void store_performance_state(OvrinStorage& storage)
{
    PerformanceState& state = storage.get_patch().performance;
    for (int n = 0; n < n_macros; ++n) {
        // Macros are read through scene 0 alone, while each scene has a wheel of its own.
        const ControllerModulationSource& macro = controller(storage, 0, ms_macro1 + n);
        state.macros[n] = {macro.get_target(), macro.is_bipolar()};
    }
    for (int scene = 0; scene < n_scenes; ++scene)
        state.modwheel[scene] = controller(storage, scene, ms_modwheel).get_target();
    state.tuning_application_mode = storage.tuning_application_mode;
}

void apply_performance_state(OvrinStorage& storage)
{
    const PerformanceState& state = storage.get_patch().performance;
    for (int n = 0; n < n_macros; ++n) {
        ControllerModulationSource& macro = controller(storage, 0, ms_macro1 + n); // of both scenes
        macro.reset();
        macro.set_bipolar(state.macros[n].bipolar);
        macro.set_at_once(state.macros[n].value);
    }
    // A record without a wheel position leaves that scene's wheel where it stands.
    for (int scene = 0; scene < n_scenes; ++scene)
        if (state.modwheel[scene])
            controller(storage, scene, ms_modwheel).set_at_once(*state.modwheel[scene]);
    storage.set_tuning_application_mode(state.tuning_application_mode);
}

// ---- The tuning of a patch

static bool is_same(const PatchTuning& tuning, const TuningState::Selection& own)
{
    // A standard part counts as empty text, so a patch that stores no mapping matches a standard
    // mapping.
    const auto is_text_of = [](const std::string& text, const auto& own_part, bool is_standard) {
        return text == (is_standard ? "" : own_part.raw_text);
    };
    return is_text_of(tuning.tuning_contents, own.tuning->scale, own.standard_scale) &&
           is_text_of(tuning.mapping_contents, own.tuning->mapping, own.standard_mapping);
}

// True means that nothing is left to ask, even if the patch's texts turned out to be unusable and
// the user was told so.
bool restore_patch_tuning(OvrinStorage& storage)
{
    const PatchTuning& tuning = storage.get_patch().patch_tuning;
    if (!tuning.tuning_stored) return true;
    const auto own = storage.chosen_tuning();
    if (is_same(tuning, own)) return true;
    // One part of the user's own is enough to ask: with a standard scale but a custom mapping, a
    // patch that differs is not applied yet.
    if (!own.standard_scale || !own.standard_mapping) return false;
    apply_patch_tuning(storage, "Error restoring tuning!");
    return true;
}

void apply_patch_tuning(OvrinStorage& storage, const char* error_title)
{
    const PatchTuning& tuning = storage.get_patch().patch_tuning;
    storage.init_standard_tuning(); // neither the scale nor the mapping before has to fit
    const bool restored = try_tuning(storage.messages, error_title, [&] {
        // An empty text stands for the standard part, which is already in place.
        if (!tuning.tuning_contents.empty())
            storage.apply_scale(Tunings::parse_scl_text(tuning.tuning_contents));
        if (!tuning.mapping_contents.empty())
            storage.apply_keyboard_mapping(Tunings::parse_kbm_text(tuning.mapping_contents));
    });
    // The scale may have been applied before the mapping failed. Going back to standard for both
    // keeps a patch from playing with half of its tuning.
    if (!restored) storage.init_standard_tuning();
}

// ---- Projects

void store_project_settings(OvrinStorage& storage)
{
    DawExtraState& state = storage.get_patch().daw_extra_state;
    state.populated = true;
    // Without an editor state on show, the one recorded earlier stays.
    if (state.on_show) state.editor = *state.on_show;
    state.mpeEnabled = storage.mpe_enabled;
    state.mpePitchBendRange = int(storage.mpe_pitch_bend_range);
    const auto chosen = storage.chosen_tuning();
    state.hasTuning = !chosen.standard_scale;
    // Texts of standard parts are emptied, so none from an earlier save lingers in the record.
    state.tuningContents = state.hasTuning ? chosen.tuning->scale.raw_text : "";
    state.hasMapping = !chosen.standard_mapping;
    state.mappingContents = state.hasMapping ? chosen.tuning->mapping.raw_text : "";
    state.mappingName = state.hasMapping ? chosen.tuning->mapping.name : "";
    state.tuningBypassed = storage.tuning_bypassed;
    state.monoPedalMode = storage.mono_pedal_mode;
    state.oddsoundRetuneMode = storage.oddsound_retune_mode;

    const MidiMapping mapping = storage.current_midi_mapping();
    state.midictrl_map = *mapping.parameters;
    state.customcontrol_map = *mapping.macros;
}

void apply_project_settings(OvrinStorage& storage)
{
    const DawExtraState& state = storage.get_patch().daw_extra_state;
    // Without project data in the record, the storage keeps its present settings.
    if (!state.populated) return;

    storage.mpe_enabled = state.mpeEnabled;
    storage.set_mpe_pitch_bend_range(state.mpePitchBendRange);
    storage.mono_pedal_mode = state.monoPedalMode;
    storage.oddsound_retune_mode = state.oddsoundRetuneMode;

    storage.apply_midi_mapping({state.midictrl_map, state.customcontrol_map});
}

// A scale or mapping that can't be used leaves the standard one in its place.
void restore_project_tuning(OvrinStorage& storage)
{
    const DawExtraState& state = storage.get_patch().daw_extra_state;
    if (storage.tuning_bypassed) storage.toggle_tuning_bypass(); // nobody would know that it is one
    if (!state.populated) return;

    storage.init_standard_tuning();
    // Scale and mapping are tried separately, unlike those of a patch: if the mapping fails, the
    // scale stays.
    if (state.hasTuning)
        try_tuning(storage.messages, "Unable to restore tuning!",
                   [&] { storage.apply_scale(Tunings::parse_scl_text(state.tuningContents)); });
    if (state.hasMapping)
        try_tuning(storage.messages, "Unable to restore mapping!", [&] {
            Tunings::KeyboardMapping mapping = Tunings::parse_kbm_text(state.mappingContents);
            // A recorded name of one character or none gives way to a description made from the
            // mapping.
            mapping.name =
                state.mappingName.size() > 1 ? state.mappingName : describe_keyboard_mapping(mapping);
            storage.apply_keyboard_mapping(mapping);
        });
    // This comes last because it depends on what could be restored: if both parts ended up
    // standard, there is nothing to bypass. The toggle relies on the bypass having been lifted at
    // the start.
    if (state.tuningBypassed && !storage.is_standard_tuning) storage.toggle_tuning_bypass();
}
