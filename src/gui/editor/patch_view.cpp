/*
 * Answers which scene, oscillator, LFO, effect and modulation source a window has on show, and
 * hands out references to the matching records in the storage's patch. The choices are numbers in
 * kept, which state() gives to the project and restore() brings back; which buttons use their
 * alternate is held outside it. Oscillator and modulator are stored per scene and read with the
 * current scene, so follow_scene() has to run when the patch changes scenes.
 */
#include "gui/editor/patch_view.h"

#include "common/base/text.h"
#include "common/storage/storage.h"
#include "common/storage/user_defaults.h"
#include "gui/controls/modulation_sources.h"

#include <algorithm>

// ---- What is on show

int PatchView::modsource() const
{
    const int button = source_button();
    return uses_alternate(button) ? alternate_source(button) : button;
}

SceneStorage& PatchView::scene_storage() const
{
    return storage.get_patch().scene[scene()];
}
OscillatorStorage& PatchView::oscillator_storage() const
{
    return scene_storage().osc[oscillator()];
}
LFOStorage& PatchView::lfo_storage(int source) const
{
    // The source must be an LFO, as the index is its distance from ms_lfo1: ms_lfo1 itself gives
    // 0.
    return scene_storage().lfo[source - ms_lfo1];
}
FxStorage& PatchView::effect_storage() const
{
    return storage.get_patch().fx[effect()];
}

// ---- Choosing it

void PatchView::follow_scene()
{
    kept.current_scene = storage.get_patch().scene_active.value.i != 0;
}

void PatchView::select_oscillator(int oscillator)
{
    choose_tab(kept.current_osc, oscillator);
}

void PatchView::select_modulator(int source)
{
    choose_tab(kept.modsource_editor, source);
}

// One choice for both scenes, unless the user wants one for each.
void PatchView::choose_tab(int (&of_scene)[n_scenes], int choice)
{
    if (UserDefaults::get(storage, preferences::tabs_per_scene))
        of_scene[scene()] = choice;
    else
        std::ranges::fill(of_scene, choice);
}

// ---- Names

std::string PatchView::modulator_name(int source, bool brief) const
{
    // Shape and label are looked up only for the kinds of source that have them, because both
    // lookups index by distance from the first LFO or macro.
    return ::modulator_name(source, brief ? NameLength::brief : NameLength::full,
                            is_lfo(source) ? int(lfo_storage(source).shape.value.i) : 0,
                            is_macro(source) ? macro_name(source) : "-");
}

std::string PatchView::macro_name(int source) const
{
    const std::lock_guard lock(storage.patch_mutex);
    return storage.get_patch().custom_controller_label[source - ms_macro1];
}

void PatchView::name_macro(int source, const std::string& name)
{
    const std::lock_guard lock(storage.patch_mutex);
    // An empty name is stored as "-", the mark by which macro_name() tells that nobody has named
    // it.
    copy_text(storage.get_patch().custom_controller_label[source - ms_macro1], name.empty() ? "-" : name);
}

std::string PatchView::parameter_name(const Parameter& parameter) const
{
    // For an LFO's parameter the entry is a modulation source, not a count from 0, so it can go to
    // modulator_name() as it is.
    if (parameter.control_group != ControlGroup::lfo) return parameter.get_full_name();
    const int lfo = parameter.control_group_entry;
    return Parameter::create_full_name(parameter.get_label(), parameter.control_group, lfo,
                                       modulator_name(lfo, true).c_str());
}

// ---- For the project

void PatchView::restore(const DawExtraState::EditorState& state)
{
    const auto before = kept;
    kept = state;
    // A state without time edit modes must not reset the ones in use, so they are put back from
    // the copy made before the assignment.
    if (!state.mseg_state_populated)
        std::copy_n(&before.mseg_time_edit_mode[0][0], n_scenes * n_lfos, &kept.mseg_time_edit_mode[0][0]);
    for (auto& of_scene : kept.mseg_time_edit_mode)
        for (int& mode : of_scene) mode = std::clamp(mode, 0, 2);
    // These numbers become array indexes, so they are forced into range: -3 becomes 0, and
    // n_fx_slots becomes the last slot.
    kept.current_fx = std::clamp(kept.current_fx, 0, n_fx_slots - 1);
    if (modulation_source_place(kept.modsource).isEmpty()) kept.modsource = ms_lfo1;
    for (int scene = 0; scene < n_scenes; ++scene) {
        kept.current_osc[scene] = std::clamp(kept.current_osc[scene], 0, n_oscs - 1);
        // lfo_storage() relies on this being an LFO.
        if (!is_lfo(kept.modsource_editor[scene])) kept.modsource_editor[scene] = ms_lfo1;
    }
}

void PatchView::set_time_edit_modes(int mode)
{
    for (auto& of_scene : kept.mseg_time_edit_mode) std::ranges::fill(of_scene, mode);
}
