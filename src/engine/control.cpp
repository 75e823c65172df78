// The control step of a block: requests of other threads, fresh parameter values, the sources and routings of
// scenes.

#include "common/base/xml.h"
#include "engine/synthesizer.h"
#include "engine/voice.h"

#include <string>

namespace
{
// A choice of the oscillator menu: values for some of the parameters.
void apply_settings(OscillatorStorage& osc, const TiXmlElement& settings)
{
    for (int n = 0; n < n_osc_params; ++n) {
        const std::string key = "p" + std::to_string(n);
        Parameter& parameter = osc.p[n];
        if (const auto value = xml::float_attribute(settings, key.c_str())) {
            if (parameter.value_kind == ValueKind::floating)
                parameter.value.f = float(*value);
            else
                parameter.value.i = int(*value);
        }
        if (const auto type = xml::int_attribute(settings, (key + "_deform_type").c_str()))
            parameter.deform_type = *type;
        if (const auto on = xml::int_attribute(settings, (key + "_extend_range").c_str()))
            parameter.extend_range = *on != 0;
    }
    if (const auto on = xml::int_attribute(settings, "retrigger")) osc.retrigger.value.b = *on != 0;
}
}

OvrinSynthesizer::PlayingScenes OvrinSynthesizer::playing_scenes() const
{
    const OvrinPatch& patch = storage.get_patch();
    if (patch.scenemode.value.i != sm_single) return {{true, true}};
    const int active = patch.scene_active.value.i;
    return {{active == 0, active == 1}};
}

void OvrinSynthesizer::process_control()
{
    storage.perform_queued_wavetable_loads();

    const PlayingScenes playing = playing_scenes();
    update_tempo();
    release_stopped_scenes(playing);
    start_latched_scenes(playing);
    step_parameter_glides();
    refresh_values(playing);
    // Types wait while somebody reads what kinds of settings there are.
    if (const std::unique_lock reading(effects.fx_spawn_mutex, std::try_to_lock); reading)
        apply_queued_oscillator_changes();

    if (refresh_voices.exchange(false))
        for (const auto& list : voice_list)
            for (OvrinVoice* voice : list) voice->refresh_setup();
    effects.apply_requests();
    if (storage.poll_mts()) editor.refresh_editor = true;
}

// What the next block plays with, and what notes begin with until then.
void OvrinSynthesizer::refresh_values(const PlayingScenes& playing)
{
    OvrinPatch& patch = storage.get_patch();
    patch.copy_global_values(patch.global_values());
    modulation.prepare_modsource_doprocess(playing.mask());
    for (int scene = 0; scene < n_scenes; ++scene) {
        if (!playing.scene[scene]) continue;
        patch.copy_scene_values(patch.scene_values(scene), scene);
        run_scene_sources(scene);
    }
    apply_global_routings();
}

void OvrinSynthesizer::release_stopped_scenes(const PlayingScenes& playing)
{
    for (int scene = 0; scene < n_scenes; ++scene) {
        if (!scene_release_pending[scene].exchange(false)) continue;
        if (scene_release_forced[scene].exchange(false) || !playing.scene[scene]) free_scene_voices(scene);
    }
}

// Latch never falls silent.
void OvrinSynthesizer::start_latched_scenes(const PlayingScenes& playing)
{
    for (int scene = 0; scene < n_scenes; ++scene)
        if (playing.scene[scene] && storage.get_patch().scene[scene].polymode.value.i == pm_latch &&
            voice_list[scene].empty())
            play_note(scene + 1, 60, 100, 0.f);
}

void OvrinSynthesizer::step_parameter_glides()
{
    for (ParameterGlide& glide : glides) {
        const int id = glide.id;
        if (id < 0) continue;
        const bool moves = glide.source.step_toward_target(0.001f);
        storage.get_patch().param_ptr[id]->set_value_normalized(glide.source.get_output());
        if (!moves) glide.id = -1;
    }
}

void OvrinSynthesizer::run_scene_sources(int index)
{
    SceneStorage& scene = storage.get_patch().scene[index];
    for (int source : {ms_modwheel, ms_breath, ms_expression, ms_sustain, ms_aftertouch, ms_lowest_key,
                       ms_highest_key, ms_latest_key})
        if (scene.modsource_used[source]) scene.modsources[source]->process_block();
    scene.modsources[ms_pitchbend]->process_block();
    for (int source = ms_macro1; source <= ms_macro8; ++source) scene.modsources[source]->process_block();

    ParameterValue* values = storage.get_patch().scene_values(index);
    for (const ModulationRouting& routing : scene.modulation_scene)
        if (const ModulationSource* source = scene.modsources[routing.source_id])
            values[routing.destination_id].f += routing.depth * source->get_output();

    // After the routings: they follow the LFOs one block later, while the LFOs see this block's settings.
    for (int source = ms_slfo1; source <= ms_slfo6; ++source) scene.modsources[source]->process_block();
}

void OvrinSynthesizer::apply_global_routings()
{
    OvrinPatch& patch = storage.get_patch();
    ParameterValue* values = patch.global_values();
    for (const ModulationRouting& routing : patch.modulation_global)
        if (const ModulationSource* source = patch.scene[0].modsources[routing.source_id])
            values[routing.destination_id].f += routing.depth * source->get_output();
}

void OvrinSynthesizer::apply_queued_oscillator_changes()
{
    OvrinPatch& patch = storage.get_patch();
    for (int s = 0; s < n_scenes; ++s)
        for (int o = 0; o < n_oscs; ++o) {
            OscillatorStorage& osc = patch.scene[s].osc[o];
            if (const int type = osc.pending_type.exchange(-1); type >= 0) {
                if (type != osc.type.value.i) modulation.clear_osc_modulation(s, o);
                osc.type.value.i = type;
                patch.refresh_control_types(&osc);
                refresh_voices = true;
                editor.refresh_editor = true;
            }
            if (const TiXmlElement* settings = osc.pending_settings.exchange(nullptr)) {
                apply_settings(osc, *settings);
                if (osc.type.value.i == ot_modern) editor.refresh_editor = true;
            }
        }
}
