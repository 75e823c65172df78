/*
 * Keeps the lists of which source moves which parameter, and answers questions about them. A pair
 * of parameter and source is checked first, then looked up in the one list of the patch that holds
 * such pairs, where its entry is added, changed or removed. Changes take the patch_mutex and then
 * the engine_mutex, in this order, and raise routings_changed. The next
 * prepare_modsource_doprocess takes that flag down and turns the lists into a table per scene of
 * the sources to run.
 */
#include "engine/modulation_matrix.h"

#include "common/storage/storage.h"
#include "engine/modulation/modulation_source.h"
#include "engine/played_values.h"

#include <algorithm>

namespace
{
// A global parameter goes by its id, one of a scene by its index within the scene, so a number
// means nothing without the list that it stands in.
int destination_of(const Parameter& parameter)
{
    return parameter.scene == 0 ? parameter.id : parameter.scene_index;
}

// Gives the end of the list when the pair has no routing. set_depth looks here before it adds one,
// which keeps a pair from standing twice.
auto find_routing(std::vector<ModulationRouting>& list, int destination, int source)
{
    return std::find_if(list.begin(), list.end(), [=](const ModulationRouting& routing) {
        return routing.destination_id == destination && routing.source_id == source;
    });
}
}

bool ModulationMatrix::is_valid_modulation(int id, int source) const
{
    // Several methods here call this one with the mutex held, so it has to be a mutex that the
    // same thread may lock again.
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    // The id has to pass here before it picks an entry of param_ptr.
    if (source <= ms_off || source >= n_modsources || id < 0 || id >= int(patch.param_ptr.size()))
        return false;
    const Parameter& parameter = *patch.param_ptr[id];
    const bool voice_level = !is_scene_level_source(source);

    if (!parameter.modulatable || parameter.value_kind != ValueKind::floating) return false;
    // A source of the voices has a value for each voice, so it can only move what each voice has
    // for itself.
    if (voice_level && !parameter.per_voice) return false;
    if (source == ms_keytrack && (id == patch.scene[0].pitch.id || id == patch.scene[1].pitch.id))
        return false;
    if (parameter.control_group == ControlGroup::lfo) {
        // For an LFO's parameter the entry is the number of its source, so this would be an LFO
        // that moves itself. Those from ms_slfo1 on belong to the scene and have no single voice
        // to follow.
        if (parameter.control_group_entry == source) return false;
        if (parameter.control_group_entry >= ms_slfo1 && voice_level) return false;
    }
    return parameter.control_group != ControlGroup::envelope || (source != ms_ampeg && source != ms_filtereg);
}

std::vector<ModulationRouting>& ModulationMatrix::list_for(const Parameter& parameter, int source) const
{
    OvrinPatch& patch = storage.get_patch();
    // Global parameters have scene 0, which makes scene 1 the entry 0 of patch.scene. For a global
    // one the level of the source makes no difference.
    if (parameter.scene == 0) return patch.modulation_global;
    SceneStorage& scene = patch.scene[parameter.scene - 1];
    return is_scene_level_source(source) ? scene.modulation_scene : scene.modulation_voice;
}

const ModulationRouting* ModulationMatrix::get_modulation_routing(int id, int source) const
{
    // The pointer returned leads into a vector of the patch: it holds only until that list next
    // gains or loses an entry. Null stands for an invalid pair as well as for one without a
    // routing.
    const std::lock_guard lock(storage.patch_mutex);
    if (!is_valid_modulation(id, source)) return nullptr;
    const Parameter& parameter = *storage.get_patch().param_ptr[id];
    auto& list = list_for(parameter, source);
    const auto routing = find_routing(list, destination_of(parameter), source);
    return routing == list.end() ? nullptr : &*routing;
}

float ModulationMatrix::get_modulation_depth(int id, int source) const
{
    const std::lock_guard lock(storage.patch_mutex);
    // A missing routing alone would not do as a check: the last line reads param_ptr[id] even
    // then, so a bad id must leave here.
    if (!is_valid_modulation(id, source)) return 0.f;
    const ModulationRouting* routing = get_modulation_routing(id, source);
    const float depth = routing ? routing->depth : 0.f; // which an extended range may tell as another number
    return storage.get_patch().param_ptr[id]->apply_extended_range(depth);
}

float ModulationMatrix::get_modulation_depth01(int id, int source) const
{
    const std::lock_guard lock(storage.patch_mutex);
    // A null routing covers a bad id too, so param_ptr is read for a valid one only.
    const ModulationRouting* routing = get_modulation_routing(id, source);
    return routing ? storage.get_patch().param_ptr[id]->modulation_depth_to_normalized(routing->depth) : 0.f;
}

bool ModulationMatrix::set_modulation_depth01(int id, int source, float normalised)
{
    const std::lock_guard looking(storage.patch_mutex);
    const bool is_valid = is_valid_modulation(id, source);
    if (is_valid) set_depth(*storage.get_patch().param_ptr[id], source, normalised);
    return is_valid;
}

void ModulationMatrix::clear_modulation(int id, int source, bool force)
{
    const std::lock_guard looking(storage.patch_mutex);
    // With force the pair goes unchecked, so that a routing can go which would not be accepted
    // now. The id must then be one that param_ptr has.
    if (force || is_valid_modulation(id, source)) set_depth(*storage.get_patch().param_ptr[id], source, 0.f);
}

void ModulationMatrix::set_depth(const Parameter& parameter, int source, float normalised)
{
    const std::lock_guard lock(storage.engine_mutex);
    auto& list = list_for(parameter, source);
    auto routing = find_routing(list, destination_of(parameter), source);
    // A new routing starts at depth 0, so that the steps below can treat it like one that was
    // there. If the depth asked for is 0 as well, the entry goes again at the end.
    if (routing == list.end()) routing = list.insert(routing, {source, destination_of(parameter), 0.f});
    const float before = parameter.modulation_depth_to_normalized(routing->depth);
    played.move_depth(parameter, source, list, before - normalised);
    routing->depth = parameter.normalized_to_modulation_depth(normalised);
    // Erasing ends the life of the iterator, so nothing may use routing after this.
    if (routing->depth == 0.f) list.erase(routing);
    storage.get_patch().routings_changed = true;
}

void ModulationMatrix::clear_osc_modulation(int scene, int osc)
{
    clear_all(storage.get_patch().scene[scene].osc[osc].p);
}

void ModulationMatrix::clear_fx_modulation(int slot)
{
    clear_all(storage.get_patch().fx[slot].p);
}

void ModulationMatrix::clear_all(std::span<const Parameter> parameters)
{
    // Only the two ends of the span are read, so it must not be empty and its numbers must follow
    // each other. Ends of 40 and 46 remove every routing to 40 up to and including 46.
    const int first = destination_of(parameters.front()), last = destination_of(parameters.back());
    const auto is_gone = [=](const ModulationRouting& routing) {
        return routing.destination_id >= first && routing.destination_id <= last;
    };
    const std::lock_guard looking(storage.patch_mutex);
    const std::lock_guard lock(storage.engine_mutex);
    // One source of each level is enough to reach both lists of a scene. For global parameters
    // both turns get the same list, and the second finds nothing left.
    for (int source : {ms_macro1, ms_lfo1}) // of the scene and of the voices
        std::erase_if(list_for(parameters.front(), source), is_gone);
    storage.get_patch().routings_changed = true;
}

bool ModulationMatrix::is_param_modulated(int id) const
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    if (id < 0 || id >= int(patch.param_ptr.size())) return false;
    const Parameter& parameter = *patch.param_ptr[id];
    const auto has = [destination = destination_of(parameter)](const std::vector<ModulationRouting>& list) {
        return std::any_of(list.begin(), list.end(),
                           [=](const auto& r) { return r.destination_id == destination; });
    };
    if (parameter.scene == 0) return has(patch.modulation_global);
    const SceneStorage& shown = patch.scene[patch.scene_active.value.i];
    return has(shown.modulation_scene) || has(shown.modulation_voice);
}

bool ModulationMatrix::is_modsource_used(int source) const
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    const auto uses = [=](const std::vector<ModulationRouting>& list) {
        return std::any_of(list.begin(), list.end(), [=](const auto& r) { return r.source_id == source; });
    };
    const SceneStorage& shown = patch.scene[patch.scene_active.value.i];
    return uses(patch.modulation_global) || uses(shown.modulation_scene) || uses(shown.modulation_voice);
}

bool ModulationMatrix::is_bipolar_modsource(int source) const
{
    const OvrinPatch& patch = storage.get_patch();
    const SceneStorage& scene = patch.scene[patch.scene_active.value.i];
    // The scene's LFOs follow those of the voices without a gap, so one subtraction finds either.
    // The envelope shape counts as one-sided whatever its unipolar switch says.
    if (source >= ms_lfo1 && source <= ms_slfo6) {
        const LFOStorage& lfo = scene.lfo[source - ms_lfo1];
        return !lfo.unipolar.value.b && lfo.shape.value.i != ls_envelope;
    }
    // A macro can have one side or both, so the source itself is asked and not the table.
    if (source >= ms_macro1 && source <= ms_macro8) return scene.modsources[source]->is_bipolar();
    return modulation_source_info(source).sides == ModulationSourceInfo::both;
}

void ModulationMatrix::prepare_modsource_doprocess(int scene_mask)
{
    OvrinPatch& patch = storage.get_patch();
    // The exchange runs only once the plain read has seen a change. It takes the flag down before
    // the lists are read, so a change that comes later raises it again.
    const bool changed = patch.routings_changed && patch.routings_changed.exchange(false);

    for (int s = 0; s < n_scenes; ++s) {
        SceneStorage& scene = patch.scene[s];
        if (changed) {
            scene.modsource_routed.fill(false);
            for (const auto* list :
                 {&patch.modulation_global, &scene.modulation_scene, &scene.modulation_voice})
                for (const ModulationRouting& routing : *list)
                    scene.modsource_routed[routing.source_id] = true;
            // modsource_routed keeps what the lists alone say, and the LFO entries below are
            // worked out from it afresh. So an LFO that loses its triggers stops being used unless
            // it has a routing.
            scene.modsource_used = scene.modsource_routed;
        }
        // Bit s stands for scene s: a mask of 2 lets only scene 1 past. The tables above are
        // renewed for all scenes, since the flag is gone by the next call.
        if (!(scene_mask & 1 << s)) continue;
        // A step sequencer with triggers restarts envelopes, so it runs without a routing too.
        for (int l = 0; l < n_lfos_voice; ++l) {
            const bool triggers =
                scene.lfo[l].shape.value.i == ls_step_sequencer && patch.stepsequences[s][l].trigmask != 0;
            scene.modsource_used[ms_lfo1 + l] = triggers || scene.modsource_routed[ms_lfo1 + l];
        }
    }
}
