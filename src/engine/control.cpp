// The control step of a block: requests of other threads, fresh parameter values, the sources and routings of
// scenes.

#include "common/base/xml.h"
#include "common/oscillators/oscillator_types.h"
#include "engine/audio_gate.h"
#include "engine/patch_context.h"
#include "engine/synthesizer.h"

#include <algorithm>
#include <optional>
#include <string>

namespace
{
// Asks before it takes: a flag is seldom raised, and writing costs much more than reading.
bool take(std::atomic<bool>& flag)
{
    return flag && flag.exchange(false);
}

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
        if (const auto off = xml::int_attribute(settings, (key + "_deactivated").c_str()))
            parameter.deactivated = *off != 0;
    }
    if (const auto on = xml::int_attribute(settings, "retrigger")) osc.retrigger.value.b = *on != 0;
}

bool is_offset(const Parameter& cutoff)
{
    return cutoff.control_type == ct_frequency_modulation;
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
    gate.count_block();
    // What the patch is made of stays as it is while somebody looks at it.
    if (const std::unique_lock unseen(storage.patch_mutex, std::try_to_lock); unseen) {
        storage.perform_queued_wavetable_loads();
        if (has_waiting_changes()) carry_out_changes();
        effects.update();
    }
    if (effects.has_work()) loader.wake();
    effects.follow_switches();
    const PlayingScenes playing = playing_scenes();
    read_tempo();
    release_stopped_scenes(playing);
    start_latched_scenes(playing);
    parameter_glides.step();

    const bool switched =
        take(storage.get_patch().setup_changed); // first: the new values are surely there then
    refresh_values(playing);
    if (switched)
        for (ScenePlayer& player : players) player.refresh_setup();
    if (storage.poll_mts()) editor.refresh_editor = true;
}

// Offline nobody hears the block now: what was chosen, and is still read or built, sounds from the start.
void OvrinSynthesizer::finish_loading()
{
    await_patch();
    const std::lock_guard looking(storage.patch_mutex);
    const std::lock_guard lock(storage.engine_mutex);
    storage.finish_wavetable_loads();
    if (effects.has_work()) effects.work();
}

void OvrinSynthesizer::await_patch()
{
    if (renders_offline && patches.is_changing()) patches.load_waiting();
}

// What the next block plays with, and what notes begin with until then.
void OvrinSynthesizer::refresh_values(const PlayingScenes& playing)
{
    OvrinPatch& patch = storage.get_patch();
    patch.copy_global_values(patch.global_values());
    modulation.prepare_modsource_doprocess(playing.mask());
    for (int scene = 0; scene < n_scenes; ++scene)
        if (playing.scene[scene]) players[scene].run_sources();
    apply_global_routings(playing);
}

void OvrinSynthesizer::release_stopped_scenes(const PlayingScenes& playing)
{
    for (int scene = 0; scene < n_scenes; ++scene) {
        if (!playing.scene[scene]) players[scene].release_latched();
        if (!take(scene_release_pending[scene])) continue;
        if (take(scene_release_forced[scene]) || !playing.scene[scene]) players[scene].free_voices();
    }
}

void OvrinSynthesizer::start_latched_scenes(const PlayingScenes& playing)
{
    for (int scene = 0; scene < n_scenes; ++scene)
        if (playing.scene[scene]) players[scene].start_latched();
}

// From the sources of the scene that plays, and of scene A when both do.
void OvrinSynthesizer::apply_global_routings(const PlayingScenes& playing)
{
    OvrinPatch& patch = storage.get_patch();
    ParameterValue* values = patch.global_values();
    const auto& sources = patch.scene[playing.scene[0] ? 0 : 1].modsources;
    for (const ModulationRouting& routing : patch.modulation_global)
        if (const ModulationSource* source = sources[routing.source_id])
            values[routing.destination_id].f += routing.depth * source->get_output();
}

// ---- Changes of what the patch is made of

void OvrinSynthesizer::play_anew()
{
    OvrinPatch& patch = storage.get_patch();
    stop_all_sound();
    finish_stopping(); // or the next block would, and take the new effects with it
    reserve_oscillators();
    for (ScenePlayer& player : players) player.reserve_voices(most_voices());
    patch.routings_changed = true;
    apply_performance_state(storage);
    effects.reload_all();
    for (SceneStorage& scene : patch.scene) OvrinPatch::declare_filter2_cutoff(scene);
    patch.setup_changed = false; // there are no voices
    refresh_values({{true, true}});
}

bool OvrinSynthesizer::has_waiting_changes() const
{
    for (const SceneStorage& scene : storage.get_patch().scene) {
        for (const OscillatorStorage& osc : scene.osc)
            if (osc.pending_type >= 0 || osc.pending_settings) return true;
        if (scene.f2_cf_is_offset.value.b != is_offset(scene.filterunit[1].cutoff)) return true;
    }
    return effects.has_requests();
}

// On a thread of the host, which finds the parameters of a new type right after it chose that. Effects can't
// be replaced beside a block: while audio runs, they wait for the control step.
void OvrinSynthesizer::settle_changes()
{
    if (!has_waiting_changes()) return;
    reserve_oscillators();
    std::optional<AudioGate::Exclusive> exclusive;
    if (!gate.is_processing()) exclusive.emplace(gate);
    const std::lock_guard lock(storage.engine_mutex);
    carry_out_changes();
    if (exclusive) effects.apply_requests();
}

void OvrinSynthesizer::apply_requests()
{
    if (!gate.is_processing()) finish_changes(Changes::all);
}

bool OvrinSynthesizer::awaits(Changes changes) const
{
    const std::lock_guard lock(storage.patch_mutex);
    return has_waiting_changes() || (changes == Changes::all &&
                                     (storage.awaits_wavetables() || (has_stopped && !gate.is_processing())));
}

// Leaves nothing waiting. Blocks see to that while they come, and nobody hears it when they don't.
void OvrinSynthesizer::finish_changes(Changes changes)
{
    gate.wait_for_blocks([&] { return awaits(changes); });
    if (!awaits(changes)) return;
    const AudioGate::Exclusive exclusive(gate);
    if (!gate.is_processing()) finish_stopping();
    if (changes == Changes::all) storage.finish_wavetable_loads();
    reserve_oscillators();
    carry_out_changes();
    effects.apply_requests();
}

// With those that make room for others.
int OvrinSynthesizer::most_voices() const
{
    return std::min(storage.get_patch().polylimit.value.i + ScenePlayer::fading + 1, VoicePool::size);
}

// Notes start on the audio thread, which then finds memory for every type that the patch plays.
void OvrinSynthesizer::reserve_oscillators() const
{
    const OvrinPatch& patch = storage.get_patch();
    const int voices = most_voices();
    int wanted[n_osc_types] = {};
    for (const SceneStorage& scene : patch.scene)
        for (const OscillatorStorage& osc : scene.osc) {
            const int pending = osc.pending_type;
            wanted[pending >= 0 ? pending : int(osc.type.value.i)] += voices;
        }
    for (int type = 0; type < n_osc_types; ++type) ::reserve_oscillators(type, wanted[type]);
}

void OvrinSynthesizer::carry_out_changes()
{
    for (int s = 0; s < n_scenes; ++s) {
        for (int o = 0; o < n_oscs; ++o) change_oscillator(s, o);
        follow_filter2_switch(storage.get_patch().scene[s]);
    }
}

void OvrinSynthesizer::change_oscillator(int s, int o)
{
    OvrinPatch& patch = storage.get_patch();
    OscillatorStorage& osc = patch.scene[s].osc[o];
    const int type = osc.pending_type.exchange(-1);
    const TiXmlElement* settings = osc.pending_settings.exchange(nullptr);
    if (type < 0 && !settings) return;
    editor.values_replaced = true;

    if (type >= 0) {
        if (type != osc.type.value.i) modulation.clear_osc_modulation(s, o);
        osc.type.value.i = type;
        for (Parameter& parameter : osc.p) parameter.reset_option_flags();
        patch.refresh_control_types(&osc);
        patch.setup_changed = true;
        editor.refresh_editor = true;
    }
    if (settings) {
        apply_settings(osc, *settings);
        if (osc.type.value.i == ot_modern) editor.refresh_editor = true; // a control has another name
    }
    for (int k = 0; k < n_osc_params; ++k) {
        const float position = osc.pending_positions[k];
        osc.pending_positions[k] = -1.f;
        if (position >= 0.f) osc.p[k].set_value_normalized(position);
    }
    // A note may start before the next control step.
    ParameterValue* const values = patch.scene_values(s);
    values[osc.type.scene_index] = osc.type.value;
    for (const Parameter& parameter : osc.p) values[parameter.scene_index] = parameter.value;
}

// Filter 2 counts from filter 1 or from A 440 Hz; its values move so that the sound stays the same.
void OvrinSynthesizer::follow_filter2_switch(SceneStorage& scene)
{
    const FilterStorage& first = scene.filterunit[0];
    FilterStorage& second = scene.filterunit[1];
    const bool on = scene.f2_cf_is_offset.value.b;
    if (on == is_offset(second.cutoff)) return;
    const float sign = on ? -1.f : 1.f;
    second.cutoff.value.f += sign * first.cutoff.value.f;
    second.envmod.value.f += sign * first.envmod.value.f;
    second.keytrack.value.f += sign * first.keytrack.value.f;
    OvrinPatch::declare_filter2_cutoff(scene);
}
