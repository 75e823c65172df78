/*
 * Takes the settings of a scene, an oscillator or an LFO out of the patch, holds them free of
 * their old place, and writes them into another place of the same kind. Positions are kept
 * relative to the first parameter of the part; first_parameter() finds that anchor at the source
 * and again at the target. Both copy() and paste() take the patch mutex first and the engine mutex
 * second, while the wavetable mutex is held just around the work on a single table. Pasting leaves
 * the clipboard as it was, so it can be repeated.
 */
#include "common/storage/clipboard.h"

#include "common/base/text.h"
#include "common/storage/storage.h"

#include <algorithm>
#include <mutex>

namespace
{
// The parameter with the lowest id of the part that is copied.
const Parameter& first_parameter(const OvrinPatch& patch, int kind, int scene, int index)
{
    // The type gets offset 0 this way, and paste() relies on it when it takes parameters[0] for
    // the type.
    if (kind == Clipboard::oscillator) return patch.scene[scene].osc[index].type;
    if (kind == Clipboard::lfo) return patch.scene[scene].lfo[index].shape;
    return *patch.param_ptr[OvrinPatch::scene_start[scene]];
}

bool belongs_to(const Parameter& parameter, const Parameter& first, int kind)
{
    // The group alone would take in every oscillator or LFO of the scene; the entry narrows it
    // down to one.
    return parameter.scene == first.scene &&
           (kind == Clipboard::whole_scene || (parameter.control_group == first.control_group &&
                                               parameter.control_group_entry == first.control_group_entry));
}
}

// With a first id of 100, parameter 103 is kept as offset 3; pasted where the first id is 160, it
// goes to 163.
Clipboard::ParameterCopy::ParameterCopy(const Parameter& from, int first_id)
    : offset(from.id - first_id), value(from.value), temposync(from.temposync),
      extend_range(from.extend_range), absolute(from.absolute), deactivated(from.deactivated),
      porta_const_rate(from.porta_const_rate), porta_gliss(from.porta_gliss),
      porta_retrigger(from.porta_retrigger), porta_curve(from.porta_curve), deform_type(from.deform_type)
{
}

// Leaves the id, scene and group of the target alone: they say where it sits, and don't travel.
void Clipboard::ParameterCopy::write_to(Parameter& to) const
{
    to.value = value;
    to.temposync = temposync;
    to.extend_range = extend_range;
    to.absolute = absolute;
    to.deactivated = deactivated;
    to.porta_const_rate = porta_const_rate;
    to.porta_gliss = porta_gliss;
    to.porta_retrigger = porta_retrigger;
    to.porta_curve = porta_curve;
    to.deform_type = deform_type;
}

// ---- Copy

void Clipboard::copy(int wanted, int s, int index)
{
    // Asked before the next line turns the kind into a plain oscillator and the difference is
    // lost.
    const bool with_routings = wanted == whole_scene || wanted == oscillator_with_modulation;
    if (wanted == oscillator_with_modulation) wanted = oscillator;
    // Any other kind returns here, with the earlier copy still intact.
    if (wanted < whole_scene || wanted > lfo) return;
    kind = wanted;

    const std::lock_guard looking(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    const SceneStorage& scene = patch.scene[s];
    // Done before the engine mutex is taken, so that the engine needn't wait for the tables. A
    // scene takes along each table that is ready, whatever the oscillator's type; a single
    // oscillator does so only if it plays one.
    if (kind == whole_scene)
        for (int o = 0; o < n_oscs; ++o) copy_oscillator(scene.osc[o], oscillators[o], true);
    if (kind == oscillator)
        copy_oscillator(scene.osc[index], oscillators[0], scene.osc[index].plays_wavetable());

    const std::lock_guard lock(storage.engine_mutex);
    const Parameter& first = first_parameter(patch, kind, s, index);
    parameters.clear();
    // The pointers are in order of id, so the first match is the anchor itself.
    for (const Parameter* parameter : patch.param_ptr)
        if (belongs_to(*parameter, first, kind)) parameters.emplace_back(*parameter, first.id);

    // Cleared even when no routings are wanted, or an LFO copied after a scene would bring that
    // scene's routings along.
    scene_routings.clear();
    voice_routings.clear();
    if (with_routings) copy_routings(first, s, kind == whole_scene);

    step_sequences.clear();
    msegs.clear();
    if (kind == whole_scene) {
        step_sequences.assign(std::begin(patch.stepsequences[s]), std::end(patch.stepsequences[s]));
        msegs.assign(std::begin(patch.msegs[s]), std::end(patch.msegs[s]));
        mono_voice_priority = scene.mono_voice_priority;
        hardclip_mode = patch.hardclip_mode_scene[s];
    }
    if (kind == lfo) {
        // Only the data that this shape uses is kept. An empty list tells paste() to leave the
        // target's own data alone.
        const int shape = scene.lfo[index].shape.value.i;
        if (shape == ls_step_sequencer) step_sequences.push_back(patch.stepsequences[s][index]);
        if (shape == ls_mseg) msegs.push_back(patch.msegs[s][index]);
    }
}

void Clipboard::copy_oscillator(const OscillatorStorage& from, OscillatorCopy& to, bool with_table)
{
    to.extra = from.extra;
    // Drops the table of an earlier copy, since a null pointer has to mean that none came this
    // time.
    to.table.reset();
    const std::lock_guard lock(storage.wavetable_mutex);
    if (!with_table || !from.wt.ready) return;
    to.table = std::make_unique<Wavetable>();
    to.table->copy_from(from.wt);
    to.table_name = from.wavetable_display_name;
}

// Goes by the parameters already gathered, so copy() must fill that list first.
void Clipboard::copy_routings(const Parameter& first, int s, bool all)
{
    const SceneStorage& scene = storage.get_patch().scene[s];
    const auto copy_list = [&](const std::vector<ModulationRouting>& from,
                               std::vector<ModulationRouting>& to) {
        for (ModulationRouting routing : from) {
            // Changes a copy, not the patch. With the anchor at scene index 37, destination 40
            // becomes 3 and is kept if a copied parameter has offset 3. This needs ids and scene
            // indices to run in step within a part.
            routing.destination_id -= first.scene_index;
            const auto is_target = [&](const ParameterCopy& p) { return p.offset == routing.destination_id; };
            if (all || std::any_of(parameters.begin(), parameters.end(), is_target)) to.push_back(routing);
        }
    };
    copy_list(scene.modulation_scene, scene_routings);
    copy_list(scene.modulation_voice, voice_routings);
}

// ---- Paste. Tables are copied before the engine has to wait, and old ones freed after it.

std::unique_ptr<Wavetable> Clipboard::copy_table(const OscillatorCopy& from) const
{
    if (!from.table) return nullptr;
    // A second copy, because paste_table() swaps away what it is given and the clipboard must keep
    // its own.
    auto table = std::make_unique<Wavetable>();
    table->copy_from(*from.table);
    return table;
}

void Clipboard::paste(int wanted, int s, int index)
{
    // After a copy with modulation the kind is plain oscillator, so that is what has to be asked
    // for here.
    if (wanted != kind || parameters.empty()) return;
    const std::lock_guard looking(storage.patch_mutex);
    // Declared before the engine lock and therefore destroyed after its release; by then these
    // hold the tables swapped out of the patch.
    std::unique_ptr<Wavetable> tables[n_oscs];
    for (int o = 0; o < (kind == whole_scene ? n_oscs : kind == oscillator ? 1 : 0); ++o)
        tables[o] = copy_table(oscillators[o]);

    const std::lock_guard lock(storage.engine_mutex);
    OvrinPatch& patch = storage.get_patch();
    SceneStorage& scene = patch.scene[s];
    const Parameter& first = first_parameter(patch, kind, s, index);
    if (kind == whole_scene)
        for (OscillatorStorage& osc : scene.osc) osc.drop_requests();
    if (kind == oscillator) { // its parameters take the types and defaults of the oscillator that arrives
        scene.osc[index].drop_requests();
        // The type goes first, then the refresh that depends on it, then the other values, which
        // the refresh could otherwise overwrite with defaults. As the type is done here, the loop
        // below starts at 1 for an oscillator.
        scene.osc[index].type.value = parameters[0].value;
        patch.refresh_control_types(&scene.osc[index]);
        scene.osc[index].extra = oscillators[0].extra;
        paste_table(scene.osc[index], oscillators[0], tables[0]);
    }
    for (std::size_t p = kind == oscillator; p < parameters.size(); ++p)
        parameters[p].write_to(*patch.param_ptr[first.id + parameters[p].offset]);

    if (kind == whole_scene) {
        for (int o = 0; o < n_oscs; ++o) {
            scene.osc[o].extra = oscillators[o].extra;
            paste_table(scene.osc[o], oscillators[o], tables[o]);
        }
        std::copy(step_sequences.begin(), step_sequences.end(), patch.stepsequences[s]);
        std::copy(msegs.begin(), msegs.end(), patch.msegs[s]);
        scene.mono_voice_priority = mono_voice_priority;
        patch.hardclip_mode_scene[s] = hardclip_mode;
        // A scene replaces the target's routings, while those of an oscillator are merged into
        // what is there.
        scene.modulation_scene.clear();
        scene.modulation_voice.clear();
        OvrinPatch::declare_filter2_cutoff(scene);
    }
    patch.refresh_control_types(); // some follow switches
    if (kind == lfo) {
        if (!step_sequences.empty()) patch.stepsequences[s][index] = step_sequences[0];
        if (!msegs.empty()) patch.msegs[s][index] = msegs[0];
    }
    paste_routings(first, s);
}

void Clipboard::paste_table(OscillatorStorage& osc, const OscillatorCopy& from,
                            std::unique_ptr<Wavetable>& table)
{
    if (!table && osc.plays_wavetable()) osc.request_first_wavetable();
    if (!table) return;
    const std::lock_guard lock(storage.wavetable_mutex);
    // A request still pending could otherwise replace the pasted table later.
    osc.wt.request.cancel();
    // Leaves the old table with the caller, which frees it once the engine runs again.
    osc.wt.swap(*table);
    osc.wt.refresh_display = true;
    copy_text(osc.wavetable_display_name, from.table_name);
}

void Clipboard::paste_routings(const Parameter& first, int s)
{
    OvrinPatch& patch = storage.get_patch();
    const auto paste_list = [&](const std::vector<ModulationRouting>& from,
                                std::vector<ModulationRouting>& to) {
        for (ModulationRouting routing : from) {
            // The way back from copy_routings(): offset 3 with the anchor at scene index 50
            // becomes 53.
            routing.destination_id += first.scene_index;
            const auto present = std::find_if(to.begin(), to.end(), [&](const ModulationRouting& other) {
                return other.source_id == routing.source_id && other.destination_id == routing.destination_id;
            });
            if (present != to.end())
                present->depth = routing.depth; // a second paste doesn't double it
            else
                to.push_back(routing);
        }
    };
    paste_list(scene_routings, patch.scene[s].modulation_scene);
    paste_list(voice_routings, patch.scene[s].modulation_voice);
    patch.routings_changed = true;
}
